// The layers of one view of the map: whoever draws asks here for colours, widths and fonts, and whether to draw at all.
//
// Colours are those of the day or of the night, as the view says. Widths and fonts are those of the view's zoom step,
// which has to be set when the altitude changes, before anything is drawn.
//
// Engine thread only.
#pragma once

#include "Engine/Layers/ColorScheme.h"
#include "Engine/Layers/LayerTable.h"
#include "Engine/Layers/LayerView.h"

class CLayerMgr final : public z48Api::ILayerManager, public z48PHeapObject {
public:
    using EProperty = CLayer::EProperty;
    using EVersion = CLayer::EVersion;
    enum class ELine { Inner, Outline };
    static constexpr uint32_t kNumPoiTypes = 88;
    static constexpr uint32_t kNoModifier = UINT32_MAX;

    explicit CLayerMgr(ILayerView& view);

    CColorScheme& GetColorScheme() { return m_scheme; }
    CLayerTable& GetLayers() { return m_layers; }
    ILayerView& GetView() { return m_view; }
    // As the engine comes, with the levels of the file of visibilities.
    void Reset();

    // --- Style. All answer false, or 0, for a layer that lacks the property, and leave the value as it was.

    bool GetLayerColor(ELayerGroup group, uint32_t layer, EProperty property, TRgba& color,
                       EVersion version = EVersion::Current) const;
    bool SetLayerColor(ELayerGroup group, uint32_t layer, EProperty property, TRgba color,
                       EVersion version = EVersion::Current);
    bool GetLayerIntegerProperty(ELayerGroup group, uint32_t layer, EProperty property, int32_t& value) const;
    bool SetLayerIntegerProperty(ELayerGroup group, uint32_t layer, EProperty property, int32_t value);
    bool GetLayerFloatProperty(ELayerGroup group, uint32_t layer, EProperty property, float& value) const;
    bool SetLayerFloatProperty(ELayerGroup group, uint32_t layer, EProperty property, float value);

    // Of the present zoom step. An altitude of 0 means the camera's.
    void SetLineWidthZoomStep(float altitude);
    bool GetLayerIntegerItemProperty(ELayerGroup group, uint32_t layer, int32_t& value) const;
    // The size in millimetres, and a zoom level as the API counts them.
    bool GetLayerFontItemProperty(ELayerGroup group, uint32_t layer, TLayerFont& font) const;
    // In pixels. A road whose line has no width is not drawn.
    float GetLineWidth(ELayerGroup group, uint32_t layer, ELine line) const;
    // In map units.
    float GetScaledLineWidth(ELayerGroup group, uint32_t layer, ELine line) const {
        return GetLineWidth(group, layer, line) * m_view.GetMapUnitsPerPixel();
    }

    // --- Which layer something belongs to. False when there is none.

    // A node of the map by its kind. Some kinds have no layer of their own: the answer is true and the layer stays.
    static bool GetLayerFromMapNode(uint32_t kind, ELayerGroup& group, uint32_t& layer, uint32_t modifier);
    static bool GetLayerFromLabelType(uint32_t kind, ELayerGroup& group, uint32_t& layer);
    // That of the names on a class of roads, among the symbols.
    static bool GetRoadNameLayer(uint32_t road, uint32_t& symbol);

    // --- Points of interest

    // There is no switch for all of them.
    static bool AreIconsEnabled() { return true; }
    int32_t GetPoiVisibilityValue(uint32_t layer) const;
    bool GetPoiIconSize(float& millimetres) const;
    bool PoiIconFits(int32_t pixels) const { return GetPoiIconPixels() <= pixels; }

    // --- Visibility (LayerVisibility.cpp)

    static constexpr float GetLowAltitudeLimit() { return 8000; }
    bool IsBelowLowAltitudeLimit() const { return m_view.GetCameraAltitude() < GetLowAltitudeLimit(); }

    // To be called when the altitude changes, or what the view does.
    void UpdateVisibility(float altitude, bool topDown);
    // The modifier tells points of interest by their type and places by what else they are.
    bool GetLayerVisibility(ELayerGroup group, uint32_t layer, uint32_t modifier = kNoModifier) const;
    // Whether the still view is near enough for the layer, switched on or not.
    bool IsLayerInZoomRange(ELayerGroup group, uint32_t layer) const;

    int32_t GetStillViewLevel(int32_t group, int32_t item) const override;
    int32_t GetMovingLevel(int32_t group, int32_t item) const override;
    int32_t GetZoomingLevel(int32_t group, int32_t item) const override;
    int32_t GetDefaultStillViewLevel(int32_t group, int32_t item) const override;
    int32_t GetDefaultMovingLevel(int32_t group, int32_t item) const override;
    int32_t GetDefaultZoomingLevel(int32_t group, int32_t item) const override;
    z48Api::EApiResult SetStillViewLevel(int32_t group, int32_t item, int32_t level) override;
    z48Api::EApiResult SetMovingLevel(int32_t group, int32_t item, int32_t level) override;
    z48Api::EApiResult SetZoomingLevel(int32_t group, int32_t item, int32_t level) override;

    // A text file with the levels of all layers.
    z48Api::EApiResult LoadLayersVisibilities(const z48Api::IString& path) override;
    z48Api::EApiResult SaveLayersVisibilities(const z48Api::IString& path, bool overwrite) override;

private:
    // Null, with a line in the log, when there is no such layer.
    const CLayer* Find(ELayerGroup group, uint32_t layer) const;
    CLayer* Find(ELayerGroup group, uint32_t layer) {
        return const_cast<CLayer*>(std::as_const(*this).Find(group, layer));
    }
    bool HasZoomStep() const;
    int32_t GetPoiIconPixels() const;
    bool IsPoiLayerVisibleAtScale(int32_t size) const;

    bool IsVisibleAtScale(ELayerGroup group, uint32_t layer, float altitude, bool topDown) const;
    bool IsPlaceVisible(uint32_t layer, uint32_t modifier) const;
    bool IsPoiVisible(uint32_t layer, uint32_t modifier) const;
    int32_t GetLevel(int32_t group, int32_t item, CLayer::EViewMode mode, EVersion version) const;
    z48Api::EApiResult SetLevel(int32_t group, int32_t item, CLayer::EViewMode mode, int32_t level);

    ILayerView& m_view;
    CLayerTable m_layers;
    int32_t m_nLineWidthZoomStep = -1;  // not known yet
    CColorScheme m_scheme;
};
