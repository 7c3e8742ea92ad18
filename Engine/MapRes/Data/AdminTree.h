// The administrative areas of one installed country, as the search walks them.
//
// They follow the head of the country's record in its region file, each before its parts, and are known by their
// offsets from that record's beginning. The country itself is the area at offset 0. Any other one is
//
//     u32  offset from its parent's record     u8   level in bits 0 to 2; bit 3: it is listed; bits 4 and 5: flags;
//     u32  size, with its parts                     bit 6: a byte of further flags follows
//     u32  entry in the table of ranges        i32  x, y
//                                              u16  length of its name, and the name
//
// Callers hold the scene's lock.
#pragma once

#include "Engine/MapRes/Data/InstalledRegion.h"

class CMapDB;
struct TAdminData;

// A country of the installed regions, and where its areas lie.
struct TInstalledCountry {
    uint32_t region = 0;   // among the files
    uint32_t section = 0;  // where that of the countries begins in the file
    TCountryRecord record;
};

class CAdminTree {
public:
    CAdminTree(CMapDB& map, const TInstalledCountry& country) : m_map(map), m_country(country) {}

    // The label is all its names and its three letters, parted by "|".
    bool FillRegionLocation(TAdminData& country, bool withName, z48PWStringBase* label) const;
    // The length is that of the area's own record, behind which its first part begins. The second text becomes all its
    // names, parted by "|". False where no sound record begins.
    bool FillAdminLocation(uint32_t offset, TAdminData& area, uint32_t& length, bool withName,
                           z48PWStringBase* allNames) const;
    // The names on five levels from the lowest up to the country, parted by ";". Those that the area lacks are empty.
    bool GetAdminPath(uint32_t offset, z48PWStringBase& path, int32_t language) const;

private:
    // Answers where the name lies in the file, too.
    bool ReadRecord(uint32_t offset, TAdminData& area, uint32_t& length, int64_t& name) const;
    bool ReadCountryName(z48PWStringBase& name, int32_t language) const;
    void Reset(TAdminData& area) const;

    CMapDB& m_map;
    TInstalledCountry m_country;
};
