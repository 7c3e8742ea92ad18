/*
 * Turns image files into pictures of the wanted size, and gives all loaders a way to deliver
 * colours and transparency apart. A concrete loader only has to fill a target through LoadIcon;
 * LoadIconSplit calls that on a 32-bit scratch picture and then splits it. FileLoader reads the
 * file anew on each call, as keeping pictures is left to the service.
 */
#include "Icon/Icon_Loader.h"

namespace z48Api::Icon {
namespace {

bool LoadFile(z48POffscreen& image, const BaseIconImpl& icon, z48POffscreen::PColorDepth depth,
              z48POffscreen::PColorTypes type) {
    const IconFileImpl* file = icon.GetIconFileImpl();
    // An icon that is not a file gives null here, which the callers report as KNotFound, just like
    // a file that can't be loaded.
    return file && image.LoadImage(file->GetPath(), z48POffscreen::typeMemory, depth, type, 1) != 0;
}

}  // namespace

bool FillWithImage(z48POffscreen& target, const z48POffscreen& image) {
    const z48PEnvelopei whole(0, 0, target.GetWidth(), target.GetHeight());
    // Equal sizes are copied without filtering, so the pixels stay exact. Otherwise both sides are
    // scaled independently: a 64 x 32 image fills a 32 x 32 target and loses its proportions.
    if (image.GetWidth() == target.GetWidth() && image.GetHeight() == target.GetHeight()) {
        return target.Blit(whole, image, {0, 0});
    }
    const z48PEnvelopei from(0, 0, image.GetWidth(), image.GetHeight());
    return target.Stretch(whole, image, from, z48POffscreen::EFilter::Bicubic);
}

EApiResult Loader::LoadIconSplit(z48POffscreen& scratch, z48POffscreen& colors, z48POffscreen& transparency,
                                 const BaseIconImpl& icon) {
    // The size is taken from the colours, so the caller must have created them before. The scratch
    // has to be RGBA because the alpha that is split off below comes from it.
    const bool isReady = scratch.Create(colors.GetWidth(), colors.GetHeight(), z48POffscreen::clrDepthRGBA,
                                        z48POffscreen::clrTypeBGR, 1);
    if (!isReady) return KOutOfMemory;
    if (const EApiResult code = LoadIcon(scratch, icon)) return code;
    return scratch.SplitAlpha(colors, transparency, z48POffscreen::typeSystem, true) ? KNoError : KFailed;
}

EApiResult FileLoader::LoadIcon(z48POffscreen& target, const BaseIconImpl& icon) {
    z48POffscreen image;
    if (!LoadFile(image, icon, target.GetColorDepth(), target.GetColorType())) return KNotFound;
    return FillWithImage(target, image) ? KNoError : KFailed;
}

EApiResult FileLoader::GetIconSize(TScreenSize& size, const BaseIconImpl& icon) {
    z48POffscreen image;
    if (!LoadFile(image, icon, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR)) return KNotFound;
    size = {image.GetWidth(), image.GetHeight()};
    return KNoError;
}

}  // namespace z48Api::Icon
