// A zone's file of tiles and a region file with any insides: tiles are read from both and added, and what the region
// tells is taken up. The first two bytes tell how long the zone's file is; the region follows without its header. Check
// bytes are made right, or nothing would get past them.
#include <stdlib.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "Engine/MapRes/InstalledRegion.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/ByteCursor.h"

namespace {

class CNoOnlineMode final : public IOnlineMode {
public:
    bool IsConnectionAllowed() const override { return false; }
    int64_t GetTilesLimit() const override { return 0; }
    bool MayDeleteTiles() const override { return true; }
    void EndOnlineMode() override {}
    void NotifyOnlineModeFailed(TFailure) override {}
};

// In memory.
struct Folder {
    Folder() {
        if (!mkdtemp(path)) abort();
    }
    ~Folder() { std::filesystem::remove_all(path); }
    char path[24] = "/dev/shm/tilesXXXXXX";
};

void WriteBytes(const std::string& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}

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
    static const Folder files;
    const std::string folderPath = std::string(files.path) + '/';
    z48PByteCursor from(data, size);
    const std::span<const uint8_t> zoneFile = from.ReadBytes(from.Read<uint16_t>());
    if (!from.Ok()) return 0;
    WriteBytes(folderPath + "7_0.dat1", std::string(zoneFile.begin(), zoneFile.end()));
    WriteBytes(folderPath + "region.cmap", MakeRegionFile(from.ReadBytes(from.Remaining())));

    CNoOnlineMode onlineMode;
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
    for (const auto& file : std::filesystem::directory_iterator(folderPath)) std::filesystem::remove(file);
    return 0;
}
