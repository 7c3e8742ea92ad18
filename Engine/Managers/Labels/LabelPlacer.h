// Walks the candidates of a frame in their order and hands each to the step that knows its kind. Whoever comes first
// gets the room. Engine thread only.
#pragma once

#include "Engine/Managers/Labels/LabelViewState.h"
#include "Engine/Managers/Labels/Points/AreaNames.h"
#include "Engine/Managers/Labels/Points/CityNames.h"
#include "Engine/Managers/Labels/Points/RoadSigns.h"
#include "Engine/Managers/Labels/Points/WaypointLabels.h"

class CRoadLabels;

class CLabelPlacer {
public:
    CLabelPlacer(const CLabelScene& scene, CRoadLabels& roads)
        : m_scene(scene), m_roads(roads), m_cities(scene), m_areas(scene) {}

    // Between the cache's Begin and End.
    void Place(CLabelFrame& frame, TLabelViewState& view, const TSymbolSizes& sizes);

private:
    // What holds for all candidates of the frame.
    struct TPass {
        CLabelFrame& frame;
        TLabelViewState& view;
        const CLabelCache::TSight& sight;
        const TSymbolSizes& sizes;
        const CPoiSymbols symbols;
        bool hasReservedFlags = false;
    };

    EPlacement Keep(CLabel& label);
    EPlacement Dispatch(TPass& pass, CLabel& label);
    EPlacement PlaceCountry(TPass& pass, const CLabel& label);
    static EPlacement PlacePoi(TPass& pass, CNodeLabel& label);
    EPlacement PlaceOwned(TPass& pass, const CExtensionLabel& label);
    void NoteDrawnGroup(uint32_t group);
    EPlacement PlaceWaypoint(TPass& pass, CWaypointLabel& label);
    static void DrawWaypointRun(TPass& pass);

    const CLabelScene& m_scene;
    CRoadLabels& m_roads;
    CCityNames m_cities;
    CAreaNames m_areas;
    CRoadSigns m_signs;
    CWaypointLabels m_waypoints;
    z48std::vector<uint32_t> m_drawnGroups;  // of landmarks, in this frame; ascending
};
