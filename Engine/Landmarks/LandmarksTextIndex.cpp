/*
 * Holds the texts of the landmarks twice, as they are for sorting and in lower case for searching,
 * and one list of start positions that serves both. That works because lower case is made unit by
 * unit, so each text has the same place in both strings. Removing only marks an entry, and the
 * strings are built anew once more than half of the entries are marked.
 */
#include "Engine/Landmarks/LandmarksTextIndex.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "Platform/Text/CharCase.h"
#include "Platform/Text/StringImpl.h"

using z48ApiImpl::TextOf;

z48PWString GetLandmarkSearchText(const z48Api::ILandmark& landmark) {
    z48PWString all;
    // As the parts are joined, a search can run across them: "Cafe" and "Rome" are found by "fe
    // ro".
    const auto add = [&all](const z48Api::IString& text) {
        if (text.GetLength() == 0) return;
        if (!all.IsEmpty()) all.AppendChar(u' ');
        all.Append(TextOf(text));
    };
    add(landmark.GetDescription());
    add(landmark.GetName());
    for (const int32_t field : kSearchedAddressFields) add(landmark.GetAddressInfo().GetField(field));
    return all;
}

void CLandmarksTextIndex::Add(const z48Api::ILandmark& landmark, int32_t id) {
    AddText(GetLandmarkSearchText(landmark).View(), id);
}

void CLandmarksTextIndex::AddText(std::u16string_view text, int32_t id) {
    // The start is taken before the text is appended. "Ab" and then "c" start at 0 and 3, the zero
    // behind "Ab" being at 2.
    m_entries.push_back({id, m_texts.size()});
    m_texts.append(text).push_back(0);
    std::transform(text.begin(), text.end(), std::back_inserter(m_lower), z48towlower);
    m_lower.push_back(0);
}

void CLandmarksTextIndex::Remove(int32_t id) {
    const auto entry =
        std::find_if(m_entries.begin(), m_entries.end(), [id](const TEntry& other) { return other.id == id; });
    if (entry == m_entries.end()) return;
    entry->id = kRemoved;
    // Of four entries the first two removals only mark; the third makes 3 > 2 and copies the one
    // that is left.
    if (++m_removed <= m_entries.size() / 2) return;
    const CLandmarksTextIndex old = std::exchange(*this, {});
    for (const TEntry& kept : old.m_entries) {
        if (kept.id != kRemoved) AddText(old.GetText(kept), kept.id);
    }
}

void CLandmarksTextIndex::Find(z48PWTextRef text, z48std::vector<int32_t>& ids) const {
    if (text.IsEmpty()) return;
    z48PWString wanted(text);
    wanted.MakeLower();
    z48std::vector<TEntry> found;
    auto next = m_entries.begin();  // the first text behind the last hit
    for (size_t at = 0; (at = m_lower.find(wanted.View(), at)) != m_lower.npos; at = next->start) {
        // Finds the text that the hit lies in: with starts 0 and 3, a hit at 1 gives 3 as the next
        // start, and the entry before it is the one. The search goes on at that next start, so a
        // text with several hits is listed once.
        next = std::upper_bound(next, m_entries.end(), at,
                                [](size_t place, const TEntry& entry) { return place < entry.start; });
        if (const TEntry& hit = next[-1]; hit.id != kRemoved) found.push_back(hit);
        if (next == m_entries.end()) break;
    }
    // Of equal texts the older landmark comes first.
    std::sort(found.begin(), found.end(), [this](const TEntry& a, const TEntry& b) {
        const int order = GetText(a).compare(GetText(b));
        return order != 0 ? order < 0 : a.id < b.id;
    });
    for (const TEntry& hit : found) ids.push_back(hit.id);
}
