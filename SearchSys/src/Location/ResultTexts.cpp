/*
 * Builds the text of one result in a fixed order: name, area, address, categories. Both
 * SetPOIStrings overloads run the same steps and differ in where the address goes and when
 * categories are added; SetLinksStrings stops after the area. Areas read through ReadArea stay in
 * m_area for the next call, so an object works best on results that come tile by tile. The steps
 * look at what the text already holds, so their order matters.
 */
#include "SearchSys/src/Location/ResultTexts.h"

#include "Platform/Core/Log.h"
#include "Platform/Text/Script.h"
#include "SearchSys/inc/Location/LocationData.h"
#include "SearchSys/src/Common/HelperFunctions.h"

// Fills m_area, which the callers append. A hit needs the same position and the same tile, as
// positions are read within a tile.
bool CResultTexts::ReadArea(uint32_t position, TTileId gridTile) {
    if (position == m_areaPosition && gridTile == m_areaTile) return true;
    m_area.Clear();
    // The key is dropped before reading and set only after success, so a failed read is tried
    // again the next time.
    m_areaPosition = TTileSection::kNone;
    if (position == TTileSection::kNone) return true;
    if (!m_map.GetAdminAreaName(position, gridTile, m_area, {}, 0)) return false;
    if (m_area.View() == u"No administrative zone") m_area.Clear();
    m_areaPosition = position;
    m_areaTile = gridTile;
    return true;
}

bool CResultTexts::AddNameAndArea(const TNodeAllData& node, z48PWStringBase& text, TTileId gridTile) {
    if (node.names[0] != TTileSection::kNone) text.Append(m_reader.ReadString(node.names[0], gridTile));
    if (!ReadArea(node.adminPosition, gridTile)) return false;
    if (m_area.IsEmpty()) return true;
    text.AppendChar(u' ').Append(m_area);
    // A closing bracket has no direction of its own; the right-to-left mark behind it keeps it
    // with a right-to-left text.
    if (HasRTLChar(text)) text.AppendChar(u'\u200F');
    return true;
}

void CResultTexts::AddAddress(const TNodeAllData& node, bool onOwnLine, z48PWStringBase& text, TTileId gridTile) {
    if (node.names[1] != TTileSection::kNone) {
        const std::u16string_view first = m_reader.ReadString(node.names[1], gridTile).View();
        // A bracket at the end means that an area was just added. "Cafe [Town]" then gets "\rMain
        // St 5"; without an area, or without onOwnLine, it gets " Main St 5".
        const bool breaksLine = onOwnLine && text.View().ends_with(u']');
        if (!first.starts_with(u'[')) text.AppendChar(breaksLine ? u'\r' : u' ').Append(first);
    }
    if (node.names[2] != TTileSection::kNone) {
        text.AppendChar(u'\r').Append(m_reader.ReadString(node.names[2], gridTile));
    }
}

// Category 3 on "Cafe [Town]" gives two carriage returns and text 200; sub-category 5 then adds
// one more and text 78. Category 0 counts, while sub-category 0 adds nothing.
void CResultTexts::AddCategories(uint8_t category, uint8_t subCategory, z48PWStringBase& text) const {
    const auto addLine = [&](int32_t number) {
        if (text.FindChar(u'\r') < 0) text.AppendChar(u'\r');  // or it would be taken for the street
        text.AppendChar(u'\r').Append(m_map.GetStringUI(number));
    };
    if (category < TLocationData::kCategories) addLine(kFirstCategoryText + category);
    if (subCategory >= 1 && subCategory <= kLastSubCategory) addLine(kFirstSubCategoryText + subCategory);
}

bool CResultTexts::SetPOIStrings(const TPoiStruct& poi, z48PWStringBase& text, TTileId gridTile) {
    if (!AddNameAndArea(poi, text, gridTile)) {
        Z48_LOG(Error, "SetPOIStrings: GetAdminLink(%i) failed", poi.adminPosition);
        return false;
    }
    // With a third name, that one takes the line of its own and the second stays behind the area
    // on the first line.
    AddAddress(poi, poi.names[2] == TTileSection::kNone, text, gridTile);
    if (LocationKind::IsPoi(poi.type)) AddCategories(poi.category, poi.subCategory, text);
    return true;
}

bool CResultTexts::SetPOIStrings(const TNodeAllData& node, z48PWStringBase& text, TTileId gridTile) {
    if (!AddNameAndArea(node, text, gridTile)) {
        Z48_LOG(Error, "SetPOIStrings - with TNodeAllData: ReadAdminRecord(%i) failed", node.adminPosition);
        return false;
    }
    AddAddress(node, true, text, gridTile);
    AddCategories(node.category, node.subCategory, text);
    return true;
}

bool CResultTexts::SetLinksStrings(const TPoiStruct& piece, z48PWStringBase& text, TTileId gridTile) {
    if (piece.nameCount == 0) return false;
    z48PWString name(m_reader.ReadString(piece.names[0], gridTile));
    CHelperFunctions::_ProcessLinkName(name);
    text.Append(name);
    if (!ReadArea(piece.adminPosition, gridTile)) {
        Z48_LOG(Error, "SetLinksStrings: GetAdminLink(%i) failed", piece.adminPosition);
        return false;
    }
    text.Append(m_area);
    return true;
}

// Reads into a string of its own, so the area kept by ReadArea stays valid for its key.
bool CResultTexts::SetLinksStrings(const TLinkAllData& link, z48PWStringBase& text) {
    if (link.adminPosition == TTileSection::kNone) return false;
    z48PWString area;
    if (!m_map.GetAdminAreaName(link.adminPosition, m_map.MakeGridTileId(link.link.tile), area, {}, 0)) {
        Z48_LOG(Error, "SetLinksStrings - for a TLinkAllData : GetAdminLink(%i) failed", link.adminPosition);
        return false;
    }
    text.Append(area);
    return true;
}
