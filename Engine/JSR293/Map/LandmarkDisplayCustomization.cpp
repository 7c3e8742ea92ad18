/*
 * Keeps a display mode per store over a default for the rest. Changes outdate the shown landmarks,
 * so that they are worked out again.
 */
#include "Engine/JSR293/Map/LandmarkDisplayCustomization.h"

#include "Engine/JSR293/Map/MapService.h"

CLandmarkDisplayCustomization::TDisplayMode CLandmarkDisplayCustomization::GetDisplayMode(int32_t storeId) const {
    const auto found = m_modes.find(storeId);
    return found == m_modes.end() ? m_default : found->second;
}

void CLandmarkDisplayCustomization::SetDisplayMode(int32_t storeId, TDisplayMode mode) {
    m_modes[storeId] = mode;
    m_service.GetShownLandmarks().Outdate();
    m_service.OnStoreDisplayChanged(storeId);
}

void CLandmarkDisplayCustomization::SetDefaultDisplayMode(TDisplayMode mode) {
    // Stores set one by one lose their own mode and follow the new default.
    m_default = mode;
    m_modes.clear();
    m_service.GetShownLandmarks().Outdate();
}
