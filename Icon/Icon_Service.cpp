/*
 * Answers requests for icons, both for the objects and for their pictures. A picture is looked for
 * among the kept ones by id, size and depth; if it is missing, the kind in the id selects a
 * loader, which fills an image in the slot that was used longest ago. Drawing with a mask and
 * ReadImage go straight to the loader. Adding, removing and checking icons is left to the
 * database, which is also the loader for its own kind.
 */
#include "Icon/Icon_Service.h"

#include <algorithm>
#include <utility>

#include "Engine/ApiImpl/Values/BitmapPixels.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Icon/Icon_Id.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Log.h"

namespace z48Api::Icon {
namespace {

using z48ApiImpl::CatchOutOfMemory;

constexpr auto kMemory = z48POffscreen::typeMemory;

// Over the whole of the target, whatever its depth.
bool Copy(z48POffscreen& target, const z48POffscreen& image) {
    const z48PEnvelopei whole(0, 0, target.GetWidth(), target.GetHeight());
    // Blit is used only between equal depths; anything else is first converted to the depth and
    // colour type of the target.
    if (target.GetColorDepth() == image.GetColorDepth()) return target.Blit(whole, image, {0, 0});
    z48POffscreen converted;
    return converted.Convert(image, kMemory, target.GetColorDepth(), false, nullptr, target.GetColorType(), 1) &&
           target.Blit(whole, converted, {0, 0});
}

}  // namespace

bool Service::RegisterIconResource(const z48PWString& path) {
    // Kept even when registering fails, since AddUserIcon and Reopen try again with this path.
    m_userPath = path;
    m_userResource = m_database.RegisterResource(path);
    return m_userResource != -1;
}

EApiResult Service::Reopen(z48PWTextRef readOnlyPath) {
    // The member is set to -1 in the same step, so if opening the read-only file fails below, the
    // service holds no stale resource and AddUserIcon registers the path afresh.
    if (m_userResource != -1) m_database.UnregisterResource(static_cast<uint32_t>(std::exchange(m_userResource, -1)));
    m_database.CloseReadOnlyResource();
    // The same id can mean another image in the new files, so no kept picture may outlive the
    // change.
    for (TPicture& picture : m_pictures) picture = TPicture();
    if (const EApiResult code = OpenReadOnlyResource(readOnlyPath)) return code;
    // A copy is passed because the method assigns its parameter to m_userPath, which would
    // otherwise be the same string. Failure is not reported here.
    RegisterIconResource(z48PWString(m_userPath));  // each new icon tries again
    return KNoError;
}

EApiResult Service::CreateIcon(IIcon*& icon, int32_t id) {
    icon = nullptr;
    if (const EApiResult code = IsIconIdValid(id)) return code;
    return z48ApiImpl::Make<IconImpl>(icon, id);
}

EApiResult Service::GetIconAt(IIcon*& icon, int32_t index) {
    icon = nullptr;
    const int32_t id = m_database.GetIconIdByIndex(index);
    return id == IIcon::kNoId ? KOutOfRange : z48ApiImpl::Make<IconImpl>(icon, id);
}

int32_t Service::AddUserIcon(const IString& path) {
    // Stays the answer when the user's file can't be registered. The lambda itself returns
    // KNoError, so a code other than that comes from CatchOutOfMemory and takes precedence over
    // the id.
    int32_t id = KBadArgument;
    const EApiResult code = CatchOutOfMemory([&] {
        if (m_userResource != -1 || RegisterIconResource(z48PWString(m_userPath))) {
            id = m_database.AddIcon(path.GetData(), static_cast<uint32_t>(m_userResource));
        }
        return KNoError;
    });
    return code ? code : id;
}

EApiResult Service::RemoveIcon(const IIcon& icon) {
    const IconImpl* own = GetIconDbImpl(&icon);
    // Icons of files have no IconImpl, and the group in the id tells the engine's own icons from
    // the user's; neither sort can be removed.
    if (!own || GetGroup(own->GetId()) == DB::gReadOnlyResId) return KNotSupported;
    return CatchOutOfMemory([&] { return m_database.RemoveIcon(own->GetId()); });
}

EApiResult Service::IsIconValid(const IIcon& icon) const {
    const IconImpl* own = GetIconDbImpl(&icon);
    return own ? IsIconIdValid(own->GetId()) : KNotSupported;
}

EApiResult Service::IsIconIdValid(int32_t id) const {
    return id == IIcon::kNoId ? KBadArgument : m_database.CheckIcon(id);
}

void Service::SetLoader(uint32_t kind, Loader* loader) {
    // Kind InDatabase is ignored, so its loader remains the database. Null takes a loader away,
    // after which icons of that kind get KNotSupported.
    if (kind == OfHost || kind == ImageFile) m_loaders[kind] = loader;
}

Loader* Service::FindLoader(const IIcon& icon) const {
    // The kind is the top two bits and can be 3, one past the table: kNoId, with all bits set,
    // ends up there. HasLoader checks the range before the table is read.
    const uint32_t kind = GetKind(icon.GetId());
    if (HasLoader(kind)) return m_loaders[kind];
    Z48_LOG(Error, "Icon: loader type=%d not supported!", kind);
    return nullptr;
}

EApiResult Service::ReadImage(z48POffscreen& image, int32_t width, int32_t height, z48POffscreen::PColorDepth depth,
                              const IIcon& icon) {
    const BaseIconImpl* own = GetBaseIconImpl(&icon);
    if (!own) return KFailed;
    Loader* loader = FindLoader(*own);
    if (!loader) return KNotSupported;
    // The image must exist before the loader runs, because LoadIcon learns the wanted size and
    // depth from its target.
    if (!image.Create(width, height, depth, z48POffscreen::clrTypeBGR, 1)) return KOutOfMemory;
    return loader->LoadIcon(image, *own);
}

EApiResult Service::GetIconSize(TScreenSize& size, const IIcon& icon) {
    const BaseIconImpl* own = GetBaseIconImpl(&icon);
    if (!own) return KFailed;
    Loader* loader = FindLoader(*own);
    return loader ? loader->GetIconSize(size, *own) : KNotSupported;
}

EApiResult Service::FindPicture(TPicture*& picture, const BaseIconImpl& icon, const TKey& key) {
    picture = std::find_if(m_pictures.begin(), m_pictures.end(), [&](const TPicture& kept) { return kept.key == key; });
    if (picture == m_pictures.end()) {
        // Slots that were never filled have lastUse 0 while real uses count from 1, so empty slots
        // are taken before a picture is dropped.
        picture = std::min_element(m_pictures.begin(), m_pictures.end(),
                                   [](const TPicture& a, const TPicture& b) { return a.lastUse < b.lastUse; });
        // Cleared before reading, since ReadImage overwrites the old image. If it fails, the slot
        // must not be found under its former key; its lastUse stays low, so it is the first to be
        // taken next time.
        picture->key = {};
        if (const EApiResult code = ReadImage(picture->image, key.width, key.height, key.depth, icon)) return code;
        picture->key = key;
    }
    picture->lastUse = ++m_uses;
    return KNoError;
}

const z48POffscreen* Service::GetCachedImage(const IIcon& icon, int32_t width, int32_t height,
                                             z48POffscreen::PColorDepth depth) {
    const BaseIconImpl* own = GetBaseIconImpl(&icon);
    TPicture* picture = nullptr;
    // The id comes from the unwrapped icon, so a container and the icon in it share a picture.
    // Depth is part of the key: one icon at 16 and at 32 bits takes two slots.
    const bool isFound = own && FindPicture(picture, *own, {own->GetId(), width, height, depth}) == KNoError;
    return isFound ? &picture->image : nullptr;
}

EApiResult Service::DrawIcon(IBitmap& bitmap, const IIcon& icon, bool blend) {
    const BaseIconImpl* own = GetBaseIconImpl(&icon);
    if (!own) return KFailed;
    CBitmapPixels pixels(bitmap);
    z48POffscreen& target = pixels.Get();
    if (target.IsEmpty()) return KBadArgument;

    return CatchOutOfMemory([&] {
        const int32_t width = target.GetWidth();
        const int32_t height = target.GetHeight();
        TPicture* picture;
        // Asked for as RGBA whatever the bitmap has, because blending needs the alpha; without
        // blending, Copy converts where depths differ.
        const TKey key{own->GetId(), width, height, z48POffscreen::clrDepthRGBA};
        if (const EApiResult code = FindPicture(picture, *own, key)) return code;
        const bool isDrawn =
            blend ? target.AlphaBlit({0, 0, width, height}, picture->image, {0, 0}, 1) : Copy(target, picture->image);
        // Must follow the drawing, which still reads the image. The limit equals 128 x 128: that
        // size is kept, while 129 x 128 = 16512 is let go. The product is taken in 64 bits so that
        // large sides can't overflow.
        if (int64_t{width} * height > kMostKeptPixels) *picture = TPicture();
        return isDrawn ? KNoError : KFailed;
    });
}

EApiResult Service::DrawIconWithMask(IBitmap& bitmap, IBitmap& mask, const IIcon& icon) {
    const BaseIconImpl* own = GetBaseIconImpl(&icon);
    if (!own) return KFailed;
    Loader* loader = FindLoader(*own);
    if (!loader) return KNotSupported;
    CBitmapPixels pixels(bitmap);
    CBitmapPixels maskPixels(mask);
    z48POffscreen& target = pixels.Get();
    if (target.IsEmpty() || maskPixels.Get().IsEmpty()) return KBadArgument;

    return CatchOutOfMemory([&] {
        z48POffscreen scratch;
        z48POffscreen transparency;
        // Sets the size for all that follows: LoadIconSplit makes the scratch as large as these
        // colours, so the icon is drawn at the size of the bitmap and not of the mask.
        z48POffscreen colors(target.GetWidth(), target.GetHeight(), z48POffscreen::clrDepth64k, kMemory,
                             z48POffscreen::clrTypeBGR, 1);
        if (const EApiResult code = loader->LoadIconSplit(scratch, colors, transparency, *own)) return code;
        return Copy(target, colors) && Copy(maskPixels.Get(), transparency) ? KNoError : KFailed;
    });
}

}  // namespace z48Api::Icon
