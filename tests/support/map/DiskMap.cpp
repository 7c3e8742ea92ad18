/*
 * Sets up a map database and a tile store that work on one folder, and lets a test reopen the
 * store and read tiles back. The constructor starts the database first, because the store needs
 * its zone layout, and ends with Reopen. A step that fails there aborts the process.
 */
#include "tests/support/map/DiskMap.h"

DiskMap::DiskMap(const std::string& folderPath, const SampleMap& ofFiles)
    : files(ofFiles), folder(onlineMode), store(folder), database(*this, ofFiles.ReadBaseValues()) {
    folder.SetPath(z48PWString(folderPath.c_str()));
    m_stream.Resize(50);
    if (!database.Init_Offbrd(files.region.mapId, {}) || !store.SetMapLoader(this, database.GetZoneLayout())) {
        std::abort();
    }
    database.AttachCaches(&m_stream, nullptr, &store);
    Reopen();
}

void DiskMap::Reopen(const std::vector<std::string>& regionPaths, uint32_t version) {
    TTilesDiskCache::TRegions regions;
    for (const std::string& path : regionPaths) {
        regions.push_back(std::make_shared<CRegionFile>());
        // A file that is not valid keeps its place in the list as a null pointer.
        if (regions.back()->Open(z48PWString(path.c_str())) != CRegionFile::EForm::Valid) regions.back().reset();
    }
    z48PMutexLock lock(m_lock);
    if (!store.Open(files.region.mapId, version, std::move(regions))) std::abort();
}

// A tile begins with its own size in four bytes, which counts them too: the second read starts at
// 0 again and takes it all. "?" means that the size was there but the rest was not.
std::string DiskMap::ReadTile(TTileId tile) {
    uint32_t size = 0;
    std::string bytes;
    const auto read = [&](void* to, size_t count) {
        return database.ReadMapData_Offbrd(tile, 0, {static_cast<uint8_t*>(to), count}, TMapDataTypes::Tile) ==
               static_cast<int64_t>(count);
    };
    z48PMutexLock lock(m_lock);  // the tile may go between the two
    if (!read(&size, sizeof size)) return {};
    bytes.resize(size);
    return read(bytes.data(), size) ? bytes : "?";
}
