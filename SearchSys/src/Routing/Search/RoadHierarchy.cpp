/*
 * Decides which links each side of a search may use, so that it moves from local roads to better
 * ones and does not flood the map. Admits filters connections by layer and corridor, Settle counts
 * what is settled and marks layers as ready to be left, and NoteEntered gives them up once the
 * side steps on to a better road. Whatever is dropped on the way is remembered in hasLeftOut. The
 * counts of both sides also decide when composed links are wanted and whether the search came out
 * unbalanced.
 */
#include "SearchSys/src/Routing/Search/RoadHierarchy.h"

#include "SearchSys/src/Common/3DFile.h"

namespace {

// Composed links count as the best roads.
uint8_t GetRank(uint8_t layer) {
    return layer == TRoadLink::kNoLayer ? 0 : std::min(layer, TRoadLink::kLocalLayer);
}

// Whether a distance is not much more than the least so far, which follows it down.
bool KeepsUp(int64_t& least, int64_t distance, int64_t tolerance) {
    // The least is lowered first, so a new minimum passes. After a least of 9 with a tolerance of
    // 3, 12 still passes and 13 does not.
    least = std::min(least, distance);
    return distance <= least + tolerance;
}

}  // namespace

CRoadHierarchy::TLimits CRoadHierarchy::GetLimits(EPass pass) {
    if (pass == EPass::Steep) return {{0, 1000, 3000, 500}, 7500, 400};
    if (pass == EPass::Flat) return {{0, 10000, 10500, 10000}, 7500, 800};
    return {{0, 20000, 22500, 10000}, 7500, 800};
}

// The sides share the memory, and so do the layers.
CRoadHierarchy::TLimits CRoadHierarchy::GetLimitsOfShortest(size_t memory) {
    constexpr size_t kBytesPerLink = 36, kLeast = 10000;
    // With four layers a link takes a share of 2 * 4 * 36 = 288 bytes, so 28800000 bytes allow
    // 100000 links. Small memory still gets the least limit.
    const auto limit = static_cast<uint32_t>(std::max(memory / (2 * kLayers * kBytesPerLink), kLeast));
    return {{0, limit, limit, limit}, limit, 800};
}

// The limits depend on m_isShortest, which therefore has to be declared before m_limits in the
// class. Each side's goal is the tile of the other side's waypoint.
CRoadHierarchy::CRoadHierarchy(const TSearchContext& context, const TLeg& leg, EPass pass)
    : m_map(context.map),
      m_pass(pass),
      m_isShortest(context.choices.routeType == TRouteChoices::Shortest),
      m_limits(m_isShortest ? GetLimitsOfShortest(context.memory.size()) : GetLimits(pass)),
      m_isWalking(context.choices.IsWalking()) {
    m_sides[FromStart].goal = leg.end.match.link.tile;
    m_sides[FromEnd].goal = leg.start.match.link.tile;
    // The way round a water can be long.
    if (pass != EPass::Flat || leg.isRelaxed || context.choices.avoidsFerries) return;
    // Half the distance, but at least 10: 50 km give 25, 12 km give 10. Admits takes a width of 0
    // as no corridor.
    m_corridorWidth = std::max(m_map.GetTileDistanceKm(m_sides[FromStart].goal, m_sides[FromEnd].goal) / 2, 10);
}

// Layers.

bool CRoadHierarchy::Settle(ESearchSide which, const TRoadLink& road) {
    TSide& side = m_sides[which];
    if (road.isComposed || road.attributes & TLinkAttributes::PartOfComposed) {
        ++side.networkCount;
        side.networkLength += road.length;
    }
    const uint8_t rank = GetRank(road.layer);
    // Catches links that were reached before their layer was given up. They have already counted
    // for the network above, but not as settled.
    if (rank > side.lowestLayer && !IsFreeOfRules(road)) {
        side.hasLeftOut = true;
        return false;
    }
    ++side.settled[rank];
    ++side.settledCount;
    if (m_pass != EPass::Exhaustive) UpdateReadiness(side, m_sides[GetOtherSide(which)]);
    return true;
}

// Marks layers of one side as ready; NoteEntered does the leaving. A layer normally needs enough
// settled links of its own and more than ten of the next better one on both sides, so that neither
// is left without roads to go on with. Too many local links make layer 3 ready whatever the other
// side has.
void CRoadHierarchy::UpdateReadiness(TSide& side, const TSide& other) const {
    constexpr uint32_t kSome = 10, kMany = 200, kSteepLevels = 3;
    const auto bothKnow = [&](size_t layer) { return side.settled[layer] > kSome && other.settled[layer] > kSome; };
    const auto hasEnough = [&](size_t layer) { return side.settled[layer] > m_limits.settled[layer]; };

    if ((hasEnough(3) && bothKnow(2)) || side.settled[3] > m_limits.mostLocal ||
        (IsSteep() && side.settled[2] > kMany && other.settled[2] > kMany / kSteepLevels)) {
        side.isReady[3] = true;
    }
    if (hasEnough(2) && bothKnow(1)) side.isReady[2] = true;
    if (hasEnough(1) && bothKnow(0)) {
        side.isReady[1] = true;
        if (!IsSteep()) side.isReady[2] = true;
    }
    side.hasLeftOut |= side.isReady[3] && !m_isWalking;  // it no longer turns round
}

void CRoadHierarchy::NoteEntered(ESearchSide which, const TRoadLink& from, const TRoadLink& next) {
    TSide& side = m_sides[which];
    if (IsFreeOfRules(from)) return;
    // Layers are given up from the lowest without gaps. If only layer 2 has been left, the lowest
    // stays at 3; once 3 is left too, it falls to 1 at once. Layer 0 is not marked here, which
    // ends the descent.
    for (size_t layer = size_t{next.layer} + 1; layer < kLayers; ++layer) side.hasLeft[layer] |= side.isReady[layer];
    while (side.hasLeft[side.lowestLayer]) --side.lowestLayer;
}

// Until the sides have met up there, the lesser roads beside the network are noted as places to meet.
bool CRoadHierarchy::LooksAtAllLayers(const TSide& side, const TSide& other) const {
    return IsSteep() && !m_haveMetOnComposed && side.networkCount > 200 && other.networkCount > 100;
}

bool CRoadHierarchy::Admits(ESearchSide which, const TRoadLink& from, const TConnection& next) {
    TSide& side = m_sides[which];
    if (IsFreeOfRules(from)) return true;
    // While there is no flood to be dammed, a corridor would only cost the way to the next exit of a motorway.
    constexpr uint32_t kFlood = 4000;
    // The corridor is asked before the flood count because it also records the nearest distance so
    // far, which has to be followed from the first links on.
    const bool admits =
        (m_corridorWidth == 0 || IsInCorridor(side, from, next) || side.settledCount < kFlood) &&
        (GetRank(next.layer) <= side.lowestLayer || LooksAtAllLayers(side, m_sides[GetOtherSide(which)]));
    side.hasLeftOut |= !admits;
    return admits;
}

bool CRoadHierarchy::WantsComposedLinks(ESearchSide side) const {
    return m_sides[side].lowestLayer <= (IsSteep() ? 2 : 1) && m_sides[FromStart].networkCount > m_limits.network &&
           m_sides[FromEnd].networkCount > m_limits.network;
}

bool CRoadHierarchy::IsTooFarToWalk() const {
    constexpr uint32_t kMost = 15000;
    return m_isWalking && std::max(m_sides[FromStart].settled[3], m_sides[FromEnd].settled[3]) > kMost;
}

// The corridor.

bool CRoadHierarchy::IsInCorridor(TSide& side, const TRoadLink& from, const TConnection& next) const {
    if (next.layer == TRoadLink::kNoLayer) return IsInComposedCorridor(side, next.link.tile);
    // The tolerance is capped by the corridor's width: with 25, better roads get 25 and local ones
    // keep 10.
    const int32_t most = m_isShortest ? 50 : next.layer < TRoadLink::kLocalLayer ? 30 : 10;
    const int64_t distance = C3DFile::GetTileDistance(next.link.tile, side.goal, false);
    const bool entersTile = next.link.tile != from.link.tile;
    return KeepsUp(side.nearest, distance, std::min(most, m_corridorWidth)) &&
           !(m_isShortest && entersTile && !IsInEllipse(next.link.tile));
}

// A way that leaves it is a fifth longer than the crow's.
bool CRoadHierarchy::IsInEllipse(TTileId tile) const {
    constexpr int32_t kSlackKm = 4;  // a tile is about one
    const TTileId a = m_sides[FromStart].goal, b = m_sides[FromEnd].goal;
    // For waypoints 50 km apart, the two distances may add up to 50 * 6 / 5 + 4 = 64.
    return int64_t{m_map.GetTileDistanceKm(tile, a)} + m_map.GetTileDistanceKm(tile, b) <=
           int64_t{m_map.GetTileDistanceKm(a, b)} * 6 / 5 + kSlackKm;
}

bool CRoadHierarchy::IsInComposedCorridor(TSide& side, TTileId tile) const {
    constexpr int32_t kTolerance = 3, kSlackKm = 2;
    const TTileId goal = m_map.MakeRoutingTileId(side.goal);
    if (!KeepsUp(side.nearestComposed, C3DFile::GetTileDistance(tile, goal, false), kTolerance)) return false;

    const TTileId a = m_map.MakeRoutingTileId(m_sides[FromStart].goal),
                  b = m_map.MakeRoutingTileId(m_sides[FromEnd].goal);
    const auto liesBetween = [](uint32_t at, uint32_t x, uint32_t y) {
        // Allows one more on the low side: between 10 and 14, 9 to 14 pass. Adding to the left
        // avoids subtracting from an unsigned 0.
        return at + 1 >= std::min(x, y) && at <= std::max(x, y);
    };
    // Tiles outside the rectangle of the two goals have only the tolerance above to meet; those
    // within it may add no more than 2 km to the direct distance.
    if (!liesBetween(tile.GetColumn(), a.GetColumn(), b.GetColumn()) ||
        !liesBetween(tile.GetRow(), a.GetRow(), b.GetRow())) {
        return true;
    }
    return int64_t{m_map.GetTileDistanceKm(tile, a)} + m_map.GetTileDistanceKm(tile, b) - kSlackKm <=
           m_map.GetTileDistanceKm(a, b);
}

// The verdict.

bool CRoadHierarchy::IsUnbalanced() const {
    constexpr uint32_t kPlenty = 4999;
    const auto [fewer, more] = std::minmax(m_sides[FromStart].networkCount, m_sides[FromEnd].networkCount);
    if (fewer > kPlenty) return false;
    const auto getDensity = [](const TSide& side) {  // links to the kilometre
        return side.networkLength == 0 ? 0 : side.networkCount * 1000.0 / static_cast<double>(side.networkLength);
    };
    const double first = getDensity(m_sides[FromStart]), second = getDensity(m_sides[FromEnd]);
    // Twice as many is still balanced: 100 against 200 passes on to the densities, 100 against 201
    // does not. A side without any network links has a density of 0 and is judged below.
    if (fewer > 0 && more > 2 * fewer) return true;
    return IsSteep() ? first < 1 || second < 1 : (first == 0) != (second == 0);
}
