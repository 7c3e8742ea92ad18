/*
 * Chooses which candidates are worth reading, since reading them all would cost too much.
 * BuildSortIndex joins the candidates of the last pass with the saved ones and takes either the
 * nearest or a quota of each group of kinds. For the quotas, Select first counts how many of a
 * group to take and leaves its limits in the group; WriteGroup then goes through the same
 * candidates again and writes that many at most. The chosen ones are finally sorted by kind, on
 * which CImportantLocations relies.
 */
#include "SearchSys/src/Location/Text/SortIndex.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"

namespace {

// Rounds to the nearest whole number: three tenths of 25 are 80 / 10 = 8. For tiny lists the least
// value steps in, so 1 wanted still gives 2 towns.
int32_t GetQuota(int32_t wanted, int32_t tenths, int32_t least) {
    return std::max((wanted * tenths + 5) / 10, least);
}

// Half the diagonal of a square is 0.7071 times its side; the factor is slightly larger so that
// the corners are within the radius.
uint32_t GetCellRadius(const CMapBaseValues& map) {
    return z48Round<uint32_t>(0.7072 * map.GetTileSize(map.levelCount));
}

}  // namespace

CSortIndex::CSortIndex(CSearchContext& context, const TTextSearch& search)
    : m_context(context),
      m_search(search),
      m_wanted(std::max<int32_t>(context.input.maxResults, 1)),
      m_townQuota(GetQuota(m_wanted, 3, 2)),
      m_cellRadius(GetCellRadius(context.reader.GetMapBaseValues())) {}

// The groups follow the order of the kinds, which TakeByQuotas needs to split its sorted list.
// Kinds behind the linked streets belong to no group.
CSortIndex::EGroup CSortIndex::GetGroup(const TLocMainIndex& candidate) {
    if (candidate.kind <= LocationKind::kPostcode) return Towns;
    if (candidate.kind <= LocationKind::kImportantPoi) return ImportantPois;
    if (candidate.kind == LocationKind::kSimplePoi) return SimplePois;
    return candidate.kind <= LocationKind::kLinkedStreet ? Streets : kGroups;
}

bool CSortIndex::HasHits(const TLocMainIndex& candidate) {
    return candidate.baseNameHits > 0 || (LocationKind::IsPoi(candidate.kind) && candidate.categoryHits > 0);
}

bool CSortIndex::BuildSortIndex(TCandidates candidates) {
    candidates.insert(candidates.end(), m_search.saved.begin(), m_search.saved.end());
    const bool isNearestFirst = m_context.input.order == TSearchInput::kNearestFirst;
    if (!(isNearestFirst ? TakeNearest(candidates) : TakeByQuotas(candidates))) return false;
    m_context.progress.ReportProgress(45);
    std::ranges::sort(m_index, {}, [](const TLocSortIndex& entry) {
        return std::tuple(entry.candidate.kind, entry.candidate.key.offset, entry.candidate.key.file);
    });
    return true;
}

// Only the distances of cells are known, and in map units, which are shortest eastward. So far away may the centre of a
// cell be that has a place as near as one in a cell at that distance.
uint32_t CSortIndex::GetReachOf(uint32_t distance) const {
    constexpr int32_t kYardstick = 1000;
    const vec2i& here = m_context.input.absolutePlace;
    const auto measure = [&](int32_t east, int32_t north) {
        const vec2i there(z48Saturate<int32_t>(int64_t{here.x} + east), z48Saturate<int32_t>(int64_t{here.y} + north));
        return std::max(m_context.GetDistanceM(there), 1);
    };
    const double stretch = static_cast<double>(measure(0, kYardstick)) / measure(kYardstick, 0);
    // With a radius of 700 and a stretch of 1.5, a distance of 1000 gives (1000 + 700) * 1.5 + 700
    // = 3250.
    return z48Saturate<uint32_t>((static_cast<double>(distance) + m_cellRadius) * std::max(stretch, 1.0) +
                                 m_cellRadius);
}

bool CSortIndex::TakeNearest(TCandidates& candidates) {
    std::ranges::sort(candidates, {}, [](const TLocMainIndex& at) { return std::pair(at.distance, at.key); });
    uint32_t limit = UINT32_MAX;
    for (const TLocMainIndex& candidate : candidates) {
        if (candidate.distance > limit) break;
        if (!Write(candidate)) return false;
        // Equality is met just once, as Write adds one entry at a time. From then on the limit is
        // fixed, and the index may grow beyond the wanted number.
        if (std::ssize(m_index) == m_wanted) limit = GetReachOf(candidate.distance);
    }
    return true;
}

bool CSortIndex::TakeByQuotas(TCandidates& candidates) {
    std::ranges::sort(candidates, {}, [](const TLocMainIndex& at) {
        return std::tuple(at.kind, -(at.baseNameHits + at.categoryHits), at.distance, at.key);
    });
    auto rest = candidates.begin();
    for (uint8_t which = Towns; which < kGroups; ++which) {
        // Works because earlier groups are already behind rest, so the members of this one stand
        // in front. After the loop rest points to the kinds without a group, which merely fill up
        // a short index.
        const auto end =
            std::partition_point(rest, candidates.end(), [&](const auto& at) { return GetGroup(at) == which; });
        m_groups[which].candidates = {std::exchange(rest, end), end};
    }
    const auto getUnused = [&](EGroup which, int32_t quota) { return std::max(quota - m_groups[which].taken, 0); };
    const auto countTaken = [&] {
        return m_groups[Towns].taken + m_groups[ImportantPois].taken + m_groups[SimplePois].taken +
               m_groups[Streets].taken;
    };
    const int32_t importantQuota = GetQuota(m_wanted, 1, 1);
    // The order of the calls matters, as later quotas use what earlier groups have left. With 20
    // wanted, 4 of 6 towns and none of 2 important points of interest taken, the simple ones get
    // 12 + 2 + 2 = 16. The streets also need the bound of the simple ones.
    Select(Towns, m_townQuota);
    Select(ImportantPois, importantQuota);
    Select(SimplePois,
           GetQuota(m_wanted, 6, 1) + getUnused(Towns, m_townQuota) + getUnused(ImportantPois, importantQuota));
    Select(Streets, std::max(m_wanted - countTaken(), 1));

    for (const EGroup which : {Towns, ImportantPois, SimplePois, Streets}) {
        if (!WriteGroup(which)) return false;
    }
    for (; rest != candidates.end() && std::ssize(m_index) < std::max(countTaken(), m_wanted); ++rest) {
        if (!Write(*rest)) return false;
    }
    return true;
}

// Counts how many of a group are taken. Those that may be as near as the last one of its quota still are.
void CSortIndex::Select(EGroup which, int32_t quota) {
    TGroup& group = m_groups[which];
    const uint32_t otherBound = which == Streets ? m_groups[SimplePois].bound : 0;
    // Nothing else needs the room in a list of points of interest alone: its nearest ones are chosen when all are read.
    const bool takesAllWithinReach = !m_context.input.WantsAddresses();
    uint32_t reach = 0;
    uint8_t fewestHits = UINT8_MAX;
    for (const TLocMainIndex& candidate : group.candidates) {
        // Once a candidate with hits has turned up, those without are passed over.
        if (group.hasHits && !HasHits(candidate)) continue;
        group.hasHits = HasHits(candidate);
        if (candidate.distance > group.farthest) continue;
        if (group.taken >= quota && candidate.distance > std::max({group.bound, otherBound, reach})) return;
        if (++group.taken == quota && takesAllWithinReach) reach = GetReachOf(candidate.distance);
        // The bound covers just the candidates with the fewest hits so far. After one with 2 hits
        // at 9000, one with 1 hit at 300 brings it down to the cell radius if that is larger than
        // 300.
        if (candidate.baseNameHits < fewestHits) group.bound = 0;
        fewestHits = std::min(fewestHits, candidate.baseNameHits);
        group.bound = std::max({group.bound, candidate.distance, m_cellRadius});
        // The first half are the largest towns; a smaller one has to be nearer.
        if (which == Towns && group.taken == quota / 2) group.farthest = candidate.distance;
    }
}

bool CSortIndex::WriteGroup(EGroup which) {
    const TGroup& group = m_groups[which];
    const bool needsHits = group.hasHits || (which == ImportantPois && m_groups[SimplePois].hasHits);
    int32_t written = 0;
    for (const TLocMainIndex& candidate : group.candidates) {
        if (written == group.taken) break;
        if (needsHits && !HasHits(candidate)) continue;
        // Select sets this limit when half of the quota is taken, so the first half has to be
        // exempt. If the first three of 6 towns lie at 900, 500 and 300, the limit is 300 and
        // would otherwise remove two of them.
        if (written >= m_townQuota / 2 && candidate.distance > group.farthest) continue;
        if (!Write(candidate)) return false;
        ++written;
    }
    return true;
}

bool CSortIndex::Write(const TLocMainIndex& candidate) {
    if (!m_context.GoesOn()) return false;
    TLinkRef address;
    // A linked street stays in the index even if no address is found; Read then sees an invalid
    // link and shows the street itself.
    if (m_search.tokens.hasNumber && candidate.kind == LocationKind::kLinkedStreet) {
        if (!m_context.SelectFile(static_cast<int32_t>(candidate.key.file))) return false;
        if (!m_context.map.LinkAddressCheck(candidate.key.offset, m_search.tokens.list, address)) {
            return m_context.Fail(TAlgErrors::SearchFailed);
        }
    }
    m_index.push_back({candidate, address});
    return true;
}
