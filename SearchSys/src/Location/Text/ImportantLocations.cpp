/*
 * Scores results by how well their names fit the typed tokens and watches for the few that deserve
 * a fixed place. AddLocation scores the last item of the shared list and keeps a copy of it, with
 * its index, in a slot. TakeSlotItems erases the items of the top slots by these indices, so it
 * has to run before the list is reordered; PlaceImportantLocations later puts the copies in front.
 * The best point of interest and the best street that are held apart from the top slots stay in
 * the list meanwhile, and are inserted again if they have dropped out of sight.
 */
#include "SearchSys/src/Location/Text/ImportantLocations.h"

#include <algorithm>

#include "SearchSys/src/Location/Words/NameParts.h"

CImportantLocations::CImportantLocations(CSearchResults& results, std::span<const TLocationSearchToken> tokens,
                                         bool hasOneOfEach)
    : m_items(results.GetItems()), m_tokens(tokens), m_hasOneOfEach(hasOneOfEach) {
    for (const TLocationSearchToken& token : tokens) m_forms.push_back(NameParts::Normalize(token.text));
}

// The points fill the bits from 16 upwards and the place those below, so nearness to the beginning
// decides between equal points. An important point of interest with 2 hits gets 2 + 1 points, as
// no word is counted for it, and thus 3 << 16 | 32767 unless its whole name is typed.
int32_t CImportantLocations::ComputeBaseNameScore(const TLocationData& item, int32_t hits) const {
    constexpr int32_t kAtBeginning = 32767, kMostPoints = 16;
    const bool isNumbered = item.kind == LocationKind::kNumberedStreet;
    if (hits == 0 && !isNumbered) return -1;
    const z48PWString name = NameParts::Normalize(NameParts::GetBaseName(item.name));
    // Of its areas only the quarter and the town count.
    const std::u16string_view allAreas = NameParts::GetAreas(item.name);
    // Cuts at the second semicolon: "A;B;C" becomes "A;B". Without any, npos + 1 wraps to 0, the
    // second search fails as well and the whole text stays.
    const z48PWString areas = NameParts::Normalize(allAreas.substr(0, allAreas.find(u';', allAreas.find(u';') + 1)));

    const bool isImportant = item.kind == LocationKind::kImportantPoi;
    int32_t points = hits, words = 0, areaWords = 0, place = isImportant ? kAtBeginning : -1;
    for (size_t i = 0; i < m_tokens.size() && !isImportant; ++i) {
        const size_t at = name.View().find(m_forms[i]);
        if (!NameParts::BeginsWord(name, at, m_tokens[i])) {
            areaWords += NameParts::BeginsWord(areas, areas.View().find(m_forms[i]), m_tokens[i]);
            continue;
        }
        // An article of one letter may stand in front.
        const auto begin = static_cast<int32_t>(at), end = begin + m_forms[i].GetLength();
        place = std::max(place, begin == 2 ? kAtBeginning : kAtBeginning - begin);
        ++words;
        // The first token earns a point more, and so does one that reaches the end of its word. A
        // numbered street may come without hits, so its words earn a point here instead.
        points += isNumbered + (i == 0) + (end == name.GetLength() || NameParts::IsSeparator(name[end]));
    }
    points += words < hits;
    if (points >= 1) points = std::min(points + areaWords / 2, kMostPoints);
    // Who has typed all of a name means it, not a longer one.
    if (!name.IsEmpty() && NameParts::IsWholeNameTyped(name, m_forms, true)) points += kMostPoints;
    return place < 0 ? -1 : points << 16 | place;
}

// The lower kind wins, then the higher score, then the shorter distance. The scores stand on
// opposite sides because more is better there. On a full tie the earlier entry keeps its slot.
bool CImportantLocations::Beats(const TImportantSlot& entry, const TSlot& slot) {
    return !slot || std::tie(entry.item.kind, slot->score, entry.item.distance) <
                        std::tie(slot->item.kind, entry.score, slot->item.distance);
}

// Compares place and name, since an index means nothing once the list has been reordered.
bool CImportantLocations::Holds(const TSlot& slot, const TLocationData& item) {
    return slot && slot->item.position == item.position && slot->item.name.View() == item.name.View();
}

bool CImportantLocations::AddLocation(int32_t hits) {
    const TLocationData& item = m_items.back();
    const int32_t score = ComputeBaseNameScore(item, hits);
    if (score < 0) return false;
    const TImportantSlot entry{item, score, m_items.size() - 1};
    if (m_hasOneOfEach) return AddOneOfEach(entry);
    if (item.kind <= LocationKind::kPostcode) return AddTown(entry);
    if (item.kind < LocationKind::kImportantPoi) return false;

    TSlot& slot = LocationKind::IsPoi(item.kind) ? m_poi : m_street;
    // Here the score decides and the distance breaks a tie, whatever the kind.
    if (slot && std::tie(slot->score, item.distance) >= std::tie(score, slot->item.distance)) return false;
    slot = entry;
    return true;
}

bool CImportantLocations::AddOneOfEach(TImportantSlot entry) {
    const bool isTown = entry.item.kind <= LocationKind::kPostcode;
    TSlot& slot = m_top[isTown ? 0 : entry.item.kind <= LocationKind::kSimplePoi ? 1 : 2];
    if (!Beats(entry, slot)) return false;
    entry.item.mark = isTown ? TLocationData::Best : TLocationData::Important;
    slot = entry;
    return true;
}

// The last slot is for the nearest of the smaller towns that fit as well as the second.
bool CImportantLocations::AddTown(TImportantSlot entry) {
    auto& [first, second, last] = m_top;
    // A town of a later kind that scores no worse than the second competes by distance for the
    // last slot alone, so it cannot push out the first two.
    if (second && entry.item.kind > second->item.kind && entry.score >= second->score) {
        if (last && entry.item.distance >= last->item.distance) return false;
        entry.item.mark = TLocationData::Important;
        last = entry;
        return true;
    }
    const auto slot = std::ranges::find_if(m_top, [&](const TSlot& other) { return Beats(entry, other); });
    if (slot == m_top.end()) return false;
    // Shifts from the end so that no slot is overwritten before it has been copied. What drops out
    // of the last slot simply stays in the list.
    for (auto moved = m_top.end() - 1; moved != slot; --moved) {
        *moved = moved[-1];
        if (*moved) (*moved)->item.mark = TLocationData::Important;
    }
    entry.item.mark = TLocationData::Best;
    *slot = entry;
    return true;
}

void CImportantLocations::TakeSlotItems() {
    z48std::vector<size_t> taken;
    for (const TSlot& slot : m_top) {
        if (slot) taken.push_back(slot->index);
    }
    // Erasing from the highest index down keeps the lower ones valid: of 2 and 7, item 7 goes
    // first.
    std::ranges::sort(taken, std::greater());
    for (const size_t index : taken) m_items.erase(m_items.begin() + static_cast<std::ptrdiff_t>(index));
}

bool CImportantLocations::PlaceImportantLocations(int32_t wanted) {
    // Goes backwards because insertion is at the front, so the first slot ends up on top. An item
    // held by two slots keeps the higher place.
    for (auto slot = m_top.rbegin(); slot != m_top.rend(); ++slot) {
        if (!*slot) continue;
        // Passes of a search may have found it twice.
        std::erase_if(m_items, [&](const TLocationData& item) { return Holds(*slot, item); });
        m_items.insert(m_items.begin(), (*slot)->item);
    }
    if (m_hasOneOfEach) return false;
    if (std::ssize(m_items) > wanted) MakeRoomForTowns(wanted);
    return KeepInSight(wanted);
}

// Up to four tenths of the list are for towns and important points of interest.
void CImportantLocations::MakeRoomForTowns(int32_t wanted) {
    const auto isMinor = [](const TLocationData& item) { return item.kind >= LocationKind::kSimplePoi; };
    // With 20 wanted the share is 6 + 2 = 8. Twelve major items then leave room for 12 minor ones,
    // but all the major ones are kept, so the list can end up with 24.
    const int32_t share = std::max((wanted * 3 + 5) / 10, 2) + std::max((wanted + 5) / 10, 1);
    const auto major = static_cast<int32_t>(std::ssize(m_items) - std::ranges::count_if(m_items, isMinor));
    int32_t room = wanted - std::min(major, share);
    size_t kept = 0;
    for (const TLocationData& item : m_items) {
        if (!isMinor(item) || room-- > 0 || Holds(m_street, item) || Holds(m_poi, item)) m_items[kept++] = item;
    }
    m_items.resize(kept);
}

bool CImportantLocations::KeepInSight(int32_t wanted) {
    const std::span<TLocationData> visible = std::span(m_items).first(std::min<size_t>(m_items.size(), wanted));
    const TLocationData* firstPoi = nullptr;
    bool hasStreet = !m_street, hasPoi = !m_poi, isMoved = false;
    for (TLocationData& item : visible) {
        if (!firstPoi && LocationKind::IsPoi(item.kind)) firstPoi = &item;
        hasPoi = hasPoi || Holds(m_poi, item);
        if (hasStreet || !Holds(m_street, item)) continue;
        hasStreet = true;
        isMoved = MoveStreetToPoi(&item, firstPoi);
    }
    // They become the last ones in sight, the nearer one first.
    z48std::vector<TLocationData> missing;
    // Has to be settled before the street is moved, because the move overwrites its distance.
    const bool isStreetNearer = !hasStreet && !hasPoi && m_street->item.distance < m_poi->item.distance;
    if (!hasPoi) missing.push_back(m_poi->item);
    if (!hasStreet) {
        isMoved = MoveStreetToPoi(nullptr, firstPoi);
        missing.insert(isStreetNearer ? missing.begin() : missing.end(), m_street->item);
    }
    // With 10 in sight and 2 missing they go in at index 8, and the former last two slip out of
    // sight. The insertion may relocate the items, so firstPoi must not be used after it.
    const std::ptrdiff_t at = std::max<std::ptrdiff_t>(std::ssize(visible) - std::ssize(missing), 0);
    m_items.insert(m_items.begin() + at, missing.begin(), missing.end());
    return isMoved;
}

// A point of interest whose address names the street shows a part of it that is near.
bool CImportantLocations::MoveStreetToPoi(TLocationData* listed, const TLocationData* poi) {
    constexpr int32_t kFarthest = 5000;
    TLocationData& street = m_street->item;
    if (!poi || street.distance - poi->distance > kFarthest) return false;
    const z48PWString name = NameParts::Normalize(NameParts::GetBaseName(street.name));
    if (NameParts::Normalize(NameParts::Behind(poi->name, u']')).View().find(name) == std::u16string_view::npos) {
        return false;
    }
    street.distance = poi->distance;
    street.position = poi->position;
    street.mark = TLocationData::StreetAtPoi;
    if (listed) *listed = street;
    return true;
}
