/*
 * Works out the opacity of the watermark from the time since Show, unless the edition keeps it for
 * good.
 */
#include "Engine/JSR293/Map/Watermark.h"

#include <algorithm>

#include "Platform/Core/Edition.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr uint8_t kOpaque = 255;

}  // namespace

void CWatermark::Show() {
    m_opacity = kOpaque;
    m_start = z48PClock::Steady();
}

bool CWatermark::IsPermanent() {
    const z48Platform::TEdition& edition = z48Platform::GetEdition();
    return edition.hasStickyWatermark || edition.variantWithStickyWatermark == z48Platform::GetEditionVariant();
}

bool CWatermark::IsVisible() const {
    // The opacity changes only when GetAlpha is called, so the frames asked for here are what
    // brings it to zero.
    return m_isEnabled && !IsPermanent() && z48Platform::GetEdition().drawsFramesForWatermark && m_opacity != 0;
}

uint8_t CWatermark::GetAlpha() {
    constexpr int64_t kGoneMs = 4000, kFadeMs = 1000;
    if (!m_isEnabled) return 0;
    if (IsPermanent()) return kOpaque;
    const int64_t leftMs = kGoneMs - (z48PClock::Steady() - m_start) / 1000;
    // After 3500 ms, 500 are left, which gives 127. The minimum keeps the opacity from rising, so
    // Hide lasts until the next Show.
    m_opacity = std::min(m_opacity, static_cast<uint8_t>(std::clamp<int64_t>(leftMs, 0, kFadeMs) * kOpaque / kFadeMs));
    return m_opacity;
}
