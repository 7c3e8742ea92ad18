/*
 * Finds areas in a country's administrative tree by their offset, where 0 means the country
 * itself. The country is answered from its own record, and every other area goes through
 * ReadRecord, which checks it and tells where its name lies. GetAdminPath relies on those checks
 * to climb from an area to the country.
 */
#include "Engine/MapRes/Data/AdminTree.h"

#include <array>

#include "Engine/MapRes/Data/AdminArea.h"
#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "SearchSys/inc/Location/AdminData.h"

namespace {

// Three numbers of 4 bytes, the level bits, the optional flags, a position of 8 bytes and the
// name's length of 2: 24 in all.
constexpr size_t kLongestHead = 24;
constexpr uint8_t kLevelBits = 0x07, kIsListed = 0x08, kHasFlags = 0x40;

// As the map's strings are asked for.
constexpr int32_t kUsersLanguage = 0, kAllLanguages = 1;

}  // namespace

void CAdminTree::Reset(TAdminData& area) const {
    area = {};
    // Country 7 of map 3 becomes 0x307.
    area.country = m_map.GetMapId() << 8 | m_country.record.country;
}

bool CAdminTree::ReadCountryName(z48PWStringBase& name, int32_t language) const {
    const TCountryRecord& record = m_country.record;
    // A country without a name in the map gets one from the reader's table, whatever the language.
    // If that has none either, the answer is false.
    if (record.name != TCountryRecord::kNotGiven) {
        return m_map.ReadAdmString(m_country.region, int64_t{m_country.section} + record.name, name, {}, language);
    }
    const char* const known = CZ48WwmReader::GetCountryName(record.country);
    return known && name.Assign(z48PWString(z48PATextRef(known)));
}

bool CAdminTree::FillRegionLocation(TAdminData& country, bool withName, z48PWStringBase* label) const {
    const TCountryRecord& record = m_country.record;
    Reset(country);
    country.size = record.size;
    country.kind = record.value;
    country.areaFlags = record.areaFlags;
    country.flags = TAdminData::kListed;
    country.position = record.place;
    if (withName && !ReadCountryName(country.name, kUsersLanguage)) return false;
    if (!label) return true;
    if (!ReadCountryName(*label, kAllLanguages)) return false;
    // The code follows the names as one more field behind the last "|".
    label->Append(u"|").Append(z48PWString(z48PATextRef(CZ48WwmReader::GetCountryIso3(record.country))));
    return true;
}

bool CAdminTree::FillAdminLocation(uint32_t offset, TAdminData& area, uint32_t& length, bool withName,
                                   z48PWStringBase* allNames) const {
    if (offset == 0) {
        // This is also the lowest offset that ReadRecord accepts, so a step of this length leads
        // from the country to where its areas begin.
        length = m_country.record.headSize;
        return FillRegionLocation(area, withName, nullptr) && (!allNames || ReadCountryName(*allNames, kAllLanguages));
    }
    int64_t name = 0;
    // The order matters: the place of the name is known only once the record has been read and
    // found sound.
    return ReadRecord(offset, area, length, name) &&
           (!withName || m_map.ReadAdmString(m_country.region, name, area.name)) &&
           (!allNames || m_map.ReadAdmString(m_country.region, name, *allNames, {}, kAllLanguages));
}

// Whoever walks the tree by what this accepts gets on with every step, and stays inside the country.
bool CAdminTree::ReadRecord(uint32_t offset, TAdminData& area, uint32_t& length, int64_t& name) const {
    const TCountryRecord& country = m_country.record;
    if (offset < country.headSize || offset >= country.size) return false;
    const int64_t begin = int64_t{m_country.section} + country.begin + offset;
    uint8_t bytes[kLongestHead];
    // May give fewer bytes than asked for near the end. That does no harm as long as the head is
    // complete; otherwise the cursor fails below.
    const int32_t read = m_map.ReadRegionData(m_country.region, begin, bytes, TMapDataTypes::RegionAreaNames);
    if (read <= 0) return false;

    z48PByteCursor from(bytes, static_cast<size_t>(read));
    Reset(area);
    // The way back to the parent: an area at 500 with 120 here has its parent at 380.
    const uint32_t fromParent = from.Read<uint32_t>();
    area.offset = static_cast<int32_t>(offset);
    area.parentRef = static_cast<int32_t>(fromParent);
    area.size = from.Read<uint32_t>();
    area.parentOffset = from.Read<uint32_t>();
    const uint8_t bits = from.Read<uint8_t>();
    area.level = bits & kLevelBits;
    area.flags = (bits & TAdminData::kRecordFlags) | (bits & kIsListed ? TAdminData::kListed : 0);
    // The byte is there only when its bit is set, and everything behind it moves by one.
    if (bits & kHasFlags) area.areaFlags = from.Read<uint8_t>();
    area.position.x = from.Read<int32_t>();
    area.position.y = from.Read<int32_t>();
    const uint32_t nameLength = from.Read<uint16_t>();
    name = begin + static_cast<int64_t>(from.Position());
    // The head and the name together: 24 bytes with flags and a name of 10 make 34.
    length = static_cast<uint32_t>(from.Position()) + nameLength;

    // A distance of 0 would keep a climb on the same record, and one above the offset would wrap
    // below zero. Level 0 belongs to the country. The last subtraction can't wrap, because the
    // offset was found to be below the country's size at the start.
    return from.Ok() && fromParent != 0 && fromParent <= offset && area.level != 0 && area.level < kAdminLevels &&
           length <= area.size && area.size <= country.size - offset;
}

bool CAdminTree::GetAdminPath(uint32_t offset, z48PWStringBase& path, int32_t language) const {
    path.Clear();
    std::array<z48PWString, kAdminLevels> names;
    TAdminData area;
    // Levels must fall with every step, so there are at most four records on the way and no name
    // is overwritten.
    for (uint32_t below = kAdminLevels; offset != 0; offset -= static_cast<uint32_t>(area.parentRef)) {
        uint32_t length = 0;
        int64_t name = 0;
        if (!ReadRecord(offset, area, length, name) || area.level >= below) return false;
        below = area.level;
        if (!m_map.ReadAdmString(m_country.region, name, names[below], {}, language)) return false;
    }
    if (!ReadCountryName(names[0], language)) return false;
    // From the smallest level to the country, with an empty field for each that is missing: a town
    // right below a state gives ";Town;;State;Country". Nothing is appended before all names are
    // read, so the path is still empty after a failure.
    for (uint32_t level = kAdminLevels; level-- > 0;) path.Append(names[level]).Append(level > 0 ? u";" : u"");
    return true;
}
