// A file with a piece of a map for use without a network ("*.cmap"): its tiles, the countries that it touches and what
// the search needs.
//
// The tile store and the list of installed maps share the object. What has been opened stays readable when the file
// leaves the list. Callers hold the scene's lock, or are the only ones who know the file.
#pragma once

#include <array>
#include <memory>

#include "Engine/Utils/ContentHeader.h"
#include "Engine/Utils/TileStore.h"
#include "Platform/IO/FileStream.h"

class CRegionFile : public z48PHeapObject {
public:
    // Where the package with which the map is opened begins, as it is kept in the folder of tiles: its flags, then two
    // more fields, then the blocks.
    static constexpr uint32_t kPackage = 107;
    static constexpr uint32_t kPackageBlocks = kPackage + 7;

    enum class EForm : uint8_t {
        Valid,
        Unreadable,   // now: the card may be gone
        Damaged,      // beyond use
        OtherFormat,  // too old or too new
        BadCheck,     // the descriptor was changed
        NotForUs,     // no map, or enciphered
    };
    EForm Open(z48PWTextRef path);
    const z48PWString& GetPath() const { return m_path; }
    const TContentHeader& GetHeader() const { return m_header; }

    // Places are counted from the beginning of the file.
    struct TDescriptor {
        uint32_t zoneTable = 0;
        uint32_t mapId = 0;
        uint32_t mapVersion = 0;
        uint32_t locationTable = 0;  // of the files for the location search
        uint32_t keyedRecords = 0;
        uint32_t countries = 0;
        uint32_t countriesEnd = 0;  // places of traffic messages follow
        uint32_t locationArea = 0;
    };
    const TDescriptor& GetDescriptor() const { return m_descriptor; }

    // A part of it could not be decoded: the user may fetch the file again.
    bool IsDamaged() const { return m_isDamaged; }
    void SetDamaged() { m_isDamaged = true; }

    // The whole file, which is opened when need be. None when that fails.
    TFilePart GetPart();
    void Close() { m_file.Close(); }

    // As many as there are, up to that number.
    z48std::vector<uint8_t> ReadBytes(int64_t begin, uint64_t count, CCachedFileStream* chunks = nullptr);
    // As it is kept in the folder of tiles. Empty when it cannot be read.
    z48std::vector<uint8_t> ReadPackage();
    // Of what stands behind its size: the map's own info in the package, and that of the area that the file covers.
    // Empty when it cannot be read.
    enum class EBlock : uint8_t { MapInfo = 2, AreaInfo = 7 };
    z48std::vector<uint8_t> ReadBlock(EBlock block);

    // Where the table of a zone's tiles lies.
    struct TZone {
        uint32_t key = 0;
        uint32_t table = 0;
    };
    bool ReadZones(z48std::vector<TZone>& zones);

    // Where the tiles of the zone lie, 0 for those that are not here.
    bool ReadZone(uint32_t table, z48std::vector<uint32_t>& tiles, uint32_t tileCount,
                  CCachedFileStream* chunks = nullptr);

private:
    EForm ReadHeader();
    EForm ReadDescriptor();

    z48PWString m_path;
    TContentHeader m_header;
    TDescriptor m_descriptor;
    int64_t m_end = 0;
    bool m_isDamaged = false;
    z48PBinFile m_file;
    const uint64_t m_number = TFilePart::NewNumber();
};
