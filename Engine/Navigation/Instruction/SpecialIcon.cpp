/*
 * Turns lanes into a strip of arrows, either drawn into a host's bitmap or made into a texture.
 * Lanes and colours become a flat row of keys, and LayOutLanes alone decides where each arrow and
 * divider lies, for measuring as well as for painting. Draw and GetSize make their keys from the
 * lanes at the time of the call, while GetIconTexture, IsEqual and Assign work with the keys that
 * BuildKeys stored. After a change of lanes, BuildKeys has to run before those see it.
 */
#include "Engine/Navigation/Instruction/SpecialIcon.h"

#include <bit>
#include <cstring>
#include <span>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/BitmapPixels.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Graphics/IconImage.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"
#include "Platform/Core/Log.h"

namespace {

using TLaneKey = CSpecialIcon::TKey;

constexpr int32_t kLaneCell = 32;  // pixels of an arrow at the strip's own size

// Tells from left to right where the arrows and the dividers lie, and answers the width of it all.
template <class OnArrow, class OnDivider>
int32_t LayOutLanes(std::span<const TLaneKey> keys, int32_t cell, OnArrow onArrow, OnDivider onDivider) {
    int32_t x = 0;
    const auto divide = [&](int32_t width) { onDivider(std::exchange(x, x + width), width); };
    for (size_t i = 0; i < keys.size(); ++i) {
        const TLaneKey& key = keys[i];
        const bool beginsGroup = i == 0 || keys[i - 1].group != key.group;
        const bool endsGroup = i + 1 == keys.size() || keys[i + 1].group != key.group;
        if (beginsGroup && key.group == TLaneKey::EGroup::Right) divide(cell / 4);
        // The first lane of a group gets no thin divider, since the wide one of a left or right
        // group already parts it from its neighbour.
        if (!beginsGroup && key.beginsLane) divide(cell / 8);
        onArrow(std::exchange(x, x + cell), key);
        if (endsGroup && key.group == TLaneKey::EGroup::Left) divide(cell / 4);
    }
    return x;
}

int32_t GetLaneStripWidth(std::span<const TLaneKey> keys) {
    return LayOutLanes(
        keys, kLaneCell, [](int32_t, const TLaneKey&) {}, [](int32_t, int32_t) {});
}

// Transparent all over.
bool CreateLaneStrip(z48POffscreen& strip, int32_t width, int32_t height) {
    if (!strip.Create(width, height, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR, 1)) return false;
    std::memset(strip.GetBits(), 0, strip.GetInfo().GetSize());
    return true;
}

void PaintLaneDivider(z48POffscreen& strip, int32_t x, int32_t width, int32_t height, z48Api::TRgba color) {
    constexpr int32_t kBars = 3;
    // In a small strip the line stays visible.
    const int32_t left = x + width / 4, right = std::max(x + 3 * (width / 4), left + std::min(width, 1));
    // At a height of 32 the bars are 8 high and begin at 2, 12 and 22.
    for (int32_t bar = 0, top = height / 16; bar < kBars; ++bar, top += height / 4 + height / 16) {
        strip.ReplaceColor({left, top, right, top + height / 4}, 0, color, false);
    }
}

// False when an arrow is missing.
bool PaintLaneStrip(z48POffscreen& strip, std::span<const TLaneKey> keys, int32_t cell, z48Api::TRgba dividerColor) {
    bool isWhole = true;
    const auto paintArrow = [&](int32_t x, const TLaneKey& key) {
        const z48POffscreen* const image = GetIconImage32(z48Api::IconImpl(key.iconId), {cell, cell});
        z48POffscreen arrow = image ? *image : z48POffscreen();
        // The &= doesn't cut short, so the arrows after a failed one are still painted.
        isWhole &= arrow.Colorize(key.color) && strip.Blit({x, 0, x + cell, cell}, arrow, {0, 0});
    };
    const auto paintDivider = [&](int32_t x, int32_t width) { PaintLaneDivider(strip, x, width, cell, dividerColor); };
    LayOutLanes(keys, cell, paintArrow, paintDivider);
    return isWhole;
}

}  // namespace

// The colours are part of the keys, so the keys are built again, and icons with the same arrows in
// other colours compare as different.
void CSpecialIcon::SetColors(const CLayerMgr& layers) {
    constexpr uint32_t kLaneLayer = 3;
    layers.GetLayerColor(z48Api::ILayerManager::eRoutes, kLaneLayer, eColor0, m_plainColor);
    layers.GetLayerColor(z48Api::ILayerManager::eRoutes, kLaneLayer, eColor2, m_chosenColor);
    BuildKeys();
}

z48std::vector<TLaneKey> CSpecialIcon::GetCurrentKeys() const {
    z48std::vector<TKey> keys;
    if (!m_lanes) return keys;
    const auto add = [&](const CLaneList& list, TKey::EGroup group) {
        for (int32_t lane = 0; lane < list.GetCount(); ++lane) {
            // A null arrow ends the lane. A lane without arrows adds no key, and so takes no room
            // and gets no divider.
            for (int32_t i = 0; const z48Api::Lane::TDirection* arrow = list.Get(lane)->Get(i); ++i) {
                const bool isChosen = arrow->suggestion == z48Api::Lane::TDirection::ESuggestion::StronglyRecommended;
                // Just the first arrow of a lane has beginsLane set; further arrows of that lane
                // follow without a divider.
                keys.push_back(
                    {TurnIcon::kFirstLaneArrow + arrow->shape, group, i == 0, isChosen ? m_chosenColor : m_plainColor});
            }
        }
    };
    add(m_lanes->GetLeftExtendedLanes(), TKey::EGroup::Left);
    add(m_lanes->GetNormalLanes(), TKey::EGroup::Normal);
    add(m_lanes->GetRightExtendedLanes(), TKey::EGroup::Right);
    return keys;
}

void CSpecialIcon::BuildKeys() {
    m_keys = GetCurrentKeys();
}

bool CSpecialIcon::IsEqual(const z48Api::IIcon& other) const {
    const CSpecialIcon* const special = z48Api::GetSpecialIcon(&other);
    return special && special->m_keys == m_keys;
}

void CSpecialIcon::Assign(const z48Api::IIcon& other) {
    // Takes over the keys alone: lane source and colours stay as they were. An icon of another
    // kind changes nothing.
    if (const CSpecialIcon* const special = z48Api::GetSpecialIcon(&other)) m_keys = special->m_keys;
}

z48Api::TScreenSize CSpecialIcon::GetSize() const try {
    const int32_t width = GetLaneStripWidth(GetCurrentKeys());
    // Without dividers the ratio is a whole number of squares: two arrows of one lane are 64 wide
    // and give {2, 1}. The strip of 108 gives {108, 32}.
    if (width % kLaneCell == 0) return {width / kLaneCell, 1};
    return {width, kLaneCell};
} catch (const std::bad_alloc&) {
    return {};
}

z48Api::EApiResult CSpecialIcon::Draw(z48Api::IBitmap& image, bool) const {
    if (!HasLanes() || !z48GetIconService()) return z48Api::KNotFound;
    CBitmapPixels pixels(image);
    z48POffscreen& target = pixels.Get();
    if (target.IsEmpty()) return z48Api::KBadArgument;

    return z48ApiImpl::CatchOutOfMemory([&] {
        const z48std::vector<TKey> keys = GetCurrentKeys();
        const int32_t width = target.GetWidth(), height = target.GetHeight();
        // Scales the arrow by the image's width: 216 pixels for a strip of 108 make a cell of 64.
        // Rounding down here and in the dividers keeps the strip from growing wider than the
        // image. The product is formed in 64 bits, as it could overflow 32.
        const auto cell = static_cast<int32_t>(int64_t{kLaneCell} * width / GetLaneStripWidth(keys));
        z48POffscreen strip, converted;
        if (!CreateLaneStrip(strip, width, height)) return z48Api::KOutOfMemory;
        // An image that is narrower than there are arrows stays empty.
        const bool isWhole = cell == 0 || PaintLaneStrip(strip, keys, cell, m_plainColor);
        // The strip is painted in its own format and then brought to the depth and colour type of
        // the target.
        if (!converted.Convert(strip, z48POffscreen::typeMemory, target.GetColorDepth(), false, nullptr,
                               target.GetColorType(), 1)) {
            return z48Api::KOutOfMemory;
        }
        target.Blit({0, 0, width, height}, converted, {0, 0});
        // A strip that lacks an arrow has still been copied to the image by now.
        return isWhole ? z48Api::KNoError : z48Api::KNotFound;
    });
}

uint32_t CSpecialIcon::GetIconTexture(CRenderer& renderer) const {
    constexpr int32_t kWidestTexture = 4096;
    const int32_t width = GetLaneStripWidth(m_keys);
    if (width == 0 || width > kWidestTexture) return kNoDeviceObject;

    // The texture's width is rounded up to a power of two, so 108 becomes 128 and the strip is
    // stretched to fill it. The limit above is itself a power of two, so rounding can't exceed it.
    const auto textureWidth = static_cast<int32_t>(std::bit_ceil(static_cast<uint32_t>(width)));
    z48POffscreen strip, stretched;
    if (!CreateLaneStrip(strip, width, kLaneCell) ||
        (textureWidth != width && !CreateLaneStrip(stretched, textureWidth, kLaneCell))) {
        Z48_LOG(Error, "Could not create helper object, CSpecialIcon::GetIconTexture()");
        return kNoDeviceObject;
    }
    if (!PaintLaneStrip(strip, m_keys, kLaneCell, m_plainColor)) return kNoDeviceObject;
    if (textureWidth == width) return renderer.CreateTextureFromOffscreen(strip, ETextureOwner::NavLanes);
    if (!stretched.Stretch({0, 0, textureWidth, kLaneCell}, strip, {0, 0, width, kLaneCell},
                           z48POffscreen::EFilter::Bilinear)) {
        return kNoDeviceObject;
    }
    return renderer.CreateTextureFromOffscreen(stretched, ETextureOwner::NavLanes);
}

z48Api::IIcon* CSpecialIcon::Clone() const {
    CSpecialIcon copy(*this);
    // The clone gets its own copy of the lanes, and m_lanes points into that. Moving the
    // shared_ptr below doesn't move the lanes, so the plain pointer stays valid.
    if (m_lanes) copy.m_ownLanes = std::allocate_shared<CLaneInfo>(z48std::allocator<CLaneInfo>(), *m_lanes);
    copy.m_lanes = copy.m_ownLanes.get();
    return new CSpecialIcon(std::move(copy));
}
