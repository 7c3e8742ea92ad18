/*
 * Merges the result lists of several searchables into one list of source and index pairs, without
 * filling the landmarks for good. MergeResults sets up a cursor for each source that has results,
 * lets PutWorldCitiesFirst settle the first two places, and then MergeInOrder takes the best next
 * result until no cursor is left. Whatever is taken goes through Advance, which drops what lies
 * outside the owner's area. Read fills one shared landmark, so what it returns holds only until
 * the next call.
 */
#include "Engine/ApiImpl/Search/ResultMerger.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Text/Folding.h"
#include "SearchSys/inc/Location/LocationData.h"

bool CResultMerger::MergeResults(std::span<ISearchable* const> searchables) {
    m_merged.clear();
    size_t total = 0;
    for (ISearchable* searchable : searchables) {
        ISearchResultSource& source = searchable->GetResultSource();
        if (source.GetCount() <= 0) continue;
        total += static_cast<size_t>(source.GetCount());
        m_cursors.push_back({searchable->GetSearchableType(), {&source, 0}});
    }
    if (total == 0) return false;

    m_merged.reserve(total);
    PutWorldCitiesFirst();
    MergeInOrder();
    if (m_outside > 0) {
        Z48_LOG(Warning, "Found %i locations which are not included in provided geographical area !", m_outside);
    }
    return true;
}

void CResultMerger::PutWorldCitiesFirst() {
    const auto map = std::ranges::find(m_cursors, ISearchable::kMapLocations, &TCursor::type);
    const auto world = std::ranges::find(m_cursors, ISearchable::kWorldCities, &TCursor::type);
    if (map == m_cursors.end() || world == m_cursors.end()) return;

    // A copy of the map's cursor walks ahead, so nothing of the map is used up. Each leading
    // result marked Best takes one place: if only the first is Best, one city goes in, and if the
    // first two are, none does.
    size_t places = 2;
    for (TCursor best = *map; places > 0 && !best.IsAtEnd(); ++best.next.index, --places) {
        if (Read(best.next, ISearchResultSource::SearchData).userMark != TLocationData::Best) break;
    }
    while (m_merged.size() < places && !world->IsAtEnd()) Advance(*world);
    // The cities left over go with their cursor, or MergeInOrder would mix them in among the map's
    // results.
    m_cursors.erase(world);
}

void CResultMerger::MergeInOrder() {
    for (TCursor& cursor : m_cursors) ReadKey(cursor);
    while (!m_cursors.empty()) {
        // Of equal keys min_element gives the first, and the cursors still stand in the order in
        // which they were set up.
        const auto first = std::ranges::min_element(m_cursors, CompareResultKeys);
        Advance(*first);
        if (first->IsAtEnd()) {
            m_cursors.erase(first);
        } else {
            ReadKey(*first);
        }
    }
}

bool CResultMerger::CompareResultKeys(const TCursor& a, const TCursor& b) {
    if (a.mark != b.mark) return a.mark < b.mark;
    // "Bern" and "Bernau" are compared over four characters, come out equal, and the shorter goes
    // first.
    const auto common = static_cast<uint32_t>(std::min(a.name.GetLength(), b.name.GetLength()));
    const int32_t order = StrOps::CompareMappedN(a.name, b.name, common);
    return order != 0 ? order < 0 : a.name.GetLength() < b.name.GetLength();
}

void CResultMerger::ReadKey(TCursor& cursor) {
    if (m_cursors.size() == 1) return;  // nothing to compare it with
    const auto& landmark = Read(cursor.next, ISearchResultSource::Name | ISearchResultSource::SearchData);
    cursor.mark = static_cast<uint8_t>(landmark.userMark);
    cursor.name = landmark.GetName().Text();
}

void CResultMerger::Advance(TCursor& cursor) {
    if (m_owner.IsInSearchArea(Read(cursor.next, ISearchResultSource::Position).GetMapPosition())) {
        m_merged.push_back(cursor.next);
    } else {
        ++m_outside;
    }
    ++cursor.next.index;
}

// A result that can't be read is empty, and without a position it reaches no list.
const z48ApiImpl::CLandmarkImpl& CResultMerger::Read(const CSearch::TResult& result, uint32_t fields) {
    m_landmark.Clear();
    result.source->FillResult(result.index, m_landmark, fields);
    return m_landmark;
}
