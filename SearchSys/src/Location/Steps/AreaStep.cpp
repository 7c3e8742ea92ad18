#include "SearchSys/src/Location/Steps/AreaStep.h"

#include <algorithm>

#include "SearchSys/src/Location/Steps/StepDistance.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

using TLevelNames = std::array<z48PWString, kAdminLevels>;

// "Lorngau, Seebezirk"
void TellAreasAbove(const TLevelNames& names, TAdminData& area) {
    z48PWStringBase& text = area.secondText;
    text.Clear();
    for (size_t level = 1; level < std::min<size_t>(area.level, names.size()); ++level) {
        const z48PWString& name = names[level];
        const bool fits = static_cast<uint32_t>(text.GetLength() + name.GetLength() + 2) < text.GetCapacity();
        if (!name.IsEmpty() && name.View() != names[level - 1].View() && fits)
            text.Append(text.IsEmpty() ? u"" : u", ").Append(name);
    }
}

// Of names that are parted by "|".
template <class Predicate>
std::optional<std::u16string_view> FindWording(std::u16string_view names, Predicate fits) {
    while (!names.empty()) {
        const std::u16string_view name = NameParts::Before(names, u'|');
        if (fits(name)) return name;
        names.remove_prefix(std::min(name.size() + 1, names.size()));
    }
    return std::nullopt;
}

}  // namespace

CAreaStep::CAreaStep(CSearchContext& context, const CStepTokens& tokens)
    : m_context(context),
      m_input(context.input),
      m_tokens(tokens),
      m_hasText(!NameParts::Normalize(context.input.text).IsEmpty()) {}

bool CAreaStep::StepSearchByAdmin() {
    return CheckCountry() && (m_input.HasArea() ? ListParts() : ListCountries());
}

// One that has been removed since it was chosen is no longer chosen, and the results tell so.
bool CAreaStep::CheckCountry() {
    if (!m_context.files.HasRegions()) return m_context.Fail(TAlgErrors::SearchFailed);
    if (!m_input.HasArea() || m_context.reader.GetRegionOfAdmin(m_input.area) >= 0) return true;
    m_input.area.country = TAdminData::kNoCountry;
    m_context.results.nResultFlags |= CSearchResults::kCountryIsGone;
    return true;
}

bool CAreaStep::ListCountries() {
    const bool isFiltered = m_input.Has(TSearchInput::AddressMode) && m_hasText;
    const auto matches = [this](std::u16string_view name) { return Matches(name); };
    IReader& reader = m_context.reader;
    for (int32_t region = 0; region < reader.GetRegionCount(); ++region) {
        TAdminData country;
        if (!reader.ReadRegionCountry(region, country, true, &m_allNames))
            return m_context.Fail(TAlgErrors::SearchFailed);
        if (country.kind == 0) continue;
        const bool usesAllNames = m_input.Has(TSearchInput::AllNames);
        if (isFiltered && !(usesAllNames ? FindWording(m_allNames, matches).has_value() : MatchAdminName(country)))
            continue;
        // Outside the address mode all are listed, with a mark on those that fit.
        if (!isFiltered && m_input.Has(TSearchInput::TextForAreas)) MatchAdminName(country);
        // By its code the next step knows a country also on the map server.
        const z48PWString name = country.name;
        country.name.Assign(u"[");
        country.name.Append(NameParts::Behind(m_allNames, u'|')).Append(u"] ").Append(name);
        if (!Add(country)) return false;
    }
    return true;
}

bool CAreaStep::ListParts() {
    TAdminData& input = m_input.area;
    TArea chosen;
    if (!Read(input.level == 0 ? 0 : static_cast<uint32_t>(input.offset), chosen)) return false;
    const uint8_t listing = input.level == 0 ? 0 : chosen.flags & TAdminData::kListingLevel;
    input.flags = static_cast<uint8_t>((input.flags & ~TAdminData::kListingLevel) | listing);
    input.parentOffset = chosen.parentOffset;

    if (m_input.WantsAreaTree()) {
        input.name = chosen.name;
        bool hasMatch = false;
        return SearchAdminSubTree(chosen, 0, hasMatch);
    }
    if (!m_input.Has(TSearchInput::SubAreas) || m_input.Has(TSearchInput::AddressAreas)) return true;
    if (!m_input.Has(TSearchInput::AddressMode)) return ListForGuidance(chosen);
    return listing != 0 || ListForAddress(chosen);
}

// The first areas on each way down that are named in addresses.
bool CAreaStep::ListForAddress(const TArea& chosen) {
    TLevelNames names;
    TArea area;
    for (uint32_t offset = chosen.firstPart; offset < chosen.GetEnd();) {
        if (!ReadPart(chosen, offset, area)) return false;
        if (!(area.flags & TAdminData::kListingLevel)) {
            for (size_t level = area.level; level < names.size(); ++level) {
                names[level] = level == area.level ? area.name.c_str() : u"";
            }
            offset = area.firstPart;
            continue;
        }
        offset = area.GetEnd();
        if (m_hasText && !MatchAdminName(area)) continue;
        TellAreasAbove(names, area);
        if (!Add(area)) return false;
    }
    return true;
}

// A text that is meant for areas alone keeps those that match, or hold one that does. Otherwise all are listed, and the
// step for places marks those in which it finds something.
bool CAreaStep::ListForGuidance(const TArea& chosen) {
    TArea area;
    for (uint32_t offset = chosen.firstPart; offset < chosen.GetEnd(); offset = area.GetEnd()) {
        if (!ReadPart(chosen, offset, area)) return false;
        bool isMatch = !m_hasText;
        if (m_hasText && m_input.Has(TSearchInput::TextForAreas)) {
            isMatch = MatchAdminName(area);
            if (!isMatch && !m_input.Has(TSearchInput::TextForPlaces)) {
                if (!SearchAdminSubTree(area, 0, isMatch)) return false;
                if (!isMatch) continue;
            }
        }
        area.mark = isMatch ? TAdminData::kMatch : 0;
        if (!Add(area)) return false;
    }
    return true;
}

// For the tree it adds each match, and after the matches below an area that area as their parent.
bool CAreaStep::SearchAdminSubTree(const TArea& parent, uint32_t shownParent, bool& hasMatch) {
    const bool addsTree = m_input.WantsAreaTree();
    TArea area;
    for (uint32_t offset = parent.firstPart; offset < parent.GetEnd(); offset = area.GetEnd()) {
        if (!ReadPart(parent, offset, area)) return false;
        const bool isMatch = MatchAdminName(area);
        bool hasMatchBelow = false;
        if ((addsTree || !isMatch) && !SearchAdminSubTree(area, offset, hasMatchBelow)) return false;
        if (!isMatch && !hasMatchBelow) continue;
        hasMatch = true;
        if (!addsTree) return true;
        area.parentOffset = shownParent;
        if (!AddToTree(area, hasMatchBelow)) return false;
        if (m_matches >= m_input.maxResults) break;
    }
    return true;
}

bool CAreaStep::AddToTree(TArea& area, bool hasMatchBelow) {
    if (!Add(area)) return false;
    if (area.mark == 0) return true;
    ++m_matches;
    area.mark = 0;
    return !hasMatchBelow || Add(area);
}

// The tree shows an area by the name that the text fits, in whatever language.
bool CAreaStep::Read(uint32_t offset, TArea& area) {
    const bool choosesName = m_input.WantsAreaTree() && m_hasText;
    uint32_t length = 0;
    if (!m_context.GoesOn() || !m_context.reader.ReadAdminRecord(m_input.area.GetCountryRow(), offset, area, length,
                                                                 true, choosesName ? &m_allNames : nullptr)) {
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    area.firstPart = offset + length;
    if (choosesName && !Matches(area.name)) {
        const auto name = FindWording(m_allNames, [this](std::u16string_view wording) { return Matches(wording); });
        if (name) area.name = *name;
    }
    return true;
}

bool CAreaStep::ReadPart(const TArea& parent, uint32_t offset, TArea& part) {
    if (!Read(offset, part)) return false;
    part.depth = parent.depth + 1;
    if (part.depth >= kAdminLevels || part.GetEnd() > parent.GetEnd()) return m_context.Fail(TAlgErrors::SearchFailed);
    return true;
}

bool CAreaStep::Matches(std::u16string_view name) const {
    return C3DFile::CheckNameTokens(NameParts::Normalize(name), m_tokens.GetList(), m_tokens.HasIdeographs());
}

bool CAreaStep::MatchAdminName(TAdminData& area) const {
    const std::u16string_view name = area.name;
    if (!Matches(name.substr(name.find(u']') + 1))) return false;
    area.mark = TAdminData::kMatch;
    return true;
}

bool CAreaStep::Add(TAdminData& area) {
    area.distance = GetUnitsBetween(m_input.absolutePlace, area.position);
    return m_context.results.AddAdmin(area) || m_context.Fail(TAlgErrors::NoMemoryForSearch);
}
