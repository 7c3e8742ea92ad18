/*
 * Decodes the stored sections of one tile into roads, areas, points and buildings, and culls the
 * first three for the view. Update comes first: it takes over the tile's current state and drops
 * what was decoded from other bytes. LoadResources_Offbrd then loads what the role asks for, while
 * buildings have a call of their own. ReadSection and Load separate data that can be tried again
 * from data that are damaged, and m_hasUnreadSection and m_isDamaged carry that result to the
 * caller.
 */
#include "Engine/QTMap/QTree.h"

#include <algorithm>
#include <array>
#include <new>

#include "Engine/QTMap/TileBuildings.h"
#include "Engine/QTMap/TileView.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/TryStep.h"

namespace {

// After NotNow a later pass tries again. Damaged is final until the resources are released.
enum class ELoaded { Done, NotNow, Damaged };

// What there is no memory for is not damaged.
template <class Step>
ELoaded Load(Step step) {
    // A step may return false because memory was refused deeper down, without an exception. If the
    // count was 3 before and is 4 after, the result is NotNow; if it is still 3, the data are
    // Damaged.
    const uint32_t refusals = z48PRetry::CountRefusals();
    try {
        if (step()) return ELoaded::Done;
    } catch (const std::bad_alloc&) {
        return ELoaded::NotNow;
    }
    return z48PRetry::CountRefusals() == refusals ? ELoaded::Damaged : ELoaded::NotNow;
}

}  // namespace

// How messages name the kinds of data.
struct CQTreeNode::TKind {
    const char* buffer;
    const char* section;
    const char* format;
    const char* data;

    static const TKind kRoads, kAreas, kPoints, kBuildings;
};

const CQTreeNode::TKind CQTreeNode::TKind::kRoads = {"road", "road", "road", "link"};
const CQTreeNode::TKind CQTreeNode::TKind::kAreas = {"ara", "area", "ara", "area"};
const CQTreeNode::TKind CQTreeNode::TKind::kPoints = {"nod", "node", "node", "node"};
const CQTreeNode::TKind CQTreeNode::TKind::kBuildings = {"building", "building", "building", "building"};

// With a depth of 12, a tile on level 12 gets 0 and is the finest, and one on level 11 gets 1.
CQTreeNode::CQTreeNode(const CQTMap& map, TTileId tile)
    : id(tile), rect(map.GetTileRect(tile)), m_levelsBelow(static_cast<uint8_t>(map.GetDepth() - tile.GetLevel())) {}

// Defined here because the header only declares CTileBuildings, and unique_ptr needs the whole
// type to delete it.
CQTreeNode::~CQTreeNode() = default;

void CQTreeNode::Update(CQTMapLoader& map) {
    const CQTMapLoader::TTile tile = map.GetTile(id);
    // The finest tiles take their names from their parent, others from themselves. Level 0 has no
    // parent, even if it is the finest.
    const CQTMapLoader::TTile names = IsFinest() && id.GetLevel() > 0 ? map.GetTile(id.GetParent()) : tile;
    // A new parent version also discards everything, as the decoded data may hold its names.
    if (tile.version != m_tile.version || names.version != m_names.version) ReleaseResources();
    // Buildings can arrive after the rest of the tile. A changed offset drops them alone, and
    // roads, areas and points stay.
    if (m_buildings && !m_buildings->AreThoseOf(tile.header)) m_buildings.reset();
    m_tile = tile;
    m_names = names;
}

// Loading

void CQTreeNode::LoadResources_Offbrd(CMapDB& map, TRoadClasses roadClasses) {
    // Covers one pass: LoadBuildings, when called afterwards, can only add to it.
    m_hasUnreadSection = false;
    if (m_tile.state != ETileState::There) return;
    if (role.roads) LoadRoads(map, roadClasses);
    if (role.areas) LoadAreas(map);
    if (role.points) LoadNodes(map);
}

void CQTreeNode::LoadRoads(CMapDB& map, TRoadClasses roadClasses) {
    const TTileSection& section = GetRoads();
    // With classes 0 and 1 loaded, asking for 1 and 2 leaves 2 open and the section is read again.
    // Asking for 1 alone reads nothing.
    const bool isComplete = m_roads && (roadClasses & ~m_roads->GetLoadedClasses()).none();
    if (!section.IsPresent() || isComplete) return;
    const auto bytes = ReadSection(map, section, TKind::kRoads);
    if (!bytes) return;
    const z48PByteCursor from(*bytes);
    const ELoaded result = Load([&] {
        // An existing object is kept, so further classes join those already decoded.
        if (!m_roads) m_roads = std::make_unique<CRoaTileData>();
        return bytes->empty() || (IsFinest() ? m_roads->LoadDetailedLevelStreets(map, GetContext(), from, roadClasses)
                                             : m_roads->LoadUpperLevelsStreets(map, GetContext(), from, roadClasses));
    });
    m_hasUnreadSection |= result == ELoaded::NotNow;
    // Has to return here: if the allocation failed, m_roads is still null and SetAllLoaded below
    // would crash.
    if (result == ELoaded::NotNow) return ReportFailure(TKind::kRoads, z48PException::excMemory);
    if (result == ELoaded::Damaged) ReportDamage(TKind::kRoads);
    // What is damaged is not tried again in every frame.
    if (result == ELoaded::Damaged || bytes->empty()) m_roads->SetAllLoaded();
}

void CQTreeNode::LoadAreas(CMapDB& map) {
    if (m_areas || !m_tile.header.areas.IsPresent()) return;
    const auto bytes = ReadSection(map, m_tile.header.areas, TKind::kAreas);
    if (!bytes) return;
    // Kept apart until the result is known. When memory runs out, the half-decoded object is
    // dropped and the next pass starts from nothing.
    std::unique_ptr<CAraTileData> areas;
    const ELoaded result = Load([&] {
        areas = std::make_unique<CAraTileData>();
        return bytes->empty() || areas->Load(map.GetMapBaseValues(), GetContext(), z48PByteCursor(*bytes));
    });
    m_hasUnreadSection |= result == ELoaded::NotNow;
    if (result == ELoaded::NotNow) return ReportFailure(TKind::kAreas, z48PException::excMemory);
    // Damaged or empty data are stored too, since a non-null m_areas is what keeps the section
    // from being read again.
    m_areas = std::move(areas);
    if (result == ELoaded::Damaged) ReportDamage(TKind::kAreas);
}

void CQTreeNode::LoadNodes(CMapDB& map) {
    if (m_points || !m_tile.header.nodes.IsPresent()) return;
    const auto bytes = ReadSection(map, m_tile.header.nodes, TKind::kPoints);
    if (!bytes) return;
    std::unique_ptr<CNodTileData> points;
    const ELoaded result = Load([&] {
        points = std::make_unique<CNodTileData>();
        return bytes->empty() || points->Load(GetContext(), z48PByteCursor(*bytes));
    });
    m_hasUnreadSection |= result == ELoaded::NotNow;
    if (result == ELoaded::NotNow) return ReportFailure(TKind::kPoints, z48PException::excMemory);
    // As with areas, an object made from damaged or empty bytes also ends the attempts.
    m_points = std::move(points);
    if (result == ELoaded::Damaged) ReportDamage(TKind::kPoints);
}

void CQTreeNode::LoadBuildings(CMapDB& map, const CBuildingDataset* dataset, const TBuildingSight& sight) {
    using ELoad = CBuildingDataset::ELoad;
    // Stays like this if the step breaks off before it has a result, so that the load is tried
    // again.
    ELoad result = ELoad::NotNow;  // without memory
    z48PTryStep([&] {
        if (!m_buildings) {
            m_buildings = std::make_unique<CTileBuildings>(map, m_tile.header, rect);
            // Reported once, when the object is made. The result is then Done, so a missing
            // dataset causes no retries.
            if (!dataset) ReportFailure(TKind::kBuildings, z48PException::excInvalidValue);
        }
        result = dataset ? m_buildings->Load(*dataset, sight) : ELoad::Done;
    });
    if (result != ELoad::Done) ReportFailure(TKind::kBuildings, z48PException::excFileRead);
    m_isDamaged |= result == ELoad::Damaged;
    m_hasUnreadSection |= result == ELoad::NotNow;
}

void CQTreeNode::ReleaseUnseenBuildings(const TBuildingSight& sight) {
    if (!role.buildings) m_buildings.reset();
    if (m_buildings) m_buildings->ReleaseUnseen(sight);
}

std::optional<std::span<const uint8_t>> CQTreeNode::ReadSection(CMapDB& map, const TTileSection& section,
                                                                const TKind& kind) {
    // Empty bytes count as an answer: the callers store an empty object and do not ask again. Only
    // nullopt leads to another try.
    if (section.size == 0) return std::span<const uint8_t>();
    if (section.size > map.GetTileWorkBufSize()) {
        Z48_LOG(Error, "Size of the %s buffer %d is bigger than the size of the max buffer %d!", kind.buffer,
                section.size, map.GetTileWorkBufSize());
        ReportFailure(kind, z48PException::excInvalidValue);
        m_isDamaged = true;
        return std::span<const uint8_t>();
    }
    bool isAwaited = false;
    const std::span<const uint8_t> bytes = map.ReadSection(id, section, &isAwaited);
    if (!bytes.empty()) return bytes;
    // Bytes that are still on their way are no error and are not logged, but they are tried again
    // like a failed read.
    if (!isAwaited) {
        Z48_LOG(Error, "Reading of the %s buffer failed!", kind.section);
        ReportFailure(kind, z48PException::excFileRead);
    }
    m_hasUnreadSection = true;
    return std::nullopt;
}

// Callers count on control coming back from here, as some set m_isDamaged only afterwards.
void CQTreeNode::ReportFailure(const TKind& kind, z48PException::PTypes error) const {
    z48PRaise(error, 0, __LINE__, Z48_SOURCE);
    Z48_LOG(Error, "Fail loading %s data for tile %u ( %u)!", kind.data, id.GetWord(), m_tile.header.serial);
}

void CQTreeNode::ReportDamage(const TKind& kind) {
    Z48_LOG(Error, "Parsing of the %s data failed!", kind.format);
    ReportFailure(kind, z48PException::excMemory);
    m_isDamaged = true;
}

void CQTreeNode::ReleaseResources() {
    // The damage belonged to the bytes that are being dropped; new ones start without it.
    m_isDamaged = false;
    m_roads.reset();
    m_areas.reset();
    m_points.reset();
    m_buildings.reset();
}

// The area and point objects stay, so LoadAreas and LoadNodes do not read their sections again.
void CQTreeNode::ResetTileData() {
    if (m_roads) m_roads->ReleaseRoadClassObjects();
    if (m_areas) m_areas->ReleaseNames();
    if (m_points) m_points->ClearNames();
}

// Culling

bool CQTreeNode::Culling(IMapView& view, const ITileView& tiles, CMapDB& map, TVisibleLinks& links) {
    const bool tileInView = AreAllCornersVisible(tiles);
    const ETileRelation relation = GetDetailClass(tiles);
    if (role.roads && m_roads) m_roads->Culling(view, tileInView, relation, links);
    if (role.areas && m_areas) m_areas->Culling(view, tileInView);
    // Only points decide the answer; roads and areas are culled without affecting it.
    return role.points && m_points && m_points->Culling(view, map, tileInView, relation);
}

bool CQTreeNode::AreAllCornersVisible(const ITileView& tiles) const {
    // A tile with three of its four corners in view does not count as wholly visible.
    return std::ranges::all_of(std::array{0, 1, 2, 3},
                               [&](int32_t corner) { return tiles.IsPointInView(rect.GetCorner(corner)); });
}

ETileRelation CQTreeNode::GetDetailClass(const ITileView& tiles) const {
    if (tiles.IsRectBeyondNear(rect)) return ETileRelation::Inside;
    // Reached only when the tile is not beyond the near range as a whole. One corner of four
    // beyond it makes Partly, none makes Outside.
    const bool isPartly = std::ranges::any_of(
        std::array{0, 1, 2, 3}, [&](int32_t corner) { return tiles.IsPointBeyondNear(rect.GetCorner(corner)); });
    return isPartly ? ETileRelation::Partly : ETileRelation::Outside;
}
