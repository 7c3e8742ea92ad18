/*
 * Starts the engine on a phone folder with prepared region files and asks its list of maps, its
 * open maps and its readers what they make of them. Tests install, damage or remove files, call
 * Start and open a map by its id through the fixture. Later changes of the files reach the engine
 * through the list, by Reload or DeleteRegion. What is read is compared with the sample map from
 * which the files were written. The last test lets frames, routes and searches read one open map
 * at once and compares the answers with those of a single thread.
 */
#include "Engine/Managers/Scene/SceneMaps.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "Engine/ApiImpl/CommonSettingsImpl.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/src/Common/3DFile.h"
#include "sample/card/SampleCard.h"
#include "sample/map/StoredMap.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/Engine/TestTileView.h"
#include "tests/support/RunTogether.h"
#include "tests/support/Soak.h"
#include "tests/support/map/OpenedMap.h"
#include "tests/support/map/RouteNet.h"

namespace {

class InstalledMaps : public testing::Test {
protected:
    static CSceneMaps& GetMaps() { return z48GetSceneMgr()->GetMaps(); }
    static uint32_t GetShownMap() { return z48GetSceneMgr()->GetCurrentMap()->GetMapId(); }
    // Returns null if the map can't be opened. The engine's open maps hold the object, so ask for
    // it anew after a restart or after its region has been deleted.
    static CQTMapMgr* Open(uint32_t mapId) {
        return GetMaps().GetOpenMaps().CreateMap(mapId) ? GetMaps().GetOpenMaps().GetMap(mapId) : nullptr;
    }

    // The town becomes French, though the map of the world takes it for Swiss. A Swiss map begins so many map units
    // east of its western end.
    RouteNet InstallBothSides(int32_t east) {
        constexpr uint8_t kFrance = 73;
        SampleRegion french = m_town;
        french.country = kFrance;
        EXPECT_TRUE(InstallRegion(m_phone / "", french));
        RouteNet swiss;
        // The second map needs an id of its own. Its area and its districts move by the same
        // distance, so that they still fit together.
        swiss.mapId = m_town.mapId + 1;
        swiss.area.Offset(east, 0);
        for (SampleDistrict& district : swiss.districts) district.centre.x += east;
        swiss.Add({{100, 100}, {200, 100}});
        EXPECT_TRUE(WriteCardFile(m_phone / "Data/Maps/Swiss.cmap", MakeRegionFile(SampleMap(swiss), {.id = 2})));
        return swiss;
    }

    TestPhone m_phone;
    const SampleMap& m_files = OpenedMap::GetSampleMap();
    const SampleRegion& m_town = m_files.region;
};

TEST_F(InstalledMaps, TheTownOfTheCardIsFoundAndOpensWithoutANetwork) {
    // Both starts use the same folder, so the second meets whatever the first has left there.
    for (const char* start : {"first start", "second start"}) {
        SCOPED_TRACE(start);
        ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
        EXPECT_EQ(GetMaps().GetList()->GetRegions().size(), 1u);
        ASSERT_EQ(GetMaps().GetList()->GetMapIdAtPosition(m_town.districts[2].centre), m_town.mapId);
        CQTMapMgr* const map = Open(m_town.mapId);
        ASSERT_TRUE(map);
        for (const auto& [id, tile] : m_files.tiles) EXPECT_TRUE(map->GetTile(id).HasData());
        m_phone.Stop();
    }
}

TEST_F(InstalledMaps, AMapHasItsCountryAndTheSeaOffItsCoast) {
    constexpr uint8_t kFrance = 73;
    SampleRegion region = m_town;
    region.country = kFrance;
    ASSERT_TRUE(InstallRegion(m_phone / "", region));
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    // Places are longitude and latitude in units of 1e-5 degrees: Paris lies at 2.35 east, 48.86
    // north. None of the four is in the town, so it is the country of the region that brings Paris
    // and the bay into its map.
    const std::tuple<const char*, vec2i, bool> cases[] = {
        {"Paris", {235000, 4886000}, true},
        {"Bay of Biscay", {-300000, 4600000}, true},
        {"Stuttgart", {918000, 4878000}, false},
        {"Atlantic", {-3000000, 3000000}, false},
    };
    for (const auto& [name, place, isIn] : cases) {
        EXPECT_EQ(GetMaps().IsPositionInMap(region.mapId, place), isIn) << name;
    }
}

// The map of the world takes a town near a border for one of the next country, whose map is installed, too.
TEST_F(InstalledMaps, ATownBelongsToTheMapThatHoldsIt) {
    // Moved by the width of the town, the Swiss area begins where the town's ends.
    const RouteNet swiss = InstallBothSides(m_town.area.GetWidth());
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);

    const CInstalledMapsList& list = *GetMaps().GetList();
    const vec2i market = m_town.districts[2].centre;
    // The test rests on this answer of the world map: if it named the town's own country, the
    // checks below would prove nothing.
    ASSERT_EQ(z48GetSceneMgr()->GetWorldMap().GetWorldData().GetCountryAtPoint(market, 0), swiss.country);
    EXPECT_TRUE(GetMaps().IsPositionInMap(m_town.mapId, market)) << "it is shown there";
    EXPECT_FALSE(GetMaps().IsPositionInMap(swiss.mapId, market));
    EXPECT_EQ(list.GetEntry(list.GetMapIndexNearPosition(market, 0))->id, m_town.mapId) << "its roads are driven on";

    // A finger moves the map across the border.
    TestMap map(m_phone);
    const vec2i border(swiss.area.minX, market.y);
    // 0.001 degrees are 100 map units, so the view starts just east of the border. Panning to the
    // right then brings the land west of it to the middle.
    map.Show(border.y / 1e5, border.x / 1e5 + 0.001, 90);
    EXPECT_EQ(GetShownMap(), swiss.mapId);
    map->StartPanning(false);
    for (int32_t i = 0; i < 10; ++i) map->Pan(100, 0);
    map->StopPanning();
    EXPECT_EQ(GetShownMap(), m_town.mapId);
}

// A route is drawn on its own map only. Here the Swiss one has the east of the town, too, and comes first there.
TEST_F(InstalledMaps, WhoeverIsGuidedKeepsHisRouteWhereTheNextMapBegins) {
    const z48ApiImpl::CCoordinatesImpl east = TestRouting::TPlace{600, 0}.ToCoordinates();
    // The Swiss area begins 400 map units east of the market, so the place called east lies on
    // both maps.
    const RouteNet swiss = InstallBothSides(m_town.districts[2].centre.x + 400 - m_town.area.minX);
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    TestMap map(m_phone);
    TestRouting routing(m_phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, {0, 0}}), z48Api::KNoError);
    ASSERT_EQ(map.GetPreferences().GetRoutes()->AddRoute(routing.GetRoute(), {}, {}, {}, {}), z48Api::KNoError);
    map.Show(east.GetLatitude(), east.GetLongitude(), 80);
    // The route is already in the view, yet without guidance the Swiss map is chosen.
    EXPECT_EQ(GetShownMap(), swiss.mapId);

    ScriptedGuidance guidance;
    // The guidance refers to the calculated route by its drawing. Once it is set, following must
    // choose the map to which this route belongs.
    guidance.drawing = routing.GetRoute().GetDrawing();
    z48GetSceneMgr()->GetRoutes().SetGuidance(&guidance);
    map->StartFollowingPosition(false, nullptr, -1);
    EXPECT_EQ(GetShownMap(), m_town.mapId);
    // The guidance is a local object, so the engine has to forget its address before the test
    // ends.
    z48GetSceneMgr()->GetRoutes().SetGuidance(nullptr);
}

// What was made of the region file is made again, and no damage of the card keeps the map shut.
TEST_F(InstalledMaps, ADamagedPackageIsReplaced) {
    const std::string path = m_phone / ("Data/Temporary/Tiles/" + std::to_string(m_town.mapId) + "_1.map");
    const std::string whole = m_files.GetPackage();
    // Overwrites up to 512 bytes and keeps the length: from 300 bytes before the end, 300 are
    // replaced.
    const auto spoil = [&](size_t at, char with) {
        std::string bytes = whole;
        return bytes.replace(at, 512, std::string(std::min<size_t>(512, whole.size() - at), with));
    };
    const std::pair<const char*, std::string> cases[] = {
        {"empty", ""},
        {"cut", whole.substr(0, whole.size() / 2)},
        {"zeros", std::string(whole.size(), '\0')},
        {"an erased sector in front", spoil(0, '\xFF')},
        {"an erased sector in the middle", spoil(whole.size() / 2, '\xFF')},
        {"zeros at the end", spoil(whole.size() - 300, '\0')},
    };
    for (const auto& [what, bytes] : cases) {
        SCOPED_TRACE(what);
        // The first pass writes its damaged package before any start, when the folder may not
        // exist yet.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        WriteFile(path, bytes);
        ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
        CQTMapMgr* const map = Open(m_town.mapId);
        ASSERT_TRUE(map);
        EXPECT_TRUE(map->GetMapDBReader().GetStringReader()) << "it has no names";
        m_phone.Stop();
        // Read after Stop and compared byte for byte, so a package that merely opens again is not
        // enough.
        EXPECT_TRUE(ReadFile(path) == whole);
    }
}

TEST_F(InstalledMaps, ARegionFileHasWhatRoutesAndSearchesNeed) {
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    C3DFile file(m_town.mapId);
    ASSERT_TRUE(file.Init(Open(m_town.mapId), nullptr));

    TLinkRoutingData route;
    z48std::vector<TLinkRef> links;
    // A composed link stands for a run of single ones. As many parts must come back as went in,
    // and the last must be the same record.
    for (const SampleMap::ComposedLink& composed : m_files.composed) {
        ASSERT_TRUE(file.ReadLinkRouteData(route, {composed.record, composed.tile}) && route.available);
        ASSERT_TRUE(file.ReadUFComposedData(route.link, links));
        ASSERT_EQ(links.size(), composed.links.size());
        EXPECT_EQ(links.back().record, m_files.linkPlaces[composed.links.back()].record);
    }

    TLinkTmcRecord place;
    EXPECT_FALSE(file.SelectCountry(m_town.country + 1));
    ASSERT_TRUE(file.SelectCountry(m_town.country));
    // A traffic place takes 14 bytes. Records count from 0 but locations from 1, so the last
    // index, placeCount - 1, holds location placeCount, and index placeCount is past the end.
    const auto placeCount = static_cast<uint32_t>(m_files.trafficPlaces.size() / 14);
    ASSERT_TRUE(file.ReadTmcRecord(placeCount - 1, place));
    EXPECT_EQ(place.location, placeCount);
    EXPECT_FALSE(file.ReadTmcRecord(placeCount, place));

    TNearestArea area;
    const std::atomic<bool> goesOn = false;
    ASSERT_TRUE(file.FindNearestArea(file.ToMapRelative(m_town.districts[2].centre), area, goesOn, false));
    // The lowest byte of the key is the country, and the map's id stands above it.
    EXPECT_EQ(area.regionKey, m_town.mapId << 8 | m_town.country);
}

TEST_F(InstalledMaps, ACountryHasATreeOfAllItsDistricts) {
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    IReader& map = *Open(m_town.mapId);
    const auto text = [](const z48PWStringBase& from) { return std::u16string(from.c_str()); };
    TAdminData country, area;
    z48PWString names;
    ASSERT_TRUE(map.ReadRegionCountry(0, country, true, &names));
    EXPECT_EQ(text(country.name), u"Schweiz");
    EXPECT_EQ(text(names), u"Schweiz|Suisse|CHE");
    EXPECT_EQ(map.GetRegionOfAdmin(country), m_town.country);
    EXPECT_FALSE(map.ReadRegionCountry(1, area, false, nullptr));

    // Each record is followed by that of its first part, or of whatever comes next.
    uint32_t offset = 0, length = 0, entry = 1;
    const uint8_t row = country.GetCountryRow();
    // The country's record lies at 0. Its length, written to offset, is where the first district
    // begins; from there the loop goes from record to record by their lengths.
    ASSERT_TRUE(map.ReadAdminRecord(row, 0, area, offset, false, nullptr));
    for (; offset < country.size; offset += length) {
        ASSERT_TRUE(map.ReadAdminRecord(row, offset, area, length, true, &names));
        // An offset that the sample map doesn't know gives an index past the end, for which at()
        // throws and so fails the test.
        const auto index = std::ranges::find(m_files.treeOffsets, offset) - m_files.treeOffsets.begin();
        const SampleDistrict& district = m_town.districts.at(index);
        EXPECT_EQ(text(area.name), district.name.german);
        EXPECT_TRUE(text(names).ends_with(district.name.french));
        EXPECT_EQ(area.position, district.centre);
        EXPECT_EQ(area.country, country.country);
        // Despite its name this field holds the running number of the record, with 1 for the first
        // district.
        EXPECT_EQ(area.parentOffset, entry++);
        // parentRef is the distance back to the parent's record: a district at 300 whose parent
        // lies at 120 has 180. One without a parent points back to the country at 0.
        EXPECT_EQ(offset - area.parentRef, district.parent < 0 ? 0 : m_files.treeOffsets[district.parent]);
        EXPECT_EQ(area.flags, district.level >= SampleDistrict::Municipality);
        EXPECT_EQ(area.areaFlags, district.level == SampleDistrict::Municipality ? SampleMap::kMunicipalityFlags : 0);

        // Climbs from the district to the topmost one and puts each name at its level, with the
        // country at 0. A level without a district stays empty, but its semicolon remains in the
        // path.
        std::u16string levels[5] = {u"Schweiz"};
        for (auto i = index; i >= 0; i = m_town.districts[i].parent) {
            levels[GetAdminLevel(m_town.districts[i].level)] = m_town.districts[i].name.german;
        }
        ASSERT_TRUE(map.GetAdminPath(row, offset, names, 0));
        EXPECT_EQ(text(names), levels[4] + u";" + levels[3] + u";" + levels[2] + u";" + levels[1] + u";" + levels[0]);
    }
    EXPECT_EQ(entry, m_town.districts.size() + 1);
    // These lie inside the country's record, inside the first district's, just past the end and
    // far beyond. None is the start of a record, so each must be refused.
    for (const uint32_t wrong : {1u, m_files.treeOffsets[0] + 1, country.size, UINT32_MAX}) {
        EXPECT_FALSE(map.ReadAdminRecord(row, wrong, area, length, true, nullptr)) << wrong;
    }

    uint32_t entries = 0;
    EXPECT_EQ(map.GetLsdGroupIndex(0, row, entries), 0);
    // The index counts the country along with its districts, and entry has reached the same
    // number.
    EXPECT_EQ(entries, entry);
    EXPECT_EQ(map.GetLsdGroupIndex(7, row, entries), -1);
}

TEST_F(InstalledMaps, AnOpenMapFollowsItsRegionFiles) {
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    CQTMapMgr* map = Open(m_town.mapId);
    ASSERT_TRUE(map);
    const TTileId town = m_files.linkPlaces[0].tile;
    const auto countLocationFiles = [&] {
        EXPECT_TRUE(map->GetLocationFiles()->Load(m_town.country, nullptr));
        return map->GetLocationFiles()->GetCount();
    };
    EXPECT_TRUE(map->GetTile(town).HasData());
    EXPECT_EQ(countLocationFiles(), 1);

    // Nobody goes on driving or searching on a map without roads. It can be opened again for what the server has.
    ASSERT_TRUE(GetMaps().GetList()->DeleteRegion(0));
    ASSERT_FALSE(GetMaps().GetOpenMaps().GetMap(m_town.mapId));
    // Deleting the region has closed the map, so the old pointer must be replaced. A map without
    // its region file still opens; its tiles count as not arrived.
    ASSERT_TRUE(map = Open(m_town.mapId));
    EXPECT_EQ(map->GetTile(town).state, CQTMapLoader::ETileState::NotArrived);
    EXPECT_EQ(countLocationFiles(), 0);

    ASSERT_TRUE(InstallRegion(m_phone / "", m_town));
    // The reload must reach the map that is already open, so the pointer is kept and not asked for
    // again.
    ASSERT_TRUE(GetMaps().GetList()->Reload(true));
    EXPECT_TRUE(map->GetTile(town).HasData());
    EXPECT_EQ(countLocationFiles(), 1);
}

TEST_F(InstalledMaps, TheFirstOneIsShownAsSoonAsItIsThere) {
    // The phone comes with the town installed. It is removed before Start, so that the view begins
    // without a map and has to take up the new one by itself.
    std::filesystem::remove(m_phone / kInstalledRegion);
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    TestMap map(m_phone);
    ASSERT_FALSE(z48GetCurrentMap());
    ASSERT_TRUE(InstallRegion(m_phone / "", m_town));
    ASSERT_TRUE(GetMaps().GetList()->Reload(true));
    map.Settle();
    EXPECT_TRUE(z48GetCurrentMap());
}

// The threads of the engine at their work. Each reads item after item and makes one number of what it learns: 0 while a
// tile is not there. The map has two region files without the finest tiles, which lie in the folder of tiles.
class Readers {
public:
    enum EWork { Frame, Route, FirstSearch, SecondSearch, kWorks };

    Readers(CQTMapMgr& map, const SampleMap& files) : m_map(map), m_files(files) { m_file.Init(&map, nullptr); }

    size_t GetCount() const { return m_files.linkPlaces.size(); }
    size_t Read(size_t work, size_t item) {
        if (work == Frame) return ShowTile(m_files.linkPlaces[item].tile);
        return work == Route ? ReadRoute(item) : Search(item, work == FirstSearch ? 0 : 1);
    }
    // Belongs on the thread that has been reading, after its last item: it releases what the
    // reader keeps for that thread and takes back the AttachThread made at its beginning.
    void EndThread() {
        m_file.ReleaseThread();
        m_map.AttachThread(50, 10, false);
    }

private:
    size_t ShowTile(TTileId tile) {
        m_view.visible = m_files.GetTileRect(tile);
        // One unit less on each side keeps the neighbouring tiles out of the view.
        m_view.visible.Deflate(1, 1);
        bool complete = false;
        m_map.Culling(m_view, m_tiles, complete);
        // Starts at 1, so that a complete tile without links differs from 0, the sign of a missing
        // one.
        size_t sum = 1;
        for (const TVisibleLinks::TList& links : m_map.GetVisibleLinks().all) {
            for (const TVisibleLinks::TEntry& entry : links) sum += entry.link->record * entry.link->GetPoints().size();
        }
        return complete ? sum : 0;
    }

    size_t ReadRoute(size_t item) {
        const SampleMap::LinkPlace& place = m_files.linkPlaces[item];
        const SampleMap::ComposedLink& composed = m_files.composed[item % m_files.composed.size()];
        TLinkRoutingData link, stretch;
        z48std::vector<TLinkRef> parts;
        // The composed stretches must be readable at any time, so a failure here is an error. The
        // single link below may lie in a tile that is away just now, which gives 0.
        EXPECT_TRUE(m_file.ReadLinkRouteData(stretch, {composed.record, composed.tile}) &&
                    m_file.ReadUFComposedData(stretch.link, parts));
        if (!m_file.ReadLinkRouteData(link, {place.record, place.tile}) || !link.available) return 0;
        return 1 + link.length + 31 * link.connections[0].link.record + 37 * stretch.length + 41 * parts.size();
    }

    // In one of the location files.
    size_t Search(size_t item, int32_t file) {
        IMapLocationFiles& files = *m_map.GetLocationFiles();
        // Two threads search the same map with different files selected. The choice of one must
        // not reach the other; the region of the selected sections goes into the number and would
        // give it away.
        EXPECT_TRUE(files.Load(IMapLocationFiles::kAnyCountry, nullptr) && files.Select(file));
        const SampleMap::LinkPlace& place = m_files.linkPlaces[item];
        TLinkAllData link;
        if (m_file.ReadLinkDraw({place.record, place.tile}, kRLT_NAMETEXT, link) != IReader::Success) return 0;
        z48PWString word(link.name);
        CMapDB::NormalizeName(word, false);
        // The number takes in the range of index entries for the first two letters of the
        // normalized name.
        TLocIndexRange entries;
        m_file.SearchLocIndexTable(word.Left(2), entries, false, false);
        return 1 + std::hash<std::u16string_view>()(word) + 31 * static_cast<size_t>(entries.first) +
               37 * static_cast<size_t>(entries.last) + files.GetSections().region;
    }

    CQTMapMgr& m_map;
    const SampleMap& m_files;
    C3DFile m_file{m_map.GetMapId()};
    // The view and the tiles have no lock, because ShowTile alone uses them and a single thread
    // shows frames.
    TestMapView m_view;
    TestTileView m_tiles;
};

TEST_F(InstalledMaps, ConcurrentFrameRouteAndSearchesGetTheSameAnswersWhileTilesComeAndGo) {
    // The region files get the tiles of all levels but the finest. The finest are stored one by
    // one later and can go again.
    RegionFileOptions coarse;
    std::vector<TTileId> finest;
    for (const auto& [id, tile] : m_files.tiles) {
        (id.GetLevel() == SampleMap::kFinestLevel ? finest : coarse.tiles).push_back(id);
    }
    for (const char* name : {kInstalledRegion, "Data/Maps/Second.cmap"}) {
        WriteFile(m_phone / name, MakeRegionFile(m_files, coarse));
    }
    ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
    z48GetEngine()->GetCommonSettings().SetTilesAutoCleanup(true);
    CQTMapMgr* const map = Open(m_town.mapId);
    ASSERT_TRUE(map);
    // Stores the tile if it is missing and tells whether it was, so that the true answers count
    // the tiles that had gone.
    const auto fetch = [&](TTileId tile) {
        if (map->IsTileAvailable(tile)) return false;
        EXPECT_TRUE(StoreTile(map->GetMapDBReader(), tile, m_files.GetTileBytes(tile), 1000));
        return true;
    };
    std::ranges::for_each(finest, fetch);

    Readers readers(*map, m_files);
    // The right answers, read while no other thread is at work. A 0 would later pass for a missing
    // tile, so none is allowed here.
    std::array<std::vector<size_t>, Readers::kWorks> alone;
    for (size_t work = 0; work < alone.size(); ++work) {
        for (size_t item = 0; item < readers.GetCount(); ++item) alone[work].push_back(readers.Read(work, item));
        ASSERT_EQ(std::ranges::count(alone[work], 0u), 0);
    }

    // nextWork starts behind Frame: the engine's thread takes the frames, and the others draw
    // Route, FirstSearch and SecondSearch from the counter.
    std::atomic<size_t> wrong = 0, answers = 0, nextWork = Readers::Route;
    const auto check = [&](size_t work, size_t item) {
        const size_t answer = readers.Read(work, item);
        // A missing tile is no mistake, but an answer that differs from the one read alone is.
        wrong += answer != 0 && answer != alone[work][item];
        answers += answer != 0;
        return answer;
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(GetSoakSeconds(2));
    // A plain number will do, as the frame thread alone adds to it and it is read after the
    // threads have finished.
    size_t fetched = 0;
    RunTogether(Readers::kWorks, [&] {
        const size_t work = z48Platform::IsEngineThread() ? size_t{Readers::Frame} : nextWork++;
        if (work != Readers::Frame) map->AttachThread(80, 10, true);
        for (size_t item = 0; std::chrono::steady_clock::now() < end; item = (item + 13) % readers.GetCount()) {
            const bool isThere = check(work, item) != 0;
            if (work != Readers::Frame) continue;
            fetched += fetch(m_files.linkPlaces[item].tile);
            // A tile that was missing has just been fetched, so a second 0 is wrong. This holds
            // because MakeRoom is called later in the pass, on this same thread.
            wrong += !isThere && check(work, item) == 0;
            z48PMutexLock lock(z48GetSceneMgr()->GetMutex());
            GetMaps().GetTilesFolder().MakeRoom(true);
        }
        if (work != Readers::Frame) readers.EndThread();
    });
    EXPECT_EQ(wrong, 0u) << "of " << answers;
    // Had no tile gone, equal answers would say nothing about tiles that come and go.
    EXPECT_GT(fetched, 0u) << "no tile has gone";
    RecordProperty("answers", std::to_string(answers));
    RecordProperty("fetched", std::to_string(fetched));
}

}  // namespace
