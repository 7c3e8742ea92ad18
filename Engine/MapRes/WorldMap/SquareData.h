// One square of the world map in memory: its lands, waters, borders and cities, and the picture of its lands.
//
// It knows nothing of who looks at it: views that show the same square share it. Loading and questions stand in
// SquareData.cpp, drawing in SquareDrawing.cpp.
#pragma once

#include <compare>

#include "Engine/Graphics/ThickLine.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/SquareTexture.h"

class CWwmDatabase;

struct TSquareKey {
    uint32_t index = 0;
    uint32_t level = 0;
    int32_t mapId = -1;    // of the map whose overlay gives lands, waters and borders in place of the base
    uint32_t opening = 0;  // counts the databases that have been opened: each has other squares

    auto operator<=>(const TSquareKey&) const = default;
};

// One of the places at which a square is drawn.
struct TSquareCanvas {
    CRenderer& renderer;
    int32_t shift;  // eastward
    recti window;   // what can be seen, before the shift
};

class CSquareData : public z48PHeapObject {
public:
    struct TArea {
        z48std::vector<vec2i> points;  // the first one stands at the end again
        z48std::vector<uint16_t> triangles;
        recti envelope;
    };
    struct TLandArea : TArea {
        uint8_t country = CZ48WWmInfo::eID_NoCountry;
        z48std::vector<float> texCoords;  // made when they are first needed
    };
    // One without triangles is there for its name only.
    struct TWaterArea : TArea {
        int32_t nameId = -1;
        vec2i label;
    };
    using TCity = CZ48WWmInfo::TNodeRecord;

    // What not every view needs.
    struct TWanted {
        bool lands = true;
        bool waters = true;
    };

    CSquareData(const TSquareKey& key, const recti& envelope) : m_key(key), m_envelope(envelope) {}

    const TSquareKey& GetKey() const { return m_key; }
    const recti& GetSquareEnvelope() const { return m_envelope; }
    CZ48WwmReader::EDatabase GetDatabase() const;

    // Reads what it does not have yet. A damaged square is empty from then on and is not read again. One that can't be
    // read just now is, but not in each frame once that has taken long.
    bool Load(CZ48WwmReader& reader, TWanted wanted);
    // The lands alone, for questions and not for drawing. After a failure it has those that stand before the damage.
    bool LoadOutlines(CWwmDatabase& database);

    // As it is drawn. One that can't be read just now is tried again after a while.
    enum class EName : uint8_t { Read, Missing, NotNow };
    EName ReadName(CZ48WwmReader& reader, uint32_t nameId, CZ48WwmReader::EDatabase database, z48PWString& name);

    std::span<const TLandArea> GetLands() const { return m_lands; }
    std::span<const TWaterArea> GetWaters() const { return m_waters; }
    std::span<const TCity> GetCities() const { return m_cities; }

    // The first land that holds the point, or else the first whose outline passes within the tolerance; -1 for none.
    int32_t GetCountryAtPoint(const vec2i& point, int32_t tolerance) const;
    // The distance is 0 inside, and the largest there is when no land is left.
    int32_t GetNearestCountry(const vec2i& point, int32_t& distance, int32_t skipped) const;

    // In the renderer's colour, into the batch that it collects.
    void RenderLands(const TSquareCanvas& canvas) const;
    void DrawWaters(const TSquareCanvas& canvas) const;
    void DrawBorderLines(const TSquareCanvas& canvas) const;
    void DrawBorders(const TSquareCanvas& canvas, const TThickPen& pen);
    // With the texture that is in use: its lands, or the whole square.
    void RenderTexturedLands(const TSquareCanvas& canvas);
    void RenderTexturedSquare(const TSquareCanvas& canvas) const;

    CSquareTexture& GetTexture() { return m_texture; }

private:
    struct TBorder {
        z48std::vector<vec2i> points;
        recti envelope;
        z48std::vector<vec2i> strip = {};  // in 1/32 map units, for this pen:
        TThickPen pen = {};
    };

    bool LoadLands(CZ48WwmReader& reader);
    bool LoadWaters(CZ48WwmReader& reader);
    bool LoadBorders(CZ48WwmReader& reader);
    bool LoadCities(CZ48WwmReader& reader);
    void AddLand(const CZ48WWmInfo::TAreaRecord& record, bool isDrawn);
    void AddWater(const CZ48WWmInfo::TAreaRecord& record, bool isDrawn);
    void AddBorder(std::span<const vec2i> points);
    bool Accept(std::span<const vec2i> points);

    TSquareKey m_key;
    recti m_envelope;
    bool m_hasLands = false;
    bool m_hasWaters = false;
    bool m_hasRest = false;
    bool m_isDamaged = false;
    z48PRetry m_loading;  // of what is not there yet

    z48std::vector<TLandArea> m_lands;
    z48std::vector<TWaterArea> m_waters;
    z48std::vector<TBorder> m_borders;
    z48std::vector<TCity> m_cities;
    CSquareTexture m_texture;
    z48std::map<std::pair<CZ48WwmReader::EDatabase, uint32_t>, z48PRetry> m_unreadNames;
};
