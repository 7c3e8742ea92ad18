// All that is written on roads and rivers: chooses for each candidate the step that places it.
//
// In the flat map a street's links are joined and its name bends along them. While that map turns with the vehicle, a
// name lies straight on one segment and stays there. In a tilted or a very close view it stands upright above its road.
// Engine thread only.
#pragma once

#include "Engine/Managers/Labels/Shields/RoadShields.h"
#include "Engine/Managers/Labels/Streets/RoadLabelCollector.h"
#include "Engine/Managers/Labels/Streets/StandingNames.h"
#include "Engine/Managers/Labels/Streets/StraightNames.h"
#include "Engine/Managers/Labels/Streets/StreetNamePass.h"

class CRoadLabels : public z48PHeapObject {
public:
    void CollectRoadLabels(const TLabelSources& sources, CLabelCandidates& candidates) {
        m_collector.CollectRoadLabels(sources, candidates);
    }

    // --- Placing, in this order. The frame's current kind is that of the label.

    void PrepareFrame() { m_streets.PrepareFrame(); }
    // A street name or a road number. A name that is to bend only joins its street for now, and counts as not placed.
    EPlacement Place(CLabelFrame& frame, CRoadLabel& label);
    EPlacement DrawWaterLineName(CLabelFrame& frame, CAreaLabel& label);
    // Of the streets that have been joined. It ranks their labels.
    void DrawStreetNames(CLabelFrame& frame) { m_streets.DrawStreetNames(frame); }

private:
    EPlacement DrawCurvedLineName(CLabelFrame& frame, const CAreaLabel& label);

    CNameVariants m_variants;
    CStreetNameFitter m_fitter;
    CViewClipper m_clipper;

    CRoadLabelCollector m_collector;
    CStreetNamePass m_streets{m_fitter, m_variants};
    CStraightNames m_straightNames{m_variants};
    CStandingNames m_standingNames;
    CRoadShields m_shields;
};
