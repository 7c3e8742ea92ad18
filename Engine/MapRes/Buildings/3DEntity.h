// What all buildings have in common: where they stand, and whether the view shows them.
#pragma once

#include "Platform/Geometry/Envelope.h"

class CMapController;

// How a view looks at buildings.
struct TBuildingSight {
    const CMapController& controller;
    int32_t referenceDistance = 0;  // seen aslant, they end that far from the camera
    bool showsShapes = true;        // besides the models
};

// How the reading of a building has ended.
enum class EBuildingRecord {
    Sound,
    Senseless,  // it is left out; the next one follows
    Cut,        // nobody knows where the next one begins
};

class C3DEntity {
public:
    uint32_t category = 0;

    const recti& GetEnvelope() const { return m_envelope; }  // map units
    // As of the last culling.
    bool IsShown() const { return m_isShown; }

protected:
    // Of maps, in map units.
    static int32_t ScaleHeight(int32_t stored);
    // Map units, with some room beyond the date line. Nothing that is computed from such a place overflows.
    static bool IsOnEarth(int64_t x, int64_t y);
    static bool LimitsDistance(const TBuildingSight& sight);

    int32_t DistanceToCentre(const TBuildingSight& sight) const;
    int32_t DistanceToNearestCorner(const TBuildingSight& sight) const;
    // While the view follows the vehicle, what is shown stays a little longer than it took to come.
    void Cull(const TBuildingSight& sight, bool isWanted, int32_t distance);

    recti m_envelope;

private:
    bool m_isShown = false;
    bool m_lingers = false;
};
