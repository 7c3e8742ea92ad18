// The districts of a region as the tree that the search walks.
#include "sample/map/SampleMap.h"

namespace {

// Walks the districts depth first, with WriteParts and WriteArea calling each other, so that an
// area is followed directly by all its parts. Offsets count from the start of the country's record
// and are noted in the map's treeOffsets.
class TreeWriter {
public:
    explicit TreeWriter(SampleMap& map) : m_map(map), m_districts(map.region.districts) {}

    // The parent of those below the country is -1.
    std::string WriteParts(int32_t parent, uint32_t parentOffset, uint32_t begin) {
        std::string parts;
        for (size_t i = 0; i < m_districts.size(); ++i) {
            if (m_districts[i].parent != parent) continue;
            parts += WriteArea(i, parentOffset, begin + static_cast<uint32_t>(parts.size()));
        }
        return parts;
    }

private:
    // Municipalities have a byte of flags, and districts are not listed.
    std::string WriteArea(size_t index, uint32_t parentOffset, uint32_t offset) {
        const SampleDistrict& district = m_districts[index];
        const bool hasFlags = district.level == SampleDistrict::Municipality;
        const bool isListed = district.level != SampleDistrict::District;
        const std::string name = m_map.EncodeName(district.name);
        m_map.treeOffsets[index] = offset;

        ByteWriter rest;
        rest.Write<uint32_t>(m_entries++);
        // The level must stay below 8 to leave bits 3 and 6 free. An area that is not listed is
        // still written, only without bit 3.
        rest.Write<uint8_t>(static_cast<uint8_t>(GetAdminLevel(district.level) | isListed << 3 | hasFlags << 6));
        if (hasFlags) rest.Write<uint8_t>(SampleMap::kMunicipalityFlags);
        rest.Write<int32_t>(district.centre.x).Write<int32_t>(district.centre.y);
        rest.Write<uint16_t>(static_cast<uint16_t>(name.size())).WriteBytes(name);

        // The two leading numbers count towards the length, and the parts must be written before
        // the total is known. If an area at 30 is 28 bytes long, its first part begins at 58 and
        // stores 58 - 30 = 28.
        const auto length = static_cast<uint32_t>(2 * sizeof(uint32_t) + rest.bytes.size());
        const std::string parts = WriteParts(static_cast<int32_t>(index), offset, offset + length);
        ByteWriter to;
        to.Write<uint32_t>(offset - parentOffset).Write<uint32_t>(length + static_cast<uint32_t>(parts.size()));
        return to.bytes + rest.bytes + parts;
    }

    SampleMap& m_map;
    const std::vector<SampleDistrict>& m_districts;
    uint32_t m_entries = 1;  // the first is the country's
};

}  // namespace

// Quarters get 4 whatever their place in the enumeration.
uint32_t GetAdminLevel(SampleDistrict::ELevel level) {
    return level == SampleDistrict::Quarter ? 4 : level + 1u;
}

std::string WriteCountryHead(const SampleRegion& region, uint8_t country, std::optional<uint32_t> name) {
    const bool hasAreas = country == region.country;
    ByteWriter to;
    to.Write<uint8_t>(1).Write<int32_t>(region.area.minX).Write<int32_t>(region.area.maxY).Write<uint8_t>(country);
    to.WriteCompact(hasAreas ? static_cast<uint32_t>(region.districts.size()) : 0);
    // Bit 0 tells that there is a name, so name 5 gives 21. The 5 in the next byte has its first
    // and third bits set, for the two values below.
    to.WriteCompact(name ? *name << 2 | 1 : 0).Write<uint8_t>(5 << 3 | 2);
    to.WriteCompact(100).WriteCompact(300);  // the first and the third of the values that may follow
    return to.bytes;
}

void WriteAdminTree(SampleMap& map) {
    const SampleRegion& region = map.region;
    map.countryName = map.EncodeName({region.countryNames[1], region.countryNames[2]});
    // WriteArea fills this by index, so it needs its full size first. The head must also be
    // complete, because its size is where the first area begins.
    map.treeOffsets.assign(region.districts.size(), 0);
    map.countryRecord = WriteCountryHead(region, region.country, SampleMap::kCountryName);
    map.countryRecord += TreeWriter(map).WriteParts(-1, 0, static_cast<uint32_t>(map.countryRecord.size()));
}
