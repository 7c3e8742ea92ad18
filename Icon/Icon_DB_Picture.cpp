/*
 * Turns an image file into the bytes and the format that an icon record holds. Load decodes the
 * file in any case, which proves that it is an image, and then either takes over the file's own
 * bytes or has Encode write the picture anew, shrunk if need be. The results are of use only after
 * Load has answered true.
 */
#include "Icon/Icon_DB_Picture.h"

#include <algorithm>

#include "Platform/IO/FileUtils.h"
#include "Platform/Image/ImageReader.h"

namespace z48Api::Icon::DB {
namespace {

// The same proportions, the longer side as long as it may be.
z48PEnvelopei GetShrunkArea(int32_t width, int32_t height) {
    const auto scale = [](int32_t side, int32_t longer) {
        // 1024 by 512 becomes 256 by 128. For 2000 by 4 the short side would be 0, so it is raised
        // to 1. The product needs 64 bits for very long sides.
        return std::max(1, static_cast<int32_t>(int64_t{IconPicture::kMaxSide} * side / longer));
    };
    const int32_t longer = std::max(width, height);
    return {0, 0, scale(width, longer), scale(height, longer)};
}

bool IsGif(z48PWTextRef path) {
    z48PWString extension(path);
    z48PFileUtils::GetFileExt(extension);
    return extension.CompareNoCase(u"gif") == 0;
}

}  // namespace

bool IconPicture::Load(z48PWTextRef path, bool keepFileBytes) {
    // What is transparent in a GIF file needs alpha.
    const bool isGif = IsGif(path);
    const auto depth = isGif ? z48POffscreen::clrDepthRGBA : z48POffscreen::PColorDepth(0);
    z48POffscreen image;
    const int32_t kind = image.LoadImage(path, z48POffscreen::typeMemory, depth, z48POffscreen::clrTypeBGR, 1);
    if (kind == 0) return false;
    if (keepFileBytes || (image.GetWidth() <= kMaxSide && image.GetHeight() <= kMaxSide)) {
        // Zero means failure, so the kinds lie one above the values of IconFormat, and the two
        // orders must stay in step.
        m_format = static_cast<IconFormat>(kind - 1);
        // These could not be drawn again.
        if (isGif || m_format == IconFormat::Tga) return Encode(image);
        // Read again from the file, so that nothing is lost by a second compression.
        z48PBinFile file(path, z48PBinFile::ReadOnly);
        return file.IsOpen() && z48PReadAll(file, m_bytes);
    }

    // The bicubic filter mixes new colours, which a palette could not hold.
    if (image.GetColorDepth() < z48POffscreen::clrDepthRGB) {
        z48POffscreen colors;
        if (!colors.Convert(image, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGB, false, nullptr,
                            z48POffscreen::clrTypeBGR, 1)) {
            return false;
        }
        image.Swap(colors);
    }
    const z48PEnvelopei area = GetShrunkArea(image.GetWidth(), image.GetHeight());
    z48POffscreen shrunk;
    return shrunk.Create(area.maxX, area.maxY, image.GetColorDepth(), image.GetColorType(), 1) &&
           shrunk.Stretch(area, image, {0, 0, image.GetWidth(), image.GetHeight()}, z48POffscreen::EFilter::Bicubic) &&
           Encode(shrunk);
}

bool IconPicture::Encode(const z48POffscreen& image) {
    constexpr int32_t kQuality = 80;
    constexpr size_t kMostOverhead = 4096;
    // JPEG has no alpha, so pictures with it become PNG.
    const bool hasAlpha = image.GetColorDepth() == z48POffscreen::clrDepthRGBA;
    // A generous guess, as the compressed length is not known yet. The saving call changes size to
    // the length used, and the last Resize cuts the buffer to it.
    auto size = static_cast<uint32_t>(image.GetInfo().GetSize() * 2 + kMostOverhead);
    if (!m_bytes.Resize(size)) return false;
    m_format = hasAlpha ? IconFormat::Png : IconFormat::Jpeg;
    const bool isSaved = hasAlpha ? image.SavePNGToMemory(m_bytes.GetData(), size)
                                  : image.SaveJPEGToMemory(m_bytes.GetData(), size, kQuality);
    return isSaved && m_bytes.Resize(size);
}

}  // namespace z48Api::Icon::DB
