/*
 * Sets layers up from the built-in style, names them and gives their values bounds, and changes or
 * copies their colours as a whole. Reset must come first: it makes the items and notes where each
 * property begins among them, and every lookup by property goes through those notes. Before it a
 * layer has no properties, and the colour functions do nothing.
 */
#include "Engine/Layers/Layer.h"

#include <limits>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/Layers/LayerStyle.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Assert.h"

namespace {

// Layers whose names the language files don't have.
constexpr struct {
    int32_t id;
    const char16_t* name;
} kFixedNames[] = {
    {73, u"Motorway names"},
    {74, u"Main road names"},
    {75, u"Link road names"},
    {76, u"Imp local road names"},
    {77, u"Local road names"},
    {78, u"Small street names"},
    {79, u"Unpaved road names"},
    {80, u"Path names"},
    {81, u"Pedestrian area names"},
    {82, u"Ferry service names"},
    {83, u"Tunnel names"},
    {84, u"Gps directed segment"},
    {85, u"Restricted route"},
    {86, u"Lane suggestions"},
    {87, u"3DOutlines"},
    {88, u"Road block"},
    {124, u"Transport by train"},
    {154, u"3DBuildings"},
    {155, u"Airport"},
    {182, u"Gps accuracy circle"},
};

// In the present language; empty when there is no such text.
const char16_t* FindText(int32_t id) {
    // A negative id stands for no text, and no resource manager also means an empty one.
    const CStringResourceManager* const texts = id < 0 ? nullptr : z48GetStringResourceManager();
    return texts ? texts->GetString(id) : u"";
}

const char16_t* FindLayerName(int32_t id) {
    // Asked before the language files, so these names are the same in every language.
    for (const auto& fixed : kFixedNames) {
        if (fixed.id == id) return fixed.name;
    }
    return FindText(id);
}

// By the type of the value.
const CLayerValue kMinima[] = {
    CLayerValue(TRgba(0)),
    CLayerValue(int32_t(0)),
    CLayerValue(0.0f),
    CLayerValue(TLayerWidth{0, 0, g_LineWidthAltitudes.front()}),
    CLayerValue(TLayerFont{0, g_LineWidthAltitudes.front()}),
};
// The type of a value is the index here and in the minima, so both lists must keep the order of
// the types and a new type needs an entry in each. The zoom levels of widths and fonts run from 46
// to 122.
const CLayerValue kMaxima[] = {
    CLayerValue(TRgba(0xFFFFFFFF)),
    CLayerValue(std::numeric_limits<int32_t>::max()),
    CLayerValue(std::numeric_limits<float>::max()),
    CLayerValue(TLayerWidth{36.3f, 27, g_LineWidthAltitudes.back()}),
    CLayerValue(TLayerFont{50, g_LineWidthAltitudes.back()}),
};

}  // namespace

const z48Api::IString& CLayerItem::GetName() {
    // Looked up anew each time, so that the name follows a change of language.
    m_name.Text() = FindText(m_nameId);
    return m_name;
}

const CLayerValue& CLayerItem::GetMinimumValue() const {
    return kMinima[static_cast<size_t>(m_current.GetType())];
}

const CLayerValue& CLayerItem::GetMaximumValue() const {
    return kMaxima[static_cast<size_t>(m_current.GetType())];
}

void CLayer::Reset(ELayerGroup group, uint32_t index) {
    const TLayerStyle& style = GetLayerStyle(group, index);
    m_code = style.code;
    m_nameId = style.nameId;
    m_isEnabled = true;
    m_isVisibleAtScale = true;
    SetAllLevels(style.levels);
    m_icon.SetLegend(style.legend);
    m_items = MakeLayerItems(group, index);

    m_firstItem.fill(-1);
    // The items are there and go into scheme files, but the lookups by property find nothing.
    if (style.listing == TLayerStyle::StoredOnly) return;
    // Backwards, so that the first item of a property is the last to be noted. With a colour's day
    // at 3 and night at 4, 4 is noted and then replaced by 3, and the night is found at 3 + 1.
    // This needs the values of a property side by side, and indices of at most 127.
    for (size_t i = m_items.size(); i-- > 0;) {
        m_firstItem[GetPropertyOfKey(m_items[i].GetKey())] = static_cast<int8_t>(i);
    }
}

template <class F>
void CLayer::ForEachColor(F&& change) const {
    for (const EProperty property : {eColor0, eColor1, eColor2, eColor3}) {
        // Callers use the colours without a test for null, and this is what allows it.
        if (m_firstItem[property] < 0) continue;
        for (const EVersion version : {EVersion::Current, EVersion::Default}) {
            for (const bool day : {true, false}) change(property, day, version);
        }
    }
}

void CLayer::QuantizeColors() {
    ForEachColor([this](EProperty property, bool day, EVersion version) {
        // Cuts the lowest bits of each part but the alpha: 0xFF123456 becomes 0xFF103450.
        SetColor(property, *GetColor(property, day, version) & kColorMask, day, version);
    });
}

void CLayer::CopyStyle(const CLayer& leader) {
    leader.ForEachColor([&](EProperty property, bool day, EVersion version) {
        // For a colour that this layer lacks, the setter returns false and nothing happens.
        // Widths, fonts, floats and the integers per zoom step are not copied.
        SetColor(property, *leader.GetColor(property, day, version), day, version);
    });
    for (const EProperty property : {eInteger1, eInteger0}) {
        for (const EVersion version : {EVersion::Default, EVersion::Current}) {
            if (const int32_t* const value = leader.GetInteger(property, version))
                SetInteger(property, *value, version);
        }
    }
}

const z48Api::IString& CLayer::GetName() {
    m_name.Text() = FindLayerName(m_nameId);
    return m_name;
}

void CLayer::SetIconDay(bool day) {
    if (Z48_ASSERT_AS(GetIcon(), "m_pIcon")) m_icon.SetDay(day);
}

z48Api::ILayerItem* CLayer::GetItem(int32_t index) {
    // Points into the item list, which Reset replaces; it must not be kept beyond that.
    return index >= 0 && index < GetItemsCount() ? &m_items[index] : nullptr;
}
