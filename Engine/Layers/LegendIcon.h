// A small sample of a layer for lists, drawn in the layer's own colours.
#pragma once

#include "Engine/Layers/LayerValue.h"
#include "Icon/Icon_Impl.h"

class CLayer;
class ILayerView;
class z48POffscreen;

// What a layer's sample shows.
struct TLegend {
    enum EKind : uint8_t { None, OneColor, TwoColors, Text, Symbol };

    EKind kind = None;
    ELayerProperty left = eColor1;   // the whole of it, when there is one colour
    ELayerProperty right = eColor1;  // half
    bool hasBackground = false;      // of the text
    const char* text = "";
    int32_t icon = 112;  // of the icon database
};

class CLegendIcon final : public z48Api::IIconBase {
public:
    explicit CLegendIcon(const CLayer& layer) : m_layer(&layer) {}

    void SetLegend(const TLegend& legend);
    bool IsEmpty() const { return m_legend.kind == TLegend::None; }
    // Whose font the sample of a text is written in.
    void SetView(const ILayerView& view) { m_view = &view; }
    void SetDay(bool day) { m_isDay = day; }

    // To others it is the icon of the database that stands for such layers.
    uint32_t GetImplementationTag() const override { return m_icon.GetImplementationTag(); }
    const z48Api::BaseIconImpl* GetBaseIconImpl() const override { return &m_icon; }
    const z48Api::IconImpl* GetIconDbImpl() const override { return &m_icon; }
    int32_t GetId() const override { return m_icon.GetId(); }
    void Assign(const z48Api::IIcon& other) override { m_icon.Assign(other); }
    z48Api::TScreenSize GetSize() const override { return m_icon.GetSize(); }

    // Over what is there. KFailed when the layer lacks a colour that the sample needs, KNotAvailable for a text
    // before the map's font is loaded.
    z48Api::EApiResult Draw(z48Api::IBitmap& image, bool blend) const override;
    z48Api::EApiResult DrawWithMask(z48Api::IBitmap& image, z48Api::IBitmap& mask, uint8_t flag) const override {
        return m_icon.DrawWithMask(image, mask, flag);
    }

    // A copy belongs to no layer and can't be drawn: it may outlive this one's.
    IIcon* Clone() const override;
    void Release() override { delete this; }

private:
    CLegendIcon() = default;

    const TRgba* GetColor(ELayerProperty property) const;
    z48Api::EApiResult DrawColors(z48POffscreen& picture, ELayerProperty left, ELayerProperty right) const;
    z48Api::EApiResult DrawSampleText(z48POffscreen& picture) const;
    z48Api::EApiResult DrawSymbol(z48POffscreen& picture) const;

    const CLayer* m_layer = nullptr;
    const ILayerView* m_view = nullptr;
    TLegend m_legend;
    z48Api::IconImpl m_icon;
    bool m_isDay = true;
};
