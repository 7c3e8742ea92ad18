/*
 * Turns parts of the current route that the user wants to avoid into road blocks. TakeAhead and
 * TakeSegment only note stretches of the path; Build then makes a message, links and blocks of
 * each and puts them into an addition for the store, which is itself left unchanged. Path links
 * count down in the direction of travel, so the first link of a stretch has the highest index and
 * the last one the lowest. Stretches hold indices into the engine's path, so Build needs the same
 * path that they were taken from.
 */
#include "SearchSys/src/Traffic/UserRoadBlocks.h"

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/NearestFoot.h"

namespace {

constexpr uint8_t kSpeedLeft = 20;  // percent

}  // namespace

bool CUserRoadBlocks::IsBlocked(const TLinkRef& link) const {
    const auto& links = m_store.Get(ETmcSet::User).links;
    return std::ranges::count(links, link, &TTmcLink::link) > 0;
}

bool CUserRoadBlocks::HasTraffic(const TLinkRef& link) const {
    const auto& links = m_store.Get(ETmcSet::Server).links;
    return std::ranges::count(links, link, &TTmcLink::link) > 0;
}

TAffectResults CUserRoadBlocks::TakeAhead(int32_t metres, const std::optional<ITmcGuidance::TPlace>& place) {
    const CPathLinkArray& links = m_engine.GetPathLinks();
    if (!place || place->pathLink < 0 || place->pathLink >= std::ssize(links)) return TAffectResults::NoPosition;
    TStretch stretch = {place->pathLink, place->pathLink, {}};
    // The vehicle's own link is taken in any case, and only what is left of it counts. With 500
    // metres asked for, 120 left and a next link of 300, covered is 420, and the link after that
    // is judged by the remaining 80.
    int32_t covered = place->metresLeft;
    bool isNew = false;
    for (int32_t i = place->pathLink; i >= 0; --i) {
        const TLinkPathData& link = links[static_cast<size_t>(i)];
        if (i != place->pathLink) {
            if (covered >= metres || ReachesTooFar(link, metres - covered, metres)) break;
            covered += link.distance;
        }
        stretch.last = i;
        stretch.box.Union(link.box);
        isNew |= !IsBlocked(link.link);
    }
    // A stretch that is blocked throughout is not noted again, but the answer is the same.
    if (isNew) m_stretches.push_back(stretch);
    return TAffectResults::Added;
}

// Only where there is traffic on it, and at its beginning.
TAffectResults CUserRoadBlocks::TakeSegment(int32_t segment, const std::optional<ITmcGuidance::TPlace>& place) {
    const CPathLinkArray& links = m_engine.GetPathLinks();
    const CPathSegmentArray& segments = m_engine.GetPathSegments();
    if (segment < 0 || segment >= std::ssize(segments)) return TAffectResults::NothingDone;
    const int32_t turn = m_engine.ComputeTurnIndex(segment, false);
    if (turn < 0 || turn >= std::ssize(segments)) return TAffectResults::NothingDone;
    // When the first turn is skipped, the stretch begins at the vehicle and not at the start of
    // the segment.
    const bool fromVehicle = turn == 0 && m_engine.IsSkippedTurnSegment(0) && place;
    const int32_t first = fromVehicle ? place->pathLink : segments[static_cast<size_t>(turn)].link;
    if (first < 0 || first >= std::ssize(links)) return TAffectResults::NothingDone;
    // Where the next segment begins, at a lower index. The loop stops before it.
    const int32_t end = turn + 1 < std::ssize(segments) ? segments[static_cast<size_t>(turn) + 1].link : 0;

    bool isOpen = false;
    for (int32_t i = first; i > std::max(end, 0); --i) {
        const TLinkPathData& link = links[static_cast<size_t>(i)];
        if (i != first && !HasTraffic(link.link)) {
            isOpen = false;
            continue;
        }
        // A link that is already blocked can't begin a stretch, but it may continue one. With
        // traffic on links 9, 8, 6 and 5, link 7 closes the first stretch, which gives 9 to 8 and
        // 6 to 5.
        if (!isOpen && IsBlocked(link.link)) continue;
        if (!isOpen) m_stretches.push_back({i, i, {}});
        isOpen = true;
        m_stretches.back().last = i;
        m_stretches.back().box.Union(link.box);
    }
    return TAffectResults::Added;
}

TAffectResults CUserRoadBlocks::Build(CTmcStore::TAddition& addition) {
    for (const TStretch& stretch : m_stretches) {
        // The first failure ends it, and what earlier stretches have added stays in the addition.
        const TAffectResults result = BuildStretch(stretch, addition);
        if (result != TAffectResults::Added) return result;
    }
    return TAffectResults::Added;
}

// Each link has one at most. The ids of the user's count up from the smallest number.
void CUserRoadBlocks::AddBlock(TRoadBlock& block, const TLinkRef& link, z48std::vector<TRoadBlock>& blocks) {
    const auto isThere = [&](const TRoadBlock& other) { return other.IsOfUser() && other.link == link; };
    // Blocks of this addition are not in the store yet, so both have to be searched.
    if (std::ranges::any_of(m_store.GetTmcBlocks(), isThere) || std::ranges::any_of(blocks, isThere)) return;
    block.link = link;
    blocks.push_back(block);
}

TAffectResults CUserRoadBlocks::BuildStretch(const TStretch& stretch, CTmcStore::TAddition& addition) {
    // The place that the message will have in the user's list: with 3 in the store and 1 in the
    // addition it is 4. The entry is added only at the end, so the number holds for the whole
    // loop.
    const int32_t index = m_store.GetMessageCount(ETmcSet::User) + static_cast<int32_t>(addition.entries.size());
    const vec2i centre = stretch.box.GetCenter();
    CNearestFoot nearest(m_map.ToMapRelative(centre));
    for (int32_t i = stretch.last; i <= stretch.first; ++i) {
        const TLinkPathData& link = m_engine.GetPathLinks()[static_cast<size_t>(i)];
        // Counted anew for each link, since AddBlock may have added none, one or two blocks for
        // the one before.
        const auto count =
            std::ranges::count_if(m_store.GetTmcBlocks(), &TRoadBlock::IsOfUser) + addition.blocks.size();
        TRoadBlock block = {.link = link.link,
                            .reduceFactor = kSpeedLeft / 100.0f,
                            .uniqueId = INT32_MIN + static_cast<int32_t>(count),
                            .message = index,
                            .tmcClass = TTrafficMessage::kUserRoadBlock};
        AddBlock(block, link.link, addition.blocks);
        if (!IsBlocked(link.link)) {
            addition.links.push_back({link.link, TLinkRef::kNone, index, link.roadClass, false});
        }
        const IReader::TReadMapError error = m_map.GetLinkDrawPoints(link.link, m_points);
        // A link without points keeps its block but has no say in where the icon stands. Other
        // errors end the whole build.
        if (error == IReader::NotThere) continue;
        if (error != IReader::Success) return TAffectResults::NoGeometry;
        nearest.AddLine(m_points);
        // Routes over long distances take it as a part of a composed link.
        if (!m_map.ReadLinkRouteData(m_road, link.link) || m_road.partOf == TLinkRef::kNone) continue;
        // The same block again, now under the number of the composed link and the tile that
        // routing knows it by.
        AddBlock(block, {m_road.partOf, m_map.MakeRoutingTileId(link.link.tile)}, addition.blocks);
    }
    TTrafficMessageEx message;
    message.text = TTrafficMessage::kUserText;
    message.category = TTrafficMessage::kUserRoadBlock;
    message.speedEffect = kSpeedLeft;
    message.time = z48PTime::GetCurrentLocalTime();
    message.box = stretch.box;
    // The centre of the box may lie off a bent road, so the place is taken from the lines of the
    // links and turned back into absolute units.
    message.position = m_map.ToAbsolute(nearest.Get());
    message.index = index;
    message.isProcessed = true;
    addition.entries.push_back({std::move(message), nullptr});
    return TAffectResults::Added;
}
