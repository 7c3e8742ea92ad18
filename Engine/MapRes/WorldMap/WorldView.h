// What one view shows of the flat world map.
//
// The earth is drawn up to three times side by side, so that a view across the date line, or one that is wider than
// the earth, has no gap. A square that lies in several of these copies is held once.
#pragma once

#include <memory>
#include <span>

#include "Engine/MapRes/WorldMap/Satellite/SatelliteView.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

class CSquareData;
class CZ48WwmReader;
class IWorldMapScene;

enum class ESquareList : uint8_t { Cities = 0, Lands = 2, Waters = 3 };

// A square as one view has it: where it is drawn, and which of its names are in sight and have a label.
class CVisibleSquare {
public:
    explicit CVisibleSquare(std::shared_ptr<CSquareData> data) : m_data(std::move(data)) {}

    CSquareData& GetData() const { return *m_data; }
    uint32_t GetIndex() const;

    // By their place in kWorldCopyShifts.
    void ClearCopies() { m_copies = 0; }
    void AddCopy(size_t copy) { m_copies |= 1u << copy; }
    bool HasCopies() const { return m_copies != 0; }
    bool HasCopy(size_t copy) const { return m_copies >> copy & 1; }

    // A name is in sight once, in the first copy that shows its place.
    void UpdateVisibility(const IWorldMapScene& scene);
    void AddCityLabels(IWorldMapScene& scene, CZ48WwmReader& reader);
    void AddWaterLabels(IWorldMapScene& scene, CZ48WwmReader& reader);

    // Of a city or a water. What does not exist is neither.
    bool IsVisible(ESquareList list, uint32_t element) const;
    bool IsLabelled(ESquareList list, uint32_t element) const;
    void SetLabelled(ESquareList list, uint32_t element);
    // It may have a label again.
    void ClearLabelled(ESquareList list, uint32_t element);
    // Of a land or a water, where the first copy has it. Shifted points are put into the scratch list.
    std::span<const vec2i> GetAreaPoints(ESquareList list, uint32_t element, z48std::vector<vec2i>& scratch) const;

private:
    struct TMarks {
        bool isVisible = false;
        bool isLabelled = false;
        int32_t shift = 0;  // of that copy
    };

    void Look(const IWorldMapScene& scene, const vec2i& place, TMarks& marks) const;
    const TMarks* FindMarks(ESquareList list, uint32_t element) const;
    TMarks* FindMarks(ESquareList list, uint32_t element) {
        return const_cast<TMarks*>(std::as_const(*this).FindMarks(list, element));
    }

    std::shared_ptr<CSquareData> m_data;
    uint32_t m_copies = 0;  // a bit for each
    z48std::vector<TMarks> m_cities;
    z48std::vector<TMarks> m_waters;
};

// Only the world map looks inside. It must go before the renderer does, which holds the textures of its squares.
struct TWorldView {
    uint32_t level = 1;
    // As of the last culling.
    z48std::vector<CVisibleSquare> squares;  // by their index
    recti bounds;
    bool isPlain = true;  // lands have the colour of their layer, and no pictures

    bool showsGlobe = false;  // in place of all this
    TSatelliteView satellite;
};
