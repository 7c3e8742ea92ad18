/*
 * Holds the built-in style in constant tables and unfolds it into the list of values of a single
 * layer. MakeLayerItems creates a CItemMaker, which walks through the properties in the order of
 * kOrder, picks the rows that match its group and layer, and gives each value a key made of group,
 * layer, property and number. Widths and fonts are written sparsely, by the step where they
 * change, and FindStep spreads them over all zoom steps. The functions at the end index the tables
 * unchecked, so group and layer have to exist.
 */
#include "Engine/Layers/LayerStyle.h"

#include <algorithm>
#include <span>

namespace {

using enum z48Api::ILayerManager::EGroup;
using enum TLayerStyle::EListing;

// Each row becomes two values, the day's with number 0 and the night's with number 1.
struct TColorStyle {
    ELayerGroup group;
    uint32_t layer;
    ELayerProperty property;
    int32_t nameId;  // a text
    TRgba day;
    TRgba night;
};

// What holds from a zoom step on. The unused rest of a list has step 0.
struct TWidthFrom {
    // Has to rise along the list. The first entry holds from the nearest start whatever its step
    // says, as FindStep never looks at it.
    uint32_t step;
    float width;
    float outline;
};
struct TWidthStyle {
    ELayerGroup group;
    uint32_t layer;
    TWidthFrom from[KNumZoomLevels];
};
struct TFontFrom {
    uint32_t step;
    float size;
};
struct TFontStyle {
    ELayerGroup group;
    uint32_t layer;
    TFontFrom from[KNumZoomLevels];
};

// Covers all layers from firstLayer to lastLayer, both included. Integers are kept as float too
// and cast back in AddNumbers.
struct TNumberStyle {
    ELayerGroup group;
    uint32_t firstLayer;
    uint32_t lastLayer;
    ELayerProperty property;
    float value;
};

constexpr TLegend OneColor(ELayerProperty color) {
    return {.kind = TLegend::OneColor, .left = color};
}
constexpr TLegend TwoColors(ELayerProperty left, ELayerProperty right) {
    return {.kind = TLegend::TwoColors, .left = left, .right = right};
}
constexpr TLegend Text(const char* text) {
    return {.kind = TLegend::Text, .text = text};
}
// Differs from Text only by the background; both have the kind TLegend::Text.
constexpr TLegend Sign(const char* text) {
    return {.kind = TLegend::Text, .hasBackground = true, .text = text};
}
constexpr TLegend Symbol(int32_t icon) {
    return {.kind = TLegend::Symbol, .icon = icon};
}

// clang-format off
#include "Engine/Layers/DefaultStyle.inc"
// clang-format on

constexpr TNumberStyle kNumbers[] = {
    {eRoads, 0, 10, eIntegerPerZoom, 1},
    // The head of the arrow, in widths of its line.
    {eRoutes, eTurnArrow, eTurnArrow, eFloat0, 1.8226f},
    {eRoutes, eTurnArrow, eTurnArrow, eFloat1, 0.8934f},
    // Whether names have a halo.
    {eAreas, 0, 0, eInteger1, 1},
    {eAreas, 9, 10, eInteger1, 0},
    {eCities, 1, 1, eInteger0, 0},
    {eCities, 0, 4, eInteger1, 1},
    {eSymbols, 4, 14, eInteger1, 1},
    // Sizes of icons in millimetres.
    {ePois, 0, 7, eFloat0, 4.8f},
    {ePois, 0, 7, eFloat1, 2.6f},
};

// By ELayerGroup.
constexpr std::array<std::span<const TLayerStyle>, kLayerGroups> kGroups = {kRoads,  kRoutes,  kGps, kAreas,
                                                                            kCities, kSymbols, kPois};
// The number of each group inside the keys, which differs from ELayerGroup: routes are 5 and areas
// 1. Changing one changes the keys of all values in that group.
constexpr std::array<uint32_t, kLayerGroups> kSchemeGroups = {0, 5, 6, 1, 2, 3, 4};

// CLayerTable places its groups by these enumerators but fills them by CountLayers. If the two
// differed, one group would run into the next or leave layers unfilled.
static_assert(kGroups[eRoads].size() == eRoadsLayerAll && kGroups[eRoutes].size() == eRoutesLayerAll &&
              kGroups[eGps].size() == eGpsLayerAll && kGroups[eAreas].size() == eAreasLayerAll &&
              kGroups[eCities].size() == eCitiesLayerAll && kGroups[eSymbols].size() == eSymbolsLayerAll &&
              kGroups[ePois].size() == ePoisLayerAll);

// The order in which editors see the properties of a layer.
constexpr ELayerProperty kOrder[] = {eColor0, eColor1,   eColor2,   eColor3,      eWidthPerZoom,  eFloat1,
                                     eFloat0, eInteger0, eInteger1, eFontPerZoom, eIntegerPerZoom};

// The entry for a zoom step: the last one that begins there or before.
template <class From>
const From& FindStep(const From (&list)[KNumZoomLevels], uint32_t step) {
    // With steps 0, 4, 9 and then zeros, step 3 gives the first entry, 4 to 8 the second, and 9 or
    // more the third. The zero after the last used entry ends the search.
    size_t i = 0;
    while (i + 1 < KNumZoomLevels && list[i + 1].step && list[i + 1].step <= step) ++i;
    return list[i];
}

// Serves one layer and one call of Make, which gives its list away.
class CItemMaker {
public:
    CItemMaker(ELayerGroup group, uint32_t layer)
        : m_group(group),
          m_layer(layer),
          m_key(kSchemeGroups[group] << 28 | kGroups[group][layer].schemeNumber << 22) {}

    z48std::vector<CLayerItem> Make() {
        // The outer loop runs over properties, not tables, which keeps the values of one property
        // together as LayerStyle.h promises.
        for (const ELayerProperty property : kOrder) {
            AddColors(property);
            AddNumbers(property);
            if (property == eWidthPerZoom) AddWidths();
            if (property == eFontPerZoom) AddFonts();
        }
        // A member is not moved by a plain return; without std::move the whole list would be
        // copied.
        return std::move(m_items);
    }

private:
    static constexpr int32_t kNumberNameId = 188;  // a text

    template <class Style>
    bool IsMine(const Style& style) const {
        return style.group == m_group && style.layer == m_layer;
    }
    void Add(ELayerProperty property, uint32_t number, const CLayerValue::TContent& content,
             int32_t nameId = kNumberNameId) {
        // For group number 5, layer number 2, property 3 and number 1 the key is 0x50830001, and
        // GetPropertyOfKey gets the 3 back from it. A number over 65535 would spill into the
        // property.
        m_items.emplace_back(m_key | property << 16 | number, nameId, content);
    }

    void AddColors(ELayerProperty property) {
        for (const TColorStyle& style : kColors) {
            if (!IsMine(style) || style.property != property) continue;
            Add(property, 0, style.day, style.nameId);
            Add(property, 1, style.night, style.nameId);
        }
    }
    void AddNumbers(ELayerProperty property) {
        for (const TNumberStyle& style : kNumbers) {
            if (style.group != m_group || m_layer < style.firstLayer || m_layer > style.lastLayer) continue;
            if (style.property != property) continue;
            // Decides which type the value holds, and CLayerValue writes that type to streams, so
            // a whole number in a float property must still go in as float.
            const bool isFloat = property == eFloat0 || property == eFloat1;
            const auto integer = static_cast<int32_t>(style.value);
            // A per-zoom integer has one row but needs a value for each step, so the same number
            // is repeated.
            const uint32_t count = property == eIntegerPerZoom ? KNumZoomLevels : 1;
            for (uint32_t i = 0; i < count; ++i) {
                Add(property, i, isFloat ? CLayerValue::TContent(style.value) : CLayerValue::TContent(integer));
            }
        }
    }
    void AddWidths() {
        for (const TWidthStyle& style : kWidths) {
            for (uint32_t i = 0; IsMine(style) && i < KNumZoomLevels; ++i) {
                const TWidthFrom& from = FindStep(style.from, i);
                // The level stored with step i is the last one that SetLineWidthZoomStep assigns
                // to it, counted as the engine does.
                Add(eWidthPerZoom, i, TLayerWidth{from.width, from.outline, g_LineWidthAltitudes[i]});
            }
        }
    }
    void AddFonts() {
        for (const TFontStyle& style : kFonts) {
            for (uint32_t i = 0; IsMine(style) && i < KNumZoomLevels; ++i) {
                Add(eFontPerZoom, i, TLayerFont{FindStep(style.from, i).size, g_LineWidthAltitudes[i]});
            }
        }
    }

    const ELayerGroup m_group;
    const uint32_t m_layer;
    const uint32_t m_key;  // of its values: group 4 bits, layer 6, property 6, number 16
    z48std::vector<CLayerItem> m_items;
};

}  // namespace

uint32_t CountLayers(ELayerGroup group) {
    return static_cast<uint32_t>(kGroups[group].size());
}

const TLayerStyle& GetLayerStyle(ELayerGroup group, uint32_t layer) {
    return kGroups[group][layer];
}

z48std::vector<CLayerItem> MakeLayerItems(ELayerGroup group, uint32_t layer) {
    return CItemMaker(group, layer).Make();
}
