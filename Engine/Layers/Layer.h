// The layers of the map and the style that each is drawn in.
//
// A layer is one kind of map element: a class of roads, a sort of area, the names of ferries. It has a list of
// properties, each with its values: a colour has one for the day and one for the night, a line width has one for each
// of 22 zoom steps. Each value stands there twice, as it is and as it was by default.
//
// Engine thread only.
#pragma once

#include <array>
#include <memory>

#include "Engine/Layers/LayerValue.h"
#include "Engine/Layers/LegendIcon.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringImpl.h"

using ELayerGroup = z48Api::ILayerManager::EGroup;
inline constexpr uint32_t kLayerGroups = 7;

// Layers of a group that someone asks for by name, and how many it has.
enum ERoadLayer : uint32_t { eMotorWay = 0, eTunnel = 11, eRoadsLayerAll };
enum ERouteLayer : uint32_t { eRoute = 0, eTurnArrow = 1, eRouteRoadBlock = 4, eRoutesLayerAll };
enum EGpsLayer : uint32_t { eGpsAccuracy = 2, eGpsHeading = 4, eGpsLayerAll = 5 };
enum EAreaLayer : uint32_t {
    eLand = 0,
    eWood = 2,
    eGreen = 6,
    eWater = 9,
    eWaterPolyline = 10,
    eRailway,
    eCountryBorder = 14,
    eBuildings = 16,
    eAreasLayerAll = 18
};
enum ECityLayer : uint32_t { eCitiesLayerAll = 5 };
enum ESymbolLayer : uint32_t { eOneWay = 2, eTollWay, eSymbolsLayerAll = 19 };
enum EPoiLayer : uint32_t {
    eVeryImportantPoi = 0,
    eSimplePoi = 2,
    eCustomPoi,
    eWikiPoi,
    eWeatherPoi,
    eTrafficPoi,
    eSafetyCameraPoi,
    ePoisLayerAll,
};

// Each zoom step reaches up to one of these zoom levels of the camera, the last one to the ground.
inline constexpr std::array<int32_t, 22> g_LineWidthAltitudes = {46, 54,  61,  66,  72,  76,  81,  84,  88,  91,  94,
                                                                 97, 100, 102, 105, 106, 107, 108, 111, 114, 117, 122};
inline constexpr uint32_t KNumZoomLevels = g_LineWidthAltitudes.size();

// One value of a property, with its default.
class CLayerItem final : public z48Api::ILayerItem, public z48PHeapObject {
public:
    CLayerItem(uint32_t key, int32_t nameId, const CLayerValue::TContent& content)
        : m_key(key), m_nameId(nameId), m_default(content), m_current(content) {}

    // What it is known by in scheme files, see LayerStyle.cpp.
    uint32_t GetKey() const { return m_key; }

    const z48Api::IString& GetName() override;
    CLayerValue& GetDefaultValue() override { return m_default; }
    CLayerValue& GetCurrentValue() override { return m_current; }
    const CLayerValue& GetDefaultValue() const { return m_default; }
    const CLayerValue& GetCurrentValue() const { return m_current; }
    const CLayerValue& GetMinimumValue() const override;
    const CLayerValue& GetMaximumValue() const override;

private:
    uint32_t m_key;
    int32_t m_nameId;  // a text
    CLayerValue m_default;
    CLayerValue m_current;
    z48ApiImpl::CStringImpl m_name;
};

class CLayer final : public z48Api::ILayer, public z48PHeapObject {
public:
    using EProperty = ELayerProperty;
    // How the view is when a level of visibility holds.
    enum EViewMode : uint8_t { eStill, eMoving, eZooming, eViewModeCount };
    // Zoom levels of the camera from which on the layer is shown, -1 for never. For points of interest they are sizes.
    using TLevels = std::array<int32_t, eViewModeCount>;
    enum class EVersion : bool { Current, Default };

    // The bits of a colour that are drawn: 5 of red and blue, 6 of green, and the alpha.
    static constexpr TRgba kColorMask = 0xFFF8FCF8;

    CLayer() : m_icon(*this) {}
    CLayer(const CLayer&) = delete;
    CLayer& operator=(const CLayer&) = delete;
    // As the engine comes.
    void Reset(ELayerGroup group, uint32_t index);
    void SetView(const ILayerView& view) { m_icon.SetView(view); }

    // The values that drawing asks for; null for a property that the layer lacks.
    const TRgba* GetColor(EProperty property, bool day, EVersion version = EVersion::Current) const {
        return Find<TRgba>(property, day ? 0 : 1, version);
    }
    const int32_t* GetInteger(EProperty property, EVersion version = EVersion::Current) const {
        return Find<int32_t>(property, 0, version);
    }
    const float* GetFloat(EProperty property, EVersion version = EVersion::Current) const {
        return Find<float>(property, 0, version);
    }
    const int32_t* GetIntegerAtZoom(uint32_t step) const { return Find<int32_t>(eIntegerPerZoom, step); }
    const TLayerFont* GetFontAtZoom(uint32_t step) const { return Find<TLayerFont>(eFontPerZoom, step); }
    const TLayerWidth* GetWidthAtZoom(uint32_t step) const { return Find<TLayerWidth>(eWidthPerZoom, step); }

    bool SetColor(EProperty property, TRgba color, bool day, EVersion version = EVersion::Current) {
        return Set(property, day ? 0 : 1, version, color);
    }
    bool SetInteger(EProperty property, int32_t value, EVersion version = EVersion::Current) {
        return Set(property, 0, version, value);
    }
    bool SetFloat(EProperty property, float value) { return Set(property, 0, EVersion::Current, value); }

    // Cuts all colours to the mask above.
    void QuantizeColors();
    // Takes colours and single integers from a layer that this one follows.
    void CopyStyle(const CLayer& leader);

    // The letters by which the layer is known in text files; layers may share them.
    const char* GetCode() const { return m_code; }
    z48std::vector<CLayerItem>& GetItems() { return m_items; }
    const z48std::vector<CLayerItem>& GetItems() const { return m_items; }

    // Drawn when it is switched on and the view is near enough.
    bool IsVisible() const { return m_isEnabled && m_isVisibleAtScale; }
    void SetEnabled(bool enabled) { m_isEnabled = enabled; }
    void SetVisibleAtScale(bool visible) { m_isVisibleAtScale = visible; }
    const TLevels& GetLevels(EVersion version = EVersion::Current) const {
        return version == EVersion::Current ? m_levels : m_defaultLevels;
    }
    void SetLevel(EViewMode mode, int32_t level) { m_levels[mode] = level; }
    void SetAllLevels(const TLevels& levels) { m_levels = m_defaultLevels = levels; }

    const z48Api::IString& GetName() override;
    const z48Api::IIcon* GetIcon() const override { return m_icon.IsEmpty() ? nullptr : &m_icon; }
    void SetIconDay(bool day) override;
    int32_t GetItemsCount() const override { return static_cast<int32_t>(m_items.size()); }
    z48Api::ILayerItem* GetItem(int32_t index) override;

private:
    static constexpr uint32_t CountValues(EProperty property) {
        if (property <= eColor3) return 2;
        const bool perZoom = property == eWidthPerZoom || property == eFontPerZoom || property == eIntegerPerZoom;
        return perZoom ? KNumZoomLevels : 1;
    }
    const CLayerValue* FindValue(EProperty property, uint32_t number, EVersion version) const {
        const int32_t first = m_firstItem[property];
        if (first < 0 || number >= CountValues(property)) return nullptr;
        const CLayerItem& item = m_items[first + number];
        return version == EVersion::Current ? &item.GetCurrentValue() : &item.GetDefaultValue();
    }
    template <class T>
    const T* Find(EProperty property, uint32_t number, EVersion version = EVersion::Current) const {
        const CLayerValue* const value = FindValue(property, number, version);
        return value ? value->As<T>() : nullptr;
    }
    template <class T>
    bool Set(EProperty property, uint32_t number, EVersion version, const T& content) {
        auto* const value = const_cast<CLayerValue*>(FindValue(property, number, version));
        return value && value->Set(content);
    }
    // Calls change(property, day, version) for each colour that the layer has.
    template <class F>
    void ForEachColor(F&& change) const;

    const char* m_code = "";
    int32_t m_nameId = -1;  // a text
    bool m_isEnabled = true;
    bool m_isVisibleAtScale = true;
    TLevels m_levels{};
    TLevels m_defaultLevels{};
    // Where the values of each property begin among the items, or -1.
    std::array<int8_t, ePropertyCount> m_firstItem = {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
    z48std::vector<CLayerItem> m_items;
    CLegendIcon m_icon;
    z48ApiImpl::CStringImpl m_name;
};
