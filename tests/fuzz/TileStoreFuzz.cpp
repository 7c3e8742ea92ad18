// A zone's file of tiles and a region file with any insides: tiles are read from both and added, and what the region
// tells is taken up. The first two bytes tell how long the zone's file is; the region follows without its header. Check
// bytes are made right, or nothing would get past them.
#include <cstring>

#include "Engine/MapRes/Data/InstalledRegion.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/IO/ByteCursor.h"
#include "tests/fuzz/FuzzScene.h"

namespace {

constexpr uint32_t kMap = 7;

char GetCheckByte(const std::string& bytes) {
    char check = 0;
    for (const char byte : bytes) check = static_cast<char>(check ^ byte);
    return check;
}

std::string MakeRegionFile(std::span<const uint8_t> bytes) {
    constexpr size_t kDescriptor = 32;
    std::string content(bytes.begin(), bytes.end());
    if (content.size() > kDescriptor) content[kDescriptor] = GetCheckByte(content.substr(0, kDescriptor));
    std::string header(TContentHeader::kSignature.begin(), TContentHeader::kSignature.end());
    header.resize(TContentHeader::kSize);
    header[4] = TContentHeader::kMap;
    header[20] = 5;  // the format
    const uint32_t size = static_cast<uint32_t>(content.size());
    std::memcpy(&header[28], &size, sizeof size);
    header.back() = GetCheckByte(header);
    return header + content;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const MemoryFolder files;
    const std::string folderPath = files.Path();
    z48PByteCursor from(data, size);
    const std::span<const uint8_t> zoneFile = from.ReadBytes(from.Read<uint16_t>());
    if (!from.Ok()) return 0;
    files.Write("7_0.dat1", std::string(zoneFile.begin(), zoneFile.end()));
    files.Write("region.cmap", MakeRegionFile(from.ReadBytes(from.Remaining())));

    FuzzOnlineMode onlineMode;
    CTempTilesFolder folder(onlineMode);
    folder.SetPath(z48PWString(folderPath.c_str()));
    TRegion region;
    region.file = std::make_shared<CRegionFile>();
    if (region.file->Open(z48PWString((folderPath + "region.cmap").c_str())) == CRegionFile::EForm::Valid) {
        region.Load();
        TTilesDiskCache::SaveRegionLevel0_Data(folder, *region.file);
    }
    TZoneLayout layout;
    layout.Init(6);
    {
        TTilesDiskCache cache(folder);
        cache.SetMapLoader(nullptr, layout);
        if (!cache.Open(kMap, region.file->GetDescriptor().mapVersion, {region.file})) return 0;
        uint8_t tile[9] = {sizeof tile};
        for (uint32_t index = 0; index < 21; ++index) {
            const TZoneLayout::TPlace place{TTileId(0, 0, 0), index};
            const TTileId id = layout.GetTileId(place.zone, index);
            if (const TFilePart part = cache.GetTileDataInfo(place)) {
                if (part.begin < 0 || part.begin > part.end) __builtin_trap();
            }
            tile[4] = static_cast<uint8_t>(id.GetColumn());
            tile[6] = static_cast<uint8_t>(id.GetRow());
            tile[8] = static_cast<uint8_t>(id.GetLevel());
            if (!cache.PrepareTileWrite(place) || !cache.AddTileData(place, tile, true, false)) __builtin_trap();
            if (!cache.IsTileCached(place)) __builtin_trap();
        }
    }
    files.Clear();
    return 0;
}
