/*
 * Turns hits of the word index into results, either locations or areas. Once the area is settled
 * and its files are loaded, candidates are gathered file by file in m_found, each with the index
 * word that led to it. Towns with too few of the words in their own names are then dropped, and
 * only after that are the records read. The sifting also sets m_isPartial, which decides how
 * records are read, so these stages can't change places. A stage that leaves something out for
 * want of room sets m_areTooMany, which ends as a hint in the status and not as a failure.
 */
#include "SearchSys/src/Location/Steps/Streets/AddressStep.h"

#include <algorithm>
#include <bit>

#include "SearchSys/src/Location/Steps/AreaStep.h"
#include "SearchSys/src/Location/Steps/Streets/AddressResults.h"
#include "SearchSys/src/Location/Steps/Streets/InputStreet.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

int32_t CountOwnWords(const TAddressCandidate& candidate) {
    return std::popcount(candidate.ownWords);
}

// Behind its name, each after a bell and the last before one, as far as there is room.
void AppendAreaPath(std::u16string_view areas, z48PWStringBase& name) {
    constexpr char16_t kBetween[] = u" [];,";
    const auto fits = [&](int32_t more) {
        return static_cast<uint32_t>(name.GetLength() + more + 1) < name.GetCapacity() - 1;
    };
    // For " [B; C]" the passes append a bell and "B", then a bell and "C".
    while (!areas.empty()) {
        z48PWString area{z48PWTextRef(NameParts::Before(areas, u';'))};
        // The part is removed by its untrimmed length and its semicolon, so this has to come
        // before the trimming. The last part has no semicolon, hence the min.
        areas.remove_prefix(std::min(area.View().size() + 1, areas.size()));
        area.TrimLeftCharSet(kBetween);
        area.TrimRightCharSet(kBetween);
        // Stops at the first area that doesn't fit, even if a later one is shorter, so that the
        // path has no gap.
        if (!fits(area.GetLength())) break;
        name.AppendChar(u'\a').Append(area);
    }
    if (fits(0)) name.AppendChar(u'\a');
}

}  // namespace

bool CAddressStep::AddressStep() {
    if (!PrepareAddressStep() || !CollectFiles()) return false;
    KeepBestTowns();
    if (!ReadResults()) return false;
    if (m_areTooMany || m_candidates.AreTooMany()) m_context.status.nHint = TAlgErrors::TooManyFound;
    if (m_input.Has(TSearchInput::AddressAreas)) {
        OrderAddressAreas(m_context.results);
    } else {
        OrderAddressResults(m_context.results);
    }
    FinishAddressResults(m_context.results);
    return true;
}

bool CAddressStep::PrepareAddressStep() {
    if (!CAreaStep(m_context, m_tokens).StepSearchByAdmin()) return false;
    if (!m_context.LoadFiles(m_context.reader.GetRegionOfAdmin(m_input.area))) {
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    // A single file leaves nothing to merge. Its towns are then treated as streets are: no cut in
    // TakeCandidates, and whole words first in ReadResults.
    m_searchesAllFiles = m_context.files.GetCount() > 1 && m_input.Has(TSearchInput::AddressPlaces);
    return true;
}

// Of a town's streets the nearest file is taken that has any.
bool CAddressStep::CollectFiles() {
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        bool hasAny = false;
        if (!m_context.GoesOn() || !m_context.SelectFile(file) || !m_candidates.LoadAddressRanges(hasAny)) return false;
        if (!hasAny) continue;
        if (!m_candidates.Collect(static_cast<uint32_t>(file)) || !TakeCandidates()) return false;
        // A file with any records of the area ends the loop, even when none of them matches the
        // text.
        if (!m_searchesAllFiles) break;
    }
    return true;
}

bool CAddressStep::TakeCandidates() {
    z48std::vector<TAddressCandidate>& list = m_candidates.GetList();
    // No file may add more than maxResults. The cut needs an order of its own: most own words
    // first, so that it falls on the records that have the words only in their areas.
    if (m_searchesAllFiles && list.size() > m_input.maxResults) {
        std::ranges::sort(
            list, {}, [](const TAddressCandidate& of) { return std::tuple(-CountOwnWords(of), of.entry, of.offset); });
        list.resize(m_input.maxResults);
        m_areTooMany = true;
    }
    // Back to the order of the index, which brings candidates of the same entry together. The loop
    // below relies on it to read each entry once.
    std::ranges::sort(list, {}, [](const TAddressCandidate& of) { return std::pair(of.entry, of.offset); });
    int32_t last = -1;
    for (const TAddressCandidate& candidate : list) {
        TLocIndexEntry entry;
        // std::exchange hands back the previous entry while last already holds the new one.
        // Entries 4, 4, 7 are read twice in all: 4 and 7. The -1 makes the first candidate read
        // its entry.
        if (std::exchange(last, candidate.entry) != candidate.entry && !m_index.ReadWholeEntry(last, entry))
            return false;
        // The word is copied, because the next entry replaces it in m_index and ReadRecord needs
        // it once all files are through.
        m_found.push_back({candidate, z48PWString(z48PATextRef(m_index.GetWord()))});
    }
    return true;
}

// "Bad Berneck" is that town, if there is one; otherwise it is a Bad near Berneck.
void CAddressStep::KeepBestTowns() {
    const auto words = static_cast<int32_t>(m_candidates.GetWords().size());
    if (!m_input.Has(TSearchInput::AddressPlaces) || words < 2 || m_found.empty()) return;
    // The best town decides for all. With two words, a town that has both in its name drops those
    // with one; if the best has one, only those with none are dropped. An empty list has returned
    // above, as max_element would have nothing to point to.
    m_isPartial = CountOwnWords(*std::ranges::max_element(m_found, {}, CountOwnWords)) < words;
    std::erase_if(m_found, [&](const TFound& found) { return CountOwnWords(found) < (m_isPartial ? 1 : words); });
}

bool CAddressStep::ReadResults() {
    if (m_searchesAllFiles) {
        // Merges the files by word; file and offset only settle ties.
        std::ranges::sort(m_found, {}, [](const TFound& of) { return std::tuple(of.word.View(), of.file, of.offset); });
    } else {
        // Or "N Street" would be left out where many have a word that begins so.
        std::ranges::stable_sort(m_found, std::greater(),
                                 [](const TFound& of) { return std::popcount(of.wholeWords); });
    }
    const bool addsAreas = m_input.Has(TSearchInput::AddressAreas);
    const CSearchResults& results = m_context.results;
    for (const TFound& found : m_found) {
        // Asked ahead of each record, so the hint appears only if a candidate is left over,
        // whether or not its record would have fitted.
        if ((addsAreas ? results.GetAdminCount() : results.GetItemCount()) >= m_input.maxResults) {
            m_areTooMany = true;
            break;
        }
        bool isThere = false;
        if (!m_context.GoesOn() || !m_context.SelectFile(static_cast<int32_t>(found.file)) ||
            !ReadRecord(found, isThere)) {
            return false;
        }
        if (isThere && !(addsAreas ? AddAreaResult() : AddLocationResult(found))) return false;
    }
    return true;
}

// In the language that has the word.
bool CAddressStep::ReadRecord(const TFound& found, bool& isThere) {
    TLocationQuery query{.searchText = found.word,
                         .anywhere = m_input.Has(TSearchInput::AddressMode),
                         .isStep = true,
                         .wantsTree = true,
                         .onlyFitting = true,
                         .details = true,
                         .country = static_cast<int32_t>(m_input.area.country),
                         .level = static_cast<int32_t>(m_input.area.level)};
    bool matches = false;
    IReader::TReadMapError error = m_context.map.ReadLocationData(found.offset, query, m_record, matches);
    for (const TLocationSearchToken& word : m_candidates.GetWords()) {
        // A second try is made only for partial matches: the typed words are taken in turn until
        // one brings a result. For a full match, or after a success or a failure, the loop ends at
        // once.
        if (error != IReader::NoResult || !m_isPartial) break;
        query.searchText = word.text;
        error = m_context.map.ReadLocationData(found.offset, query, m_record, matches);
    }
    // Only Failure ends the step. A record that doesn't fit leaves isThere false and is passed
    // over.
    isThere = error == IReader::Success;
    return error != IReader::Failure || m_context.Fail(TAlgErrors::SearchFailed);
}

bool CAddressStep::AddLocationResult(const TFound& found) {
    TLocationData item{.position = m_record.position, .kind = m_record.type, .category = 0};
    item.SetName(m_record.text);
    // The same two fields carry different things: a town's area and country, a numbered street's
    // record offset and country, or a link's record and packed place. A street with neither a
    // number kind nor a valid link leaves them as they are.
    if (m_input.Has(TSearchInput::AddressPlaces)) {
        item.linkOrArea = static_cast<int32_t>(m_record.adminOffset);
        item.tileOrCountry = m_record.country;
        item.subCategory = m_record.subCategory;
    } else if (item.kind == LocationKind::kNumberedStreet) {
        item.linkOrArea = static_cast<int32_t>(found.offset);
        item.tileOrCountry = static_cast<int32_t>(m_input.area.country);
    } else if (m_record.link.IsValid()) {
        IReader& reader = m_context.reader;
        const vec2i middle = reader.GetSearchSysTileData(m_record.link.tile).rect.GetCenter();
        item.linkOrArea = static_cast<int32_t>(m_record.link.record);
        // The tile itself isn't stored, only how far the position lies from its middle.
        item.tileOrCountry = static_cast<int32_t>(PackTileOffset(reader.GetMapBaseValues(), item.position - middle));
    }
    return m_context.AddItem(item);
}

bool CAddressStep::AddAreaResult() {
    TAdminData area;
    uint32_t length = 0;
    if (!m_context.reader.ReadAdminRecord(m_input.area.GetCountryRow(), m_record.adminOffset, area, length, false,
                                          nullptr)) {
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    const std::u16string_view name = NameParts::GetBaseName(m_record.text);
    // Replaces the name that has come with the area by the one that was matched, cut to the room
    // there is.
    area.name = name.substr(0, area.name.GetCapacity() - 1);
    area.name.Trim();
    // Counts from the uncut name, so the path starts behind it even if area.name has been
    // shortened.
    if (m_input.Has(TSearchInput::AreaPaths)) AppendAreaPath(m_record.text.View().substr(name.size()), area.name);
    return m_context.results.AddAdmin(area) || m_context.Fail(TAlgErrors::NoMemoryForSearch);
}
