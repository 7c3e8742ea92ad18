/*
 * Decodes the point section of a tile into m_nodes, grouped by type, and later marks which points
 * are visible. Load runs ReadNodes, which passes one cursor to CNodeReader for record after
 * record; records carry no length, so each field is read in order even when its value is dropped.
 * m_begins holds where each type starts plus a closing entry, and GetNodes cuts its spans from
 * that. Culling and CullingPOIs need these spans, so they come after Load.
 */
#include "Engine/MapRes/NodTileData.h"

#include <algorithm>
#include <new>

#include "Engine/MapRes/MapView.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"

namespace {

// A correction of a coordinate: the sign in the lowest bit.
int32_t ReadCorrection(z48PByteCursor& from) {
    // 7 gives -3 and 6 gives 3.
    const int32_t value = from.Read<uint8_t>();
    return value & 1 ? -(value >> 1) : value >> 1;
}

class CNodeReader {
public:
    // The cap of 16 keeps the shifted step within int32_t. With levelsBelow 3 a stored unit is 16
    // map units, on the finest level it is 1.
    explicit CNodeReader(const TTileContext& tile)
        : m_tile(tile),
          m_step(tile.finestLevel ? 1 : 2 << std::min(tile.levelsBelow, uint8_t{16})),
          m_strings(tile.names.strings.position) {}

    // The order is that of the record. ReadInformation needs the subcategory from ReadPosition,
    // and ReadArea corrects the position set there.
    void Read(z48PByteCursor& from, uint32_t type, CNodData& node) {
        node.stringTile = m_tile.names.id;
        ReadPosition(from, type, node);
        if (type == CNodTileData::Information) ReadInformation(from, node);
        ReadNames(from, node);
        if (m_tile.finestLevel) ReadArea(from, type, node);
    }

private:
    // Points count from the north-west corner. None lies on the east or the north edge, which belong to the next tile.
    void ReadPosition(z48PByteCursor& from, uint32_t type, CNodData& node) {
        const recti& rect = m_tile.rect;
        const int32_t x = z48PDecodeCompactInt16(from), y = z48PDecodeCompactInt16(from);
        // The lowest bit of each number tells whether a category or subcategory byte follows. With
        // a step of 4, a stored x of 9 means 16 units east and a category byte.
        const int32_t east = (x >> 1) * m_step, south = (y >> 1) * m_step;
        node.position = {rect.minX + (east == rect.GetWidth() ? east - 1 : east), rect.maxY - std::max(south, 1)};
        const bool hasCategory = x & 1, hasSubCategory = y & 1;
        constexpr uint8_t kRestaurant = 6;
        const bool isPoi = type == CNodTileData::ImportantPoi || type == CNodTileData::SimplePoi;
        node.category = hasCategory ? from.Read<uint8_t>() : isPoi && hasSubCategory ? kRestaurant : uint8_t{0};
        node.subCategory = hasSubCategory ? from.Read<uint8_t>() : uint8_t{0};
    }

    void ReadInformation(z48PByteCursor& from, CNodData& node) {
        // The upper four bits choose: 0x05 is an article, 0x12 a station whose number comes next.
        // Other values keep the category already read.
        const uint32_t what = node.subCategory >> 4;
        if (what == 0) node.category = CNodData::Article;
        if (what != 1) return;
        node.category = CNodData::WeatherStation;
        node.stationCode = z48PDecodeNumber5(from);
    }

    void ReadNames(z48PByteCursor& from, CNodData& node) {
        // The two lowest bits count the further names, the rest is the offset of the first: 22
        // means two more and offset 5.
        const uint32_t first = DecodeCompactInt(from);
        const size_t more = first & 3;
        node.nameCount = static_cast<uint8_t>(std::min(1 + more, CNodData::kMaxNames));
        node.names[0] = m_strings + (first >> 2);
        // Names beyond kMaxNames are still read, otherwise the next field would start at the wrong
        // byte.
        for (size_t i = 1; i <= more; ++i) {
            const uint32_t name = DecodeCompactInt(from);
            if (i < CNodData::kMaxNames) node.names[i] = m_strings + name;
        }
    }

    void ReadArea(z48PByteCursor& from, uint32_t type, CNodData& node) {
        uint32_t area = z48PDecodeCompactInt16(from);
        if (type == CNodTileData::ImportantPoi || type == CNodTileData::SimplePoi) {
            // For points of interest two flags lie below the area: 14 means that a correction
            // follows and the area is 3.
            if (area & 2) {
                const int32_t x = ReadCorrection(from);
                // x is read on its own because C++ does not fix the order in which arguments are
                // evaluated.
                node.position += vec2i(x, ReadCorrection(from));
            }
            if (area & 1) z48PDecodeCompactInt16(from);
            area >>= 2;
        }
        const TTileSection& areas = m_tile.names.administrative;
        if (areas.IsPresent()) node.adminArea = areas.position + area;
    }

    const TTileContext& m_tile;
    const int32_t m_step;  // map units of one that is stored
    const uint32_t m_strings;
};

bool IsVisible(CNodData& node, uint32_t type, const IMapView& view, CMapDB& map, bool tileInView,
               ETileRelation relation) {
    const vec2i& place = node.position;
    if (relation == ETileRelation::Inside || !view.IsCategoryVisible(type, node.category)) return false;
    if (!tileInView && !view.IsPointVisible(place, type <= CNodTileData::LastPlace)) return false;
    if (relation == ETileRelation::Partly && view.IsRectFar({place, place})) return false;
    if (type == CNodTileData::SimplePoi && !view.IsNearShownRoute(place)) return false;
    const z48PWTextRef filter = view.GetPoiFilter();
    const bool isPoi = type == CNodTileData::ImportantPoi || type == CNodTileData::SimplePoi;
    // An empty filter lets all points of interest through, and other types are not filtered by
    // text.
    return !isPoi || filter.IsEmpty() || node.HasText(map, filter);
}

}  // namespace

// Answers how many the section has counted.
uint32_t CNodTileData::ReadNodes(const TTileContext& tile, z48PByteCursor& section) {
    CNodeReader reader(tile);
    uint32_t total = 0;
    for (uint32_t type = 0; type < m_nbNodeTypes; ++type) {
        m_begins[type] = static_cast<uint32_t>(m_nodes.size());
        const uint32_t count = z48PDecodeCompactInt16(section);
        total += count;
        for (uint32_t i = 0; i < count && type != Counted && section.Ok(); ++i) {
            reader.Read(section, type, m_nodes.emplace_back());
            // Records of the unused type are decoded just to move the cursor on. A record cut
            // short is dropped too, so m_nodes holds complete ones only.
            if (type == Unused || !section.Ok()) m_nodes.pop_back();
        }
    }
    return total;
}

bool CNodTileData::Load(const TTileContext& tile, z48PByteCursor section) {
    if (!tile.names.id.IsValid()) {
        Z48_LOG(Error, "CNodTileData::Load: Inavlid parent tile: %i", tile.header.id.GetParent().GetWord());
        return false;
    }
    uint32_t nNumAllNodes = 0;
    try {
        nNumAllNodes = ReadNodes(tile, section);
    } catch (const std::bad_alloc&) {
        Z48_LOG(Error, "Memory allocation error!");
        m_nodes.clear();
        // With all begins at 0, GetNodes gives empty spans for every type.
        m_begins = {};
        return false;
    }
    // Set before the check below, so that the points read ahead of an error can be reached.
    m_begins.back() = static_cast<uint32_t>(m_nodes.size());
    if (!section.Ok()) {
        Z48_LOG(Error, "Error parsing area for tile : %d", tile.header.id.GetWord());
        return false;
    }
    Z48_ASSERT(nNumAllNodes);
    return true;
}

void CNodTileData::ClearNames() {
    for (CNodData& node : m_nodes) node.ClearName();
}

bool CNodTileData::CullType(uint32_t type, const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation) {
    bool hasStation = false;
    for (CNodData& node : GetNodes(type)) {
        node.visible = IsVisible(node, type, view, map, tileInView, relation);
        hasStation |= node.visible && node.category == CNodData::WeatherStation;
    }
    return hasStation;
}

bool CNodTileData::Culling(const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation) {
    bool hasStation = false;
    for (uint32_t type = 0; type < m_nbNodeTypes; ++type) {
        hasStation |= CullType(type, view, map, tileInView, relation);
    }
    return hasStation;
}

bool CNodTileData::CullingPOIs(const IMapView& view, CMapDB& map, bool tileInView, ETileRelation relation) {
    bool hasStation = false;
    // The other types keep the visible flags of their last culling.
    for (const uint32_t type : {SimplePoi, ImportantPoi, Information}) {
        hasStation |= CullType(type, view, map, tileInView, relation);
    }
    return hasStation;
}
