// Which level of satellite squares suits a view, and which of them does it see?
#pragma once

#include "Engine/MapRes/WorldMap/Satellite/SatelliteView.h"

class CMapController;
class CSatelliteTerrain;

class CSatSquareChooser {
public:
    static constexpr int32_t kFinestPictures = 12;  // the next level has only the terrain's relief

    // The coarsest on which the pictures are sharp. Without terrain there is none for a view that is too close.
    static int32_t ChooseLevel(const CMapController& controller, bool hasTerrain);

    // Without terrain the ground is flat.
    CSatSquareChooser(const CMapController& controller, CSatelliteTerrain* terrain, TSatelliteView& view)
        : m_controller(controller), m_terrain(terrain), m_view(view) {}

    // Gives the squares of the view their roles, and adds those that it lacks, without data.
    void Choose(recti bounds);

private:
    recti WidenForTerrain(recti bounds) const;
    void ChooseInCopy(const recti& bounds, int32_t shift);
    bool IsVisible(TSatSquareId square, int32_t shift) const;
    TSatSquareId Coarsen(TSatSquareId square, int32_t shift) const;
    vec2i GetCameraGround() const;

    const CMapController& m_controller;
    CSatelliteTerrain* const m_terrain;
    TSatelliteView& m_view;
};
