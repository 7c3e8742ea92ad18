// The cities of the world map and the searches for them.
#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/WorldCitySearch.h"
#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/Data/WwmNames.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/Folding.h"
#include "Platform/Text/Script.h"

namespace {

constexpr float kMillimetresPerInch = 25.4f;

// SearchCities depends on the difference between the two weaker results: Partial passes over a
// name and goes on, while None ends the walk in that direction.
enum class EMatch { None, Partial, Full };

// What is typed, prepared for looking at many names.
class CNameMatcher {
public:
    // The text is folded first because m_isCjk is taken from the folded units. A single Han or
    // Kana unit sets it; Hangul does not, so purely Korean text is matched like alphabetic text.
    CNameMatcher(z48PWTextRef text, bool wholeWords) : m_text(text), m_wholeWords(wholeWords) {
        Fold(m_text);
        const std::u16string_view units = m_text.View();
        m_isCjk = std::any_of(units.begin(), units.end(), [](char16_t u) { return IsCJKChar(u) && !IsHangulChar(u); });
    }

    // Names in Han and Kana match when they have all units of the text, in any order.
    EMatch Match(z48PWString name) const {
        // The name came by value, so folding and cutting it leaves the caller's string as it was.
        Fold(name);
        const bool contains = m_isCjk ? name.Find(m_text) >= 0 : name.FindNoCase(m_text) >= 0;
        if (!contains && !m_isCjk) return EMatch::None;
        const std::u16string_view units = m_text.View();
        const bool matches = contains || std::all_of(units.begin(), units.end(),
                                                     [&name](char16_t unit) { return name.FindChar(unit) >= 0; });
        if (!m_wholeWords) return matches ? EMatch::Full : EMatch::None;
        name.CutAtCharSet(u" -");
        // The first word of the name has to be as long as the text. With "york" typed, "york town"
        // is Full, while "yorkshire" (9 units against 4) is Partial.
        const bool isWholeWord = name.GetLength() == m_text.GetLength();
        if (matches) return isWholeWord ? EMatch::Full : EMatch::Partial;
        // Text that is not CJK has left above when it was not contained, so this line is for CJK
        // text alone.
        return isWholeWord ? EMatch::None : EMatch::Partial;
    }

private:
    static void Fold(z48PWString& text) {
        StrOps::Normalize(text, true);
        text.Trim();
    }

    z48PWString m_text;
    bool m_wholeWords;
    bool m_isCjk;
};

}  // namespace

// ---- Squares

bool CZ48WwmReader::ReadSquareNodes(uint32_t square, const TNodeVisitor& visit) {
    return m_base && m_base->squares.ReadNodes(square, visit);
}

// Cities are stored for the lowest level, so a square of a higher level is turned into the area
// that it covers there. The last unit is left out: with a side of 1000 the area ends at 999, as
// 1000 would already bring in the next column.
bool CZ48WwmReader::LoadSquareCities(uint32_t square, uint32_t level, const TNodeVisitor& visit) {
    if (!m_base) return false;
    const vec2i corner = m_base->squares.GetSquareCorner(square, level);
    const int32_t last = GetSquareSize(level) - 1;
    return ReadNodesAround({corner.x, corner.y, corner.x + last, corner.y + last}, visit);
}

// Visits the nodes of whole squares, also those outside the area, so a caller that needs exact
// limits tests the positions itself. m_base must be there. The first square that fails ends the
// walk, after the earlier ones were handed out.
bool CZ48WwmReader::ReadNodesAround(const recti& area, const TNodeVisitor& visit) {
    const TWwmHeader& header = GetHeader();
    const int32_t side = GetSquareSize(0);
    const auto perRow = static_cast<int32_t>(m_base->squares.GetSquaresPerRow(0));
    const int32_t lastRow = (perRow - 1) / 2;  // the earth is twice as wide as high
    // Distances are taken in 64 bits, since an area near the limits of int32_t would overflow.
    // Clamping puts what lies outside the grid into its edge squares: with a side of 100, 250
    // gives 2 and -250 gives 0.
    const auto line = [side](int64_t distance, int32_t last) {
        return static_cast<int32_t>(std::clamp<int64_t>(distance / side, 0, last));
    };
    const int32_t firstColumn = line(int64_t{area.minX} - header.minX, perRow - 1);
    const int32_t lastColumn = line(int64_t{area.maxX} - header.minX, perRow - 1);
    for (int32_t row = line(int64_t{area.minY} - header.minY, lastRow);
         row <= line(int64_t{area.maxY} - header.minY, lastRow); ++row) {
        for (int32_t column = firstColumn; column <= lastColumn; ++column) {
            if (!ReadSquareNodes(static_cast<uint32_t>(row * perRow + column), visit)) return false;
        }
    }
    return true;
}

bool CZ48WwmReader::ReadAllCities(const TCityVisitor& visit) {
    // Loading the tables up front lets a database without usable ones fail once instead of at each
    // square.
    if (!m_base || !m_base->squares.LoadBlocks(EWwmKind::Nodes, 0)) return false;
    bool areAllRead = true;
    z48PWString name;
    // Capitals alone are handed out. The string is reused for the next one, so a visitor has to
    // copy what it keeps.
    const auto visitCapital = [&](const CZ48WWmInfo::TNodeRecord& node) {
        if (!node.isCapital) return;
        const bool isRead = GetMapString(node.nameId, EDatabase::Base, EMarkedPart::Remove, name);
        if (isRead) visit(node, name);
        areAllRead &= isRead;
    };
    const uint32_t count = std::min(GetHeader().squareCount[0], kWwmNoSquare);
    // The &= does not cut the loop short, so one damaged square does not hide the capitals of the
    // others. The right side runs first, hence a failure noted by the visitor is kept.
    for (uint32_t square = 0; square < count; ++square) areAllRead &= ReadSquareNodes(square, visitCapital);
    return areAllRead;
}

// ---- Searches

bool CZ48WwmReader::ReadIndexedName(size_t index, z48PWStringBase& name) {
    return m_base->names.ReadText(m_nameIndex[index].text, EMarkedPart::Keep, name);
}

// A binary search that compares no more than the length of the text, so names that begin with it
// count as equal. It returns some entry of that run, not necessarily the first, and the size of
// the index when there is none or a name cannot be read.
size_t CZ48WwmReader::FindNameIndex(z48PWTextRef text) {
    z48PWString name;
    size_t low = 0, high = m_nameIndex.size();
    while (low < high) {
        const size_t middle = (low + high - 1) / 2;
        if (!ReadIndexedName(middle, name)) break;
        const int32_t order = StrOps::CompareMappedN(name, text, static_cast<uint32_t>(text.size()));
        if (order == 0) return middle;
        (order < 0 ? low : high) = order < 0 ? middle + 1 : middle;
    }
    return m_nameIndex.size();
}

bool CZ48WwmReader::SearchCities(z48PWTextRef text, IWorldCitySearch& search) {
    if (!m_base) return false;
    search.ReleaseCityList();
    z48PWString wanted(text);
    wanted.Trim();
    if (m_nameIndex.empty() || wanted.IsEmpty()) return true;
    const size_t found = FindNameIndex(wanted);
    // The old list is gone by now, and false stands both for no match and for a name that could
    // not be read.
    if (found == m_nameIndex.size()) return false;

    const IWorldCitySearch::TSettings settings = search.GetSettings();
    const CNameMatcher matcher(wanted, settings.wholeWords);
    // A city stands in the index once for each of its names. The first one that matches decides.
    z48std::unordered_set<uint32_t> met;
    // The names that match stand around the one that was found. Before the first one the index is beyond the last.
    for (const size_t step : {SIZE_MAX, size_t{1}}) {
        // Adding SIZE_MAX wraps around and so steps back by one. With found at 2 the order is 1,
        // 0, then 2, 3 and on; with found at 0 the backward walk starts beyond the end and does
        // nothing.
        for (size_t index = step == 1 ? found : found - 1; index < m_nameIndex.size(); index += step) {
            TWorldCityItem item;
            if (!ReadIndexedName(index, item.text)) return false;
            const EMatch match = matcher.Match(item.text);
            if (match == EMatch::None) break;
            // The insertion comes before the test for Partial, so a city that was passed over once
            // is not taken up again under another name.
            if (!met.insert(m_nameIndex[index].node).second || match == EMatch::Partial) continue;

            CZ48WWmInfo::TNodeRecord node;
            if (!m_base->squares.ReadNode(m_nameIndex[index].node, node)) return false;
            const bool isInstalled = m_scene && m_scene->IsCountryInstalled(node.country, settings.mapId);
            if (isInstalled && settings.skipInstalledCountries) continue;
            if (!m_base->names.GetMatchingNameVariant(node.nameId, wanted, m_language, item.text)) return false;
            item.text.Append(u" [").AppendA(GetCountryIso3(node.country)).Append(u"]");
            item.position = node.position;
            search.AddCity(item);
        }
    }
    return true;
}

// A city without a name keeps an empty text, with no country code added, by which
// FindCitiesInRadius leaves it out.
bool CZ48WwmReader::GetCityText(const CZ48WWmInfo::TNodeRecord& city, z48PWStringBase& text) {
    if (!GetMapString(city.nameId, EDatabase::Base, EMarkedPart::Keep, text)) return false;
    if (!text.IsEmpty()) text.Append(u", ").AppendA(GetCountryIso3(city.country));
    return true;
}

bool CZ48WwmReader::FindCitiesInRadius(const vec2i& point, IWorldCitySearch& search) {
    if (m_nameIndex.empty()) return false;
    search.ReleaseCityList();
    const int64_t radius = search.GetSettings().radius;
    // The radius has 64 bits, so the sums cannot overflow; saturating then keeps the box within
    // int32_t near the edges.
    const auto clamp = [](int64_t value) { return z48Saturate<int32_t>(value); };
    const recti area(clamp(point.x - radius), clamp(point.y - radius), clamp(point.x + radius),
                     clamp(point.y + radius));
    bool hasNames = true;
    const auto visit = [&](const CZ48WWmInfo::TNodeRecord& node) {
        // The squares cover more than the circle, so each node is measured. One exactly at the
        // radius still counts.
        if (node.position.GetSquaredDistance(point) > radius * radius) return;
        if (m_scene && m_scene->IsCountryShown(node.country)) return;
        TWorldCityItem item{{}, node.position};
        // Once a name has failed, no more are read: the texts of later cities stay empty, these
        // are not added, and the call returns false in the end.
        hasNames = hasNames && GetCityText(node, item.text);
        if (!item.text.IsEmpty()) search.AddCity(item);
    };
    return ReadNodesAround(area, visit) && hasNames;
}

bool CZ48WwmReader::FindCityAtScreenPoint(const vec2i& point, bool allCountries, int32_t country,
                                          TWorldCityItem& city) {
    city = {};
    if (m_nameIndex.empty() || !m_scene) return false;
    const auto isLeftOut = [&](uint8_t id) { return !allCountries && m_scene->IsCountryShown(id); };
    // A negative country stands for no particular one. Zero, or a country that is left out,
    // succeeds with an empty city.
    if (country == 0 || (country > 0 && isLeftOut(static_cast<uint8_t>(country)))) return true;

    // A centimetre and two pixels to each side.
    const int32_t reach = z48Round<int32_t>(m_scene->GetDotsPerInch() * 10 / kMillimetresPerInch) + 2;
    // The point comes in map units and is turned into a pixel, so the reach has the same size on
    // the screen at every scale. At 254 dots per inch it is 100 + 2 = 102 pixels.
    const recti pixels(m_scene->MapToScreen(point), reach, reach);
    vec2i corners[4];
    // All four corners are needed, since a turned or tilted view does not map the box to an
    // upright one.
    for (int32_t i = 0; i < 4; ++i) corners[i] = m_scene->ScreenToMap(pixels.GetCorner(i));
    recti area;
    area.SetFromPoints(corners);

    const vec2i centre = area.GetCenter();
    int64_t nearest = INT64_MAX;
    CZ48WWmInfo::TNodeRecord found;
    const auto visit = [&](const CZ48WWmInfo::TNodeRecord& node) {
        if (!area.Contains(node.position)) return;
        if (country > 0 ? node.country != country : isLeftOut(node.country)) return;
        const int64_t distance = node.position.GetSquaredDistance(centre);
        // Of two cities equally far away the first one visited stays.
        if (distance >= nearest) return;
        nearest = distance;
        found = node;
    };
    if (!ReadNodesAround(area, visit)) return false;
    // No city is near, which is no failure: the position stays kNowhere, and a wanted country
    // gives its own name instead.
    if (nearest == INT64_MAX) {
        if (country > 0) GetCountryDisplayName(static_cast<uint8_t>(country), city.text);
        return true;
    }
    city.position = found.position;
    return GetCityText(found, city.text);
}
