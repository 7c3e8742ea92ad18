// How one view of the map shows the landmarks of each store. Engine thread only.
#pragma once

#include "Engine/Api/Route.h"
#include "Platform/Core/Z48Std.h"

class CMapService;

class CLandmarkDisplayCustomization final : public z48Api::ILandmarkDisplayCustomization {
public:
    explicit CLandmarkDisplayCustomization(CMapService& service) : m_service(service) {}

    TDisplayMode GetDisplayMode(int32_t storeId) const override;
    void SetDisplayMode(int32_t storeId, TDisplayMode mode) override;
    void SetDefaultDisplayMode(TDisplayMode mode) override;

private:
    CMapService& m_service;
    TDisplayMode m_default = TDisplayMode::Symbol;
    z48std::map<int32_t, TDisplayMode> m_modes;
};
