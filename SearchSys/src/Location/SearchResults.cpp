/*
 * Holds the lists of found locations and areas, and orders, thins and cuts them. Adding turns a
 * lack of memory into false, while sorting lets std::bad_alloc pass to the caller.
 * RemoveDuplicates looks at neighbours only and CutItems drops the tail, so both depend on the
 * order that a sort has left. A location on a link gets its position from the engine when it is
 * asked for.
 */
#include "SearchSys/src/Location/SearchResults.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "Platform/Core/Log.h"
#include "Platform/Text/Folding.h"
#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Location/PRLocation.h"

namespace {

template <class Record>
bool StoreResult(z48std::vector<Record>& list, size_t index, const Record& record) {
    try {
        list.insert(list.begin() + static_cast<std::ptrdiff_t>(index), record);
        return true;
    } catch (const std::bad_alloc&) {
        Z48_LOG(Error, "Stl library push_back() failed! Memory allocation error!");
        return false;
    }
}

// Records are large: each is moved once. Equal ones keep their order.
template <class Record, class Compare>
void SortResults(z48std::vector<Record>& list, Compare compare) {
    z48std::vector<uint32_t> order(list.size());
    std::iota(order.begin(), order.end(), 0);
    // The sort itself is not stable; comparing the indices of equal records makes it so. Distances
    // 30, 10, 30 give the order 1, 0, 2.
    std::ranges::sort(order, [&](uint32_t a, uint32_t b) {
        const std::strong_ordering way = compare(list[a], list[b]);
        return way != 0 ? way < 0 : a < b;
    });
    // The list is untouched until the swap, so running out of memory here loses nothing.
    z48std::vector<Record> sorted;
    sorted.reserve(list.size());
    for (const uint32_t index : order) sorted.push_back(list[index]);
    list.swap(sorted);
}

// Names are compared only on a tie, which spares the costlier comparison for most pairs with
// different keys.
template <class Record>
std::strong_ordering ThenByName(std::strong_ordering first, const Record& a, const Record& b) {
    return first != 0 ? first : StrOps::CompareMapped(a.name, b.name) <=> 0;
}

std::strong_ordering CompareItems(CSearchResults::EOrder order, const TLocationData& a, const TLocationData& b) {
    using enum CSearchResults::EOrder;
    const std::strong_ordering distance = a.distance <=> b.distance;
    switch (order) {
        case Nearest:
            break;
        case Distance:
            return ThenByName(distance, a, b);
        case Rank:
            return ThenByName(b.rank <=> a.rank, a, b);
        case Name:
            if (const int32_t name = StrOps::CompareMapped(a.name, b.name)) return name <=> 0;
            break;
        case Mark:
            return std::tie(a.mark, a.distance) <=> std::tie(b.mark, b.distance);
        case RankAndDistance:
            // Only the ranks are swapped, so the higher rank leads: rank 5 at distance 90 comes
            // before rank 3 at distance 10. Distance and record ascend.
            return std::tie(b.rank, a.distance, a.locationRecord) <=> std::tie(a.rank, b.distance, b.locationRecord);
    }
    return distance;
}

}  // namespace

bool CLocationItemView::GetPosition(vec2i& position) const {
    const bool isOnLink = m_item.kind == LocationKind::kLink && m_item.linkOrArea != -1;
    if (isOnLink && m_engine && m_engine->ComputeLocationInfo(position, m_item, m_storedPositions)) return true;
    // The engine may have failed before writing a position, so the stored one is set here. Without
    // an engine, a result on a link also ends here and answers false.
    position = m_item.position;
    return !isOnLink;
}

int32_t CLocationItemView::GetCategoryCode() const {
    return CHelperFunctions::MapCategoryCode(m_item.kind, m_item.category);
}

// Whether positions are final is not reset; only SetStoredPositions changes that.
void CSearchResults::Clear() {
    m_items.clear();
    m_admins.clear();
    nPlainAdminCount = nResultFlags = 0;
}

bool CSearchResults::AddItem(const TLocationData& item, bool inFront) {
    return Insert(inFront ? 0 : GetItemCount(), item);
}

// An index out of range is moved to the nearest end: in a list of 10, -5 inserts in front and 99
// appends.
bool CSearchResults::Insert(int32_t index, const TLocationData& item) {
    return StoreResult(m_items, static_cast<size_t>(std::clamp(index, 0, GetItemCount())), item);
}

bool CSearchResults::AddAdmin(const TAdminData& area) {
    if (!StoreResult(m_admins, m_admins.size(), area)) return false;
    if (area.mark == 0) ++nPlainAdminCount;
    return true;
}

bool CSearchResults::InsertAdmin(const TAdminData& area) {
    return StoreResult(m_admins, 0, area);
}

void CSearchResults::MarkAdmin(int32_t index) {
    // Marking twice must not count twice, and the unsigned count must not drop below 0. At a count
    // of 0 the area is left unmarked.
    if (nPlainAdminCount == 0 || m_admins[index].mark == TAdminData::kMatch) return;
    m_admins[index].mark = TAdminData::kMatch;
    --nPlainAdminCount;
}

void CSearchResults::Sort(EOrder order) {
    SortResults(m_items, [order](const TLocationData& a, const TLocationData& b) { return CompareItems(order, a, b); });
}

void CSearchResults::SortAdmins(EAdminOrder order) {
    const auto getKey = [order](const TAdminData& area) -> uint32_t {
        // The mark outweighs the level: mark 0 with level 8 gives 8, mark 1 with level 2 gives
        // 258. The mask keeps a level out of the bits of the mark.
        return order == EAdminOrder::Parent ? area.parentOffset : area.mark << 8 | (area.level & 0xFF);
    };
    SortResults(m_admins,
                [&](const TAdminData& a, const TAdminData& b) { return ThenByName(getKey(a) <=> getKey(b), a, b); });
}

// The survivors are packed to the front, with kept at the last of them. Without ranks, A at 50, A
// at 20, B at 10 becomes A at 20, B at 10: the second A overwrites the first, B moves up one
// place, and the rest is erased. Names must match exactly, not just as Sort compares them.
void CSearchResults::RemoveDuplicates(bool nameOnly) {
    if (m_items.empty()) return;
    auto kept = m_items.begin();
    for (auto item = kept + 1; item != m_items.end(); ++item) {
        if (item->name.View() != kept->name.View() || (!nameOnly && item->position != kept->position)) {
            if (++kept != item) *kept = *item;
        } else if (item->distance < kept->distance && kept->rank == 0) {
            *kept = *item;
        }
    }
    m_items.erase(kept + 1, m_items.end());
}

// Never lengthens the list; a count above its size changes nothing.
void CSearchResults::CutItems(size_t count) {
    if (m_items.size() > count) m_items.resize(count);
}
