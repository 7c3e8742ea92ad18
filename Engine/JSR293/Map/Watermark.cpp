#include "Engine/JSR293/Map/Watermark.h"

#include <algorithm>

#include "Platform/Core/Edition.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr uint8_t kOpaque = 255;

}  // namespace

void CWatermark::Show() {
    m_isOver = false;
    m_start = z48PClock::Steady();
}

bool CWatermark::IsPermanent() {
    const z48Platform::TEdition& edition = z48Platform::GetEdition();
    return edition.hasStickyWatermark || edition.variantWithStickyWatermark == z48Platform::GetEditionVariant();
}

bool CWatermark::IsFading() const {
    return !m_isOver && !IsPermanent() && z48Platform::GetEdition().drawsFramesForWatermark && FindAlpha() != m_drawn;
}

uint8_t CWatermark::FindAlpha() const {
    constexpr int64_t kGoneMs = 4000, kFadeMs = 1000;
    if (!m_isEnabled) return 0;
    if (IsPermanent()) return kOpaque;
    if (m_isOver) return 0;
    const int64_t leftMs = kGoneMs - (z48PClock::Steady() - m_start) / 1000;
    return static_cast<uint8_t>(std::clamp<int64_t>(leftMs, 0, kFadeMs) * kOpaque / kFadeMs);
}

uint8_t CWatermark::Draw(bool isShown) {
    return m_drawn = isShown ? FindAlpha() : 0;
}
