/*
 * Keeps the squares of the flat world map in step with the camera, the current map and the open
 * database. Init opens one of two files as m_reader. Culling then marks the squares that the
 * view's box touches, takes new ones from m_pool and loads them, and the label methods look them
 * up by index. The view's list stays sorted by index, since each search in it is a binary one. A
 * square's key joins its index, level, map and opening count, so that a change of map or database
 * shows as a different key.
 */
#include "Engine/MapRes/WorldMap/WorldData.h"

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/QTMap/Data/MapInfo.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/MemStream.h"

namespace {

// Empty when the file is not there.
z48PWString FindResource(const z48PWString& folder, const char16_t* name) {
    z48PWString path = folder + u"Data/Res/" + name;
    return !folder.IsEmpty() && z48PSystem::FindFirstFile(path) ? path : z48PWString();
}

bool HasUsableGrid(const CZ48WwmReader& reader) {
    // CWorldGrid divides by the side, so each level is checked before a grid is made from it; a
    // side of 0 must not get that far.
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        if (!CWorldGrid::IsSideUsable(reader.GetSquareSize(level))) return false;
    }
    return true;
}

// The square, or where it belongs.
auto FindPlace(TWorldView& view, uint32_t index) {
    // This is the first square whose index is not below the wanted one. Among 3, 7 and 9, asking
    // for 7 finds it, 8 gives the place of 9, and 10 gives the end. Callers must therefore test
    // for the end and compare the index before they use the square.
    return std::partition_point(view.squares.begin(), view.squares.end(),
                                [index](const CVisibleSquare& square) { return square.GetIndex() < index; });
}

}  // namespace

// ---- The database

bool CWorldData::Init() {
    m_scene.RemoveWorldLabels();
    m_clipsToLands = z48Platform::GetEdition().clipsPicturesToLands;
    m_reader.reset();
    m_countries.Close();
    // Counted even if no file opens below. Squares of the earlier file then no longer match
    // MakeKey, and DropOutdatedSquares removes them from a view when it is next culled.
    ++m_opening;

    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Primary);
    Z48_LOG_UNLESS(!folder.IsEmpty(), "Path to world map is empty!");
    const z48PWString full = FindResource(folder, u"WWM.mmd"), small = FindResource(folder, u"WWM_LQ.mmd");
    if (!Z48_LOG_UNLESS(!full.IsEmpty() || !small.IsEmpty(), "Opening world map file failed!")) return false;

    // The full file is tried first, and its reader reports an error only when there is no smaller
    // file to fall back on.
    const bool hasFull = !full.IsEmpty() && OpenDatabase(full, small.IsEmpty());
    m_isLowQuality = !hasFull && !small.IsEmpty() && OpenDatabase(small, true);
    if (!m_reader) return false;
    // The overlay belongs to the reader, so a new reader needs it attached again.
    AttachMapOverlay(m_scene.GetCurrentMapOverlay());
    return true;
}

bool CWorldData::Reopen() {
    // Only the active view is emptied here. The squares of other views are recognised later by the
    // old opening count in their keys.
    ReleaseAll();
    return Init();
}

bool CWorldData::CanOpen(z48PWTextRef path) {
    // Works on a reader and a finder of its own, with the same checks as OpenDatabase, so the
    // database in use is not touched.
    CZ48WwmReader reader;
    return reader.Open(path) && HasUsableGrid(reader) &&
           CCountryFinder().Open(std::make_unique<z48PBinFile>(path, z48PBinFile::ReadOnly));
}

bool CWorldData::OpenDatabase(z48PWTextRef path, bool isLastAttempt) {
    auto reader = std::make_unique<CZ48WwmReader>(&m_scene);
    if (!reader->Open(path)) {
        if (isLastAttempt) reader->ReportError(true);
        return false;
    }
    const bool isUsable =
        HasUsableGrid(*reader) && m_countries.Open(std::make_unique<z48PBinFile>(path, z48PBinFile::ReadOnly));
    if (!Z48_LOG_UNLESS(isUsable, "Opening world map file failed!")) return false;
    // The reader is handed over only after the grid and the countries have passed. A null m_reader
    // thus means that there is no usable database, which is what Init and GetView test.
    m_reader = std::move(reader);
    return true;
}

TWorldView* CWorldData::GetView() const {
    // Whoever gets a view from here may use m_reader without testing it.
    return m_reader ? m_scene.GetView() : nullptr;
}

bool CWorldData::ReadAllCities(z48std::vector<TWorldLabel>& cities) {
    if (!m_reader) return false;
    m_reader->SetLanguage(m_scene.GetLanguage());
    // Cities are added one by one as they are read, so the list may hold some of them even when
    // the result is false. CWorldMap::RebuildGlobeLabels makes use of such a partial list.
    return m_reader->ReadAllCities([&cities](const CZ48WWmInfo::TNodeRecord& city, const z48PWString& name) {
        cities.push_back(
            {.position = city.position, .name = name, .isCapital = true, .populationClass = city.GetPopulationClass()});
    });
}

// ---- The current map

void CWorldData::UpdateMapSquares() {
    m_scene.RemoveWorldLabels();
    // Reset before the early return: without a current map the lists keep their old squares, and
    // only the -1 makes GetSquareMapId ignore them.
    m_detailedMapId = -1;
    const CZ48MapInfo* map = m_scene.GetCurrentMapInfo();
    if (!map) return;
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        z48std::vector<uint16_t>& squares = m_detailedSquares[level];
        squares.clear();
        // A map may list fewer levels than the database has; the remaining ones stay empty.
        if (level < map->detailedSquares.size()) squares = map->detailedSquares[level];
        // GetSquareMapId searches these lists by halves and needs them ascending.
        std::sort(squares.begin(), squares.end());
    }
    m_detailedMapId = static_cast<int32_t>(map->mapId);
}

bool CWorldData::AttachMapOverlay(std::span<const uint8_t> overlay) {
    if (!m_reader) return false;
    z48PBinMem stream(overlay.data(), static_cast<uint32_t>(overlay.size()));
    return m_reader->OpenOverlayStream(stream);
}

void CWorldData::DetachMapOverlay() {
    if (m_reader) m_reader->OpenOverlayFile(nullptr);
}

int32_t CWorldData::GetSquareMapId(uint32_t index, uint32_t level) const {
    if (m_detailedMapId == -1) return -1;
    // The only level of such a database is as fine as the second one of a map.
    const z48std::vector<uint16_t>& squares = m_detailedSquares[HasSingleLevel() ? 1 : level];
    const bool isDetailed = std::binary_search(squares.begin(), squares.end(), index);
    // Hiding or showing the map areas changes this number and with it the key, so the next Culling
    // replaces the squares concerned.
    return isDetailed && m_scene.AreMapAreasShown() ? m_detailedMapId : -1;
}

// ---- Countries

bool CWorldData::GetCountryIso3At(const vec2i& point, z48PWStringBase& code, int32_t tolerance) {
    const int32_t country = GetCountryAtPoint(point, tolerance);
    // -1 has to be caught before the cast, which would turn it into row 255.
    if (country < 0) return false;
    code = z48PWString(z48PATextRef(CZ48WwmReader::GetCountryIso3(static_cast<uint8_t>(country))));
    return true;
}

bool CWorldData::GetCountryNameAt(const vec2i& point, z48PWStringBase& name) {
    const int32_t country = GetCountryAtPoint(point, 0);
    if (country >= 0) CZ48WwmReader::GetCountryDisplayName(static_cast<uint8_t>(country), name);
    return country >= 0;
}

bool CWorldData::GetCountryNameByIso3(z48PWTextRef code, z48PWStringBase& name) {
    const int32_t country = CZ48WwmReader::FindCountryByIso3(z48PAString(code));
    if (country >= 0) CZ48WwmReader::GetCountryDisplayName(static_cast<uint8_t>(country), name);
    return country >= 0;
}

// ---- The squares of the view

void CWorldData::SetLevel(uint32_t level) {
    TWorldView* const view = GetView();
    if (!view) return;
    // A database with a single level turns any request into 0; otherwise a level that is too high
    // becomes the last one.
    level = HasSingleLevel() ? 0 : std::min(level, kWwmLevels - 1);
    if (level == view->level) return;
    // An index means another place in the grid of another level, so no square may stay in the list
    // when the level changes.
    ReleaseAll();
    view->level = level;
    m_scene.RemoveWorldLabels();
}

void CWorldData::ReleaseAll() {
    // The scene is asked directly, not through GetView, so that squares are let go even while no
    // database is open. The list is emptied before the pool is swept, as it must give up its
    // squares first.
    if (TWorldView* const view = m_scene.GetView()) view->squares.clear();
    m_pool.Sweep();
}

CVisibleSquare* CWorldData::FindVisibleSquare(uint32_t index) const {
    TWorldView* const view = GetView();
    if (!view) return nullptr;
    const auto place = FindPlace(*view, index);
    // The pointer leads into the view's list, which Culling inserts into and erases from, so it
    // must not be kept beyond that.
    return place != view->squares.end() && place->GetIndex() == index ? &*place : nullptr;
}

void CWorldData::Culling(const TWorldSight& sight) {
    TWorldView* const view = GetView();
    if (!view) return;
    SetLevel(view->level);  // the database may have fewer levels than the view knows
    view->bounds = sight.bounds;
    // Stored in the view because Render has to make the same choice as the loading below: lands in
    // plain colour when the camera is lower than texturesFrom or the database asks for it,
    // pictures otherwise.
    view->isPlain = sight.height < sight.texturesFrom || m_reader->GetHeader().flags & TWwmHeader::PlainLands;

    // This must precede the collecting, because GetSquare reuses a square with the right index
    // without looking at the rest of its key.
    DropOutdatedSquares(*view);
    // A failure is logged and goes no further; squares that got a copy before it are still loaded
    // and drawn.
    Z48_LOG_UNLESS(z48PTryStep([&] { CollectVisibleSquares(*view); }), "Error processing world visible tiles");
    // CollectVisibleSquares has cleared all marks and set them anew, so a square without a copy
    // has left the box.
    std::erase_if(view->squares, [](const CVisibleSquare& square) { return !square.HasCopies(); });
    m_pool.Sweep();

    // Where pictures cover whole squares the lands are not needed, but the finest level will soon want them.
    const CSquareData::TWanted wanted = {.lands = view->isPlain || m_clipsToLands || view->level == 0,
                                         .waters = !m_scene.IsSatelliteShown()};
    for (CVisibleSquare& square : view->squares) {
        // The first square that can't be loaded ends the loop, and those after it are neither
        // loaded nor updated in this pass.
        if (!square.GetData().Load(*m_reader, wanted)) Z48_RAISE(excFileAccess, 0);
        // Finer pictures wait until the camera rests, and are considered only where pictures cover
        // whole squares.
        if (sight.isAtRest && !view->isPlain && !m_clipsToLands) SharpenIfLarge(square.GetData());
        square.UpdateVisibility(m_scene);
    }
}

TSquareKey CWorldData::MakeKey(const TWorldView& view, uint32_t index) const {
    return {index, view.level, GetSquareMapId(index, view.level), m_opening};
}

// Those that another map or another database has to give now. Their labels would pass for those of their successors.
void CWorldData::DropOutdatedSquares(TWorldView& view) {
    const auto isOutdated = [&](const CVisibleSquare& square) {
        return square.GetData().GetKey() != MakeKey(view, square.GetIndex());
    };
    // Labels are removed only if a square has gone, so an ordinary culling keeps them.
    if (std::erase_if(view.squares, isOutdated) > 0) m_scene.RemoveWorldLabels();
}

void CWorldData::CollectVisibleSquares(TWorldView& view) {
    for (CVisibleSquare& square : view.squares) square.ClearCopies();
    const CWorldGrid grid(m_reader->GetSquareSize(view.level));
    for (size_t copy = 0; copy < kWorldCopyShifts.size(); ++copy) {
        const vec2i shift(kWorldCopyShifts[copy], 0);
        // The earth is moved to where this copy lies and cut with the box, and the part is moved
        // back to find its columns and rows. Take a box from 10 units west of the eastern edge to
        // 20 units east of it, and larger squares: copy 0 marks the last column, and copy 2, which
        // lies kWorldWidth to the east, marks the first. A square seen in several copies is held
        // once, with a mark for each.
        recti part = kWorldBox + shift;
        if (!part.Intersect(view.bounds)) continue;
        const recti range = grid.GetSquareRange(part - shift);
        for (int32_t row = range.minY; row <= range.maxY; ++row) {
            for (int32_t column = range.minX; column <= range.maxX; ++column) {
                GetSquare(view, grid, grid.GetSquareAt(column, row)).AddCopy(copy);
            }
        }
    }
}

CVisibleSquare& CWorldData::GetSquare(TWorldView& view, const CWorldGrid& grid, uint32_t index) {
    const auto place = FindPlace(view, index);
    if (place != view.squares.end() && place->GetIndex() == index) return *place;
    // Inserting at the place found keeps the list sorted. A later insertion may move the squares,
    // so the reference is to be used at once.
    return *view.squares.emplace(place, m_pool.Acquire(MakeKey(view, index), grid.GetSquareEnvelope(index)));
}

// Once its picture is magnified more than twice.
void CWorldData::SharpenIfLarge(CSquareData& square) const {
    CSquareTexture& texture = square.GetTexture();
    if (texture.IsHighResolution() || !CSquareTexture::CanUseHighResolution(*m_reader, square.GetKey().level)) return;
    const auto corner = [&](int32_t i) {
        // The remainder closes the ring: for the last side, i + 1 is 4 and leads back to corner 0.
        return vec2d(m_scene.MapToScreen(square.GetSquareEnvelope().GetCorner(i % 4)));
    };
    for (int32_t i = 0; i < 4; ++i) {
        // One long side is enough, so a square foreshortened by a tilted view still qualifies.
        // With a textureSide of 256, a side has to be longer than 512 on the screen.
        if ((corner(i + 1) - corner(i)).GetLength() <= 2.0 * m_reader->GetHeader().textureSide) continue;
        texture.UseHighResolution();
        return;
    }
}

// ---- Labels

void CWorldData::AddLabels() {
    TWorldView* const view = GetView();
    if (!view) return;
    // The language is set before the squares read their names through this reader.
    m_reader->SetLanguage(m_scene.GetLanguage());
    const TWorldSight sight = m_scene.GetSight();
    if (sight.height >= sight.globeFrom) return;
    for (CVisibleSquare& square : view->squares) {
        square.AddCityLabels(m_scene, *m_reader);
        if (sight.isAtRest && sight.height > sight.waterNamesAbove) square.AddWaterLabels(m_scene, *m_reader);
    }
}

bool CWorldData::IsSquareElementVisible(uint32_t square, ESquareList list, uint32_t element) const {
    const CVisibleSquare* found = FindVisibleSquare(square);
    return found && found->IsVisible(list, element);
}

void CWorldData::SetSquareElementLabelled(uint32_t square, ESquareList list, uint32_t element) {
    if (CVisibleSquare* found = FindVisibleSquare(square)) found->SetLabelled(list, element);
}

void CWorldData::ClearSquareElementLabelled(uint32_t square, ESquareList list, uint32_t element) {
    if (CVisibleSquare* found = FindVisibleSquare(square)) found->ClearLabelled(list, element);
}

std::span<const vec2i> CWorldData::GetSquareAreaPoints(uint32_t square, ESquareList list, uint32_t element) {
    const CVisibleSquare* found = FindVisibleSquare(square);
    return found ? found->GetAreaPoints(list, element, m_shiftedPoints) : std::span<const vec2i>();
}
