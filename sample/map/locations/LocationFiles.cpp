// Each file covers one square of the region. Its records are ordered by their classes and then as the tree of districts
// is, so that those of a district with all its parts stand together: its range.
#include <algorithm>
#include <bit>
#include <set>
#include <utility>

#include "sample/map/locations/Locations.h"

namespace {

class LocationFileWriter {
public:
    LocationFileWriter(SampleMap& map, std::vector<SampleLocation> locations)
        : m_map(map), m_locations(std::move(locations)), m_ranges(map.region.districts.size() + map.countries.size()) {
        std::ranges::stable_sort(m_locations, {}, [&](const SampleLocation& location) {
            return std::pair(location.locationClass, map.rangeEntries[location.district]);
        });
    }

    SampleMap::LocationFile Write(TTileId tile) {
        std::set<uint8_t> countries;
        for (SampleLocation& location : m_locations) {
            countries.insert(m_map.region.GetCountryOf(location.district).id);
            Add(location);
        }
        const std::string filter(countries.begin(), countries.end());
        const SampleWordIndex index = WriteWordIndex(m_map, m_locations);
        const std::string* const sections[] = {&filter,    &index.table,   &index.entries,
                                               &m_records, &m_lists.bytes, &m_strings.names};

        // The header: words that tell where the sections and the classes of locations begin.
        constexpr uint32_t kWords = 19;
        ByteWriter to;
        to.Write<uint16_t>(kWords * sizeof(uint32_t)).Write<uint32_t>(0).Write<uint32_t>(tile.GetWord());
        auto begin = static_cast<uint32_t>(sizeof(uint16_t) + kWords * sizeof(uint32_t));
        for (const std::string* section : sections) {
            to.Write<uint32_t>(begin);
            begin += static_cast<uint32_t>(section->size());
        }
        for (uint8_t of = SampleLocation::Other; of < SampleLocation::ClassCount; ++of) {
            const auto first = std::ranges::lower_bound(m_locations, of, {}, &SampleLocation::locationClass);
            to.Write<uint32_t>(first == m_locations.end() ? static_cast<uint32_t>(m_records.size()) : first->offset);
        }
        to.Write<uint32_t>(0);  // where its ranges begin among those of all files
        const recti box = m_map.GetTileRect(tile);
        for (const int32_t edge : {box.minX, box.maxY, box.maxX, box.minY}) to.Write<int32_t>(edge);
        for (const std::string* section : sections) to.WriteBytes(*section);
        return {to.bytes, WriteRanges()};
    }

private:
    struct Range {
        uint32_t begin = 0, end = 0;          // of the records
        uint32_t listBegin = 0, listEnd = 0;  // of what the lists tell of them
    };
    using Ranges = std::array<Range, SampleLocation::ClassCount>;

    void Add(SampleLocation& location) {
        const uint32_t step = static_cast<uint32_t>(m_records.size()) - m_lastOffset;
        const auto listBegin = static_cast<uint32_t>(m_lists.bytes.size());
        m_lastOffset = location.offset = static_cast<uint32_t>(m_records.size());
        m_records += WriteLocation(m_map, location, m_strings);
        m_map.limits.locationRecord = std::max(m_map.limits.locationRecord, m_records.size() - location.offset);
        AddToList(location, step);

        const auto extend = [&](uint32_t entry) {
            Range& range = m_ranges[entry][location.locationClass];
            if (range.end == 0) range = {location.offset, 0, listBegin, 0};
            range.end = static_cast<uint32_t>(m_records.size());
            range.listEnd = static_cast<uint32_t>(m_lists.bytes.size());
        };
        int32_t root = location.district;
        for (int32_t i = root; i >= 0; i = m_map.region.districts[i].parent) extend(m_map.rangeEntries[root = i]);
        extend(m_map.countries[m_map.region.districts[root].country].firstRangeEntry);
    }

    // Where a record lies, for those who list a district without a word. Each tells its cell: any may be a first one.
    void AddToList(const SampleLocation& location, uint32_t step) {
        m_lists.WriteCompact(step << 1 | 1);
        if (location.locationClass == SampleLocation::NumberedStreet) {
            m_lists.Write<uint8_t>(static_cast<uint8_t>(location.cells.size() - 1));
        }
        uint32_t before = 0;
        for (const uint32_t cell : location.cells) m_lists.WriteCompact(cell - std::exchange(before, cell));
        if (location.IsPoi()) m_lists.Write<uint8_t>(location.point->category);
    }

    std::string WriteRanges() const {
        ByteWriter table, to;
        for (const Ranges& ranges : m_ranges) {
            table.Write<uint32_t>(static_cast<uint32_t>(to.bytes.size()));
            uint32_t present = 0;
            ByteWriter numbers;
            Range before;
            for (size_t i = 0; i < ranges.size(); ++i) {
                const Range& range = ranges[i];
                if (range.end == 0) continue;
                present |= 1u << i;
                numbers.WriteCompact(range.begin - before.begin).WriteCompact(range.end - range.begin);
                numbers.WriteCompact(range.listBegin - before.listBegin).WriteCompact(range.listEnd - range.listBegin);
                before = range;
            }
            to.Write<uint8_t>(static_cast<uint8_t>(present)).WriteBytes(numbers.bytes);
        }
        return table.bytes + to.bytes;
    }

    SampleMap& m_map;
    std::vector<SampleLocation> m_locations;
    std::vector<Ranges> m_ranges;  // by entry
    std::string m_records;
    uint32_t m_lastOffset = 0;
    ByteWriter m_lists;
    SampleTile m_strings;  // names as a tile has them
};

}  // namespace

void WriteLocationFiles(SampleMap& map) {
    const SampleRegion& region = map.region;
    const auto tilesAcross = static_cast<uint32_t>(region.locationFileSize / SampleRegion::kTileSize);
    const uint32_t level = region.finestLevel - static_cast<uint32_t>(std::countr_zero(tilesAcross));
    std::map<TTileId, std::vector<SampleLocation>> files;
    const TTileId last = map.GetTileAt(region.area.GetMax() - vec2i(1, 1), level);
    for (uint32_t row = 0; row <= last.GetRow(); ++row) {
        for (uint32_t column = 0; column <= last.GetColumn(); ++column) files[{column, row, level}];
    }
    // A municipality is not torn apart: its streets are searched in one file.
    for (SampleLocation& location : ListLocations(map)) {
        const int32_t municipality = region.GetMunicipality(location.district);
        const vec2i place = municipality < 0 ? location.position : region.districts[municipality].centre;
        files[map.GetTileAt(place, level)].push_back(std::move(location));
    }
    map.locationFiles.clear();
    for (auto& [tile, locations] : files) {
        map.locationFiles.push_back(LocationFileWriter(map, std::move(locations)).Write(tile));
    }
}
