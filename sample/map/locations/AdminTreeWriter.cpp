// The districts of a region as the trees that the search walks, one for each country.
#include "sample/map/SampleMap.h"

namespace {

class TreeWriter {
public:
    explicit TreeWriter(SampleMap& map) : m_map(map), m_districts(map.region.districts), m_parts(m_districts.size()) {
        for (int32_t i = 0; i < std::ssize(m_districts); ++i) {
            if (m_districts[i].parent >= 0) m_parts[m_districts[i].parent].push_back(i);
        }
    }

    void AddCountry(size_t index) {
        const SampleRegion& region = m_map.region;
        const SampleCountry country = region.GetCountry(index);
        std::vector<int32_t> roots;
        uint32_t areas = 0;
        for (int32_t i = 0; i < std::ssize(m_districts); ++i) {
            if (region.GetCountryOf(i).id != country.id) continue;
            ++areas;
            if (m_districts[i].parent < 0) roots.push_back(i);
        }
        const auto name = static_cast<uint32_t>(SampleMap::kCountryName + m_map.countryNames.size());
        m_map.countryNames += m_map.EncodeName(country.GetName());
        const std::string head = WriteCountryHead(region, country.id, areas, name);
        const auto headSize = static_cast<uint16_t>(head.size());
        m_firstEntry = m_entries++;
        m_map.countries.push_back(
            {country.id, head + WriteParts(roots, 0, headSize), headSize, name, m_firstEntry, areas + 1});
    }

private:
    std::string WriteParts(const std::vector<int32_t>& districts, uint32_t parentOffset, uint32_t begin) {
        std::string parts;
        for (const int32_t i : districts)
            parts += WriteArea(i, parentOffset, begin + static_cast<uint32_t>(parts.size()));
        return parts;
    }

    // Municipalities have a byte of flags. Who asks for an address passes through what is larger.
    std::string WriteArea(int32_t index, uint32_t parentOffset, uint32_t offset) {
        const SampleDistrict& district = m_districts[index];
        const bool hasFlags = district.level == SampleDistrict::Municipality;
        const bool isListed = district.level >= SampleDistrict::Municipality;
        const std::string name = m_map.EncodeName(district.name);
        m_map.treeOffsets[index] = offset;
        m_map.rangeEntries[index] = m_entries;

        ByteWriter rest;
        rest.Write<uint32_t>(m_entries++ - m_firstEntry);
        rest.Write<uint8_t>(static_cast<uint8_t>(GetAdminLevel(district.level) | isListed << 3 | hasFlags << 6));
        if (hasFlags) rest.Write<uint8_t>(SampleMap::kMunicipalityFlags);
        rest.Write<int32_t>(district.centre.x).Write<int32_t>(district.centre.y);
        rest.Write<uint16_t>(static_cast<uint16_t>(name.size())).WriteBytes(name);

        const auto length = static_cast<uint32_t>(2 * sizeof(uint32_t) + rest.bytes.size());
        const std::string parts = WriteParts(m_parts[index], offset, offset + length);
        ByteWriter to;
        to.Write<uint32_t>(offset - parentOffset).Write<uint32_t>(length + static_cast<uint32_t>(parts.size()));
        return to.bytes + rest.bytes + parts;
    }

    SampleMap& m_map;
    const std::vector<SampleDistrict>& m_districts;
    std::vector<std::vector<int32_t>> m_parts;  // by district
    uint32_t m_entries = 0;                     // in the table of ranges
    uint32_t m_firstEntry = 0;                  // that of the country
};

}  // namespace

uint32_t GetAdminLevel(SampleDistrict::ELevel level) {
    return level == SampleDistrict::Quarter ? 4 : level + 1u;
}

std::string WriteCountryHead(const SampleRegion& region, uint8_t country, uint32_t areas,
                             std::optional<uint32_t> name) {
    ByteWriter to;
    to.Write<uint8_t>(1).Write<int32_t>(region.area.minX).Write<int32_t>(region.area.maxY).Write<uint8_t>(country);
    to.WriteCompact(areas).WriteCompact(name ? *name << 2 | 1 : 0).Write<uint8_t>(5 << 3 | SampleMap::kCountryLevel);
    to.WriteCompact(100).WriteCompact(300);  // the first and the third of the values that may follow
    return to.bytes;
}

void WriteAdminTree(SampleMap& map) {
    map.countries.clear();
    map.countryNames.clear();
    map.treeOffsets.assign(map.region.districts.size(), 0);
    map.rangeEntries.assign(map.region.districts.size(), 0);
    TreeWriter writer(map);
    for (size_t i = 0; i <= map.region.neighbours.size(); ++i) writer.AddCountry(i);
}
