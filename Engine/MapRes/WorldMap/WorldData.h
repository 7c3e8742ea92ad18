// The flat map of the world: lands, waters and borders, square by square, and the names of cities and seas.
//
// Operations on squares concern the active view (see WorldView.h) and do nothing without one. Engine thread only, but
// for the questions about countries.
#pragma once

#include <array>
#include <memory>

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/MapRes/WorldMap/CountryFinder.h"
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/SquarePool.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Engine/MapRes/WorldMap/WorldView.h"

struct TWorldLabel;
struct TWorldSight;
struct TWorldStyle;

class CWorldData final : public z48PHeapObject, public IOpenGLStatus {
public:
    explicit CWorldData(IWorldMapScene& scene) : m_scene(scene) {}

    // --- The database

    bool Init();
    // After another file has come. Views show the old squares until they are next culled.
    bool Reopen();
    // Whether Init would take the file.
    static bool CanOpen(z48PWTextRef path);
    // The smaller file stands in for the full one.
    bool IsLowQuality() const { return m_isLowQuality; }
    // For searches of cities. Null while there is no database.
    CZ48WwmReader* GetReader() const { return m_reader.get(); }

    // The capitals of the earth, in the language of the scene.
    bool ReadAllCities(z48std::vector<TWorldLabel>& cities);

    // A map may bring finer data for the squares around it. These follow the current map; its overlay is copied.
    void UpdateMapSquares();
    bool AttachMapOverlay(std::span<const uint8_t> overlay);
    void DetachMapOverlay();

    // --- Countries, by their row in the country table; -1 for none. Any thread. Distances are in map units.

    int32_t GetCountryAtPoint(const vec2i& point, int32_t tolerance) {
        return m_countries.GetCountryAtPoint(point, tolerance);
    }
    int32_t GetNearestCountry(const vec2i& point, int32_t& distance, int32_t skipped = -1) {
        return m_countries.GetNearestCountry(point, distance, skipped);
    }
    bool GetCountryIso3At(const vec2i& point, z48PWStringBase& code, int32_t tolerance);
    // In the language of the user interface.
    bool GetCountryNameAt(const vec2i& point, z48PWStringBase& name);
    static bool GetCountryNameByIso3(z48PWTextRef code, z48PWStringBase& name);

    // --- The squares of the view

    // 0 is the finest.
    void SetLevel(uint32_t level);
    // Lets go of the squares that have left the box and loads those that have entered it.
    void Culling(const TWorldSight& sight);
    void ReleaseAll();
    void AddLabels();

    // Null when the view does not hold it.
    CVisibleSquare* FindVisibleSquare(uint32_t index) const;
    bool IsSquareVisible(uint32_t index) const { return FindVisibleSquare(index) != nullptr; }

    // --- For labels, which know their city or water by numbers. What has left the view is not visible and has no
    // points.

    bool IsSquareElementVisible(uint32_t square, ESquareList list, uint32_t element) const;
    void SetSquareElementLabelled(uint32_t square, ESquareList list, uint32_t element);
    void ClearSquareElementLabelled(uint32_t square, ESquareList list, uint32_t element);
    // Valid until the next call.
    std::span<const vec2i> GetSquareAreaPoints(uint32_t square, ESquareList list, uint32_t element);

    // --- Drawing (WorldDataDrawing.cpp)

    void Render();

private:
    bool OpenDatabase(z48PWTextRef path, bool isLastAttempt);
    bool HasSingleLevel() const { return m_reader->GetHeader().flags & TWwmHeader::SingleLevel; }
    // Null also while there is no database.
    TWorldView* GetView() const;

    TSquareKey MakeKey(const TWorldView& view, uint32_t index) const;
    int32_t GetSquareMapId(uint32_t index, uint32_t level) const;
    void DropOutdatedSquares(TWorldView& view);
    void CollectVisibleSquares(TWorldView& view);
    CVisibleSquare& GetSquare(TWorldView& view, const CWorldGrid& grid, uint32_t index);
    void SharpenIfLarge(CSquareData& square) const;

    void DrawPlainLands(const TWorldView& view, const TWorldStyle& style);
    void DrawTexturedLands(const TWorldView& view, const TWorldStyle& style);
    void DrawWaters(const TWorldView& view, const TWorldStyle& style);
    void DrawBorders(const TWorldView& view, const TWorldStyle& style);
    void OnResetContext() override { m_pool.ForgetTextures(); }

    IWorldMapScene& m_scene;
    std::unique_ptr<CZ48WwmReader> m_reader;
    uint32_t m_opening = 0;
    bool m_isLowQuality = false;
    bool m_clipsToLands = false;  // pictures cover the lands only, and the sea keeps the colour of its layer
    TSquarePool m_pool;
    CCountryFinder m_countries;
    z48std::vector<vec2i> m_shiftedPoints;

    // The squares for which the current map has data of its own, by level and ascending.
    int32_t m_detailedMapId = -1;
    std::array<z48std::vector<uint16_t>, kWwmLevels> m_detailedSquares;
};
