#include "Engine/Managers/Labels/Streets/RoadLabels.h"

#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/MapRes/Link.h"

namespace {

// From this zoom level on, rivers keep their names while fingers move the view.
constexpr int32_t kFirstLevelOfHeldRivers = 99;

}  // namespace

EPlacement CRoadLabels::Place(CLabelFrame& frame, CRoadLabel& label) {
    if (!Z48_ASSERT_AS(label.link, "false")) return EPlacement::None;
    if (IsRoadNumberKind(label.kind)) return m_shields.DrawRoadNumber(frame, label);
    if (frame.isNearView) return m_standingNames.DrawStreetName3D(frame, label, label.link->GetPoints());
    if (frame.IsSticky() || !CanCurveText(label.text)) return m_straightNames.DrawStreetName(frame, label);
    m_streets.AddRoadToClass(label);
    return EPlacement::None;
}

EPlacement CRoadLabels::DrawWaterLineName(CLabelFrame& frame, CAreaLabel& label) {
    if (frame.holdsNames && frame.zoomLevel < kFirstLevelOfHeldRivers) return EPlacement::None;
    if (label.outline.size() < 3 || label.text.IsEmpty() || IsSmallScale(frame)) return EPlacement::None;
    if (frame.IsSticky() || !CanCurveText(label.text)) {
        return m_standingNames.DrawStreetName3D(frame, label, label.outline);
    }
    return DrawCurvedLineName(frame, label);
}

EPlacement CRoadLabels::DrawCurvedLineName(CLabelFrame& frame, const CAreaLabel& label) {
    const std::span<const vec2i> line = m_clipper.ProjectLine(frame.controller, label.outline);
    if (line.size() < 2) return EPlacement::None;
    m_fitter.Begin(frame, label.text, m_variants.Get(label.text, {frame.countryStyle}), &label);
    EPlacement placement = EPlacement::None;
    m_clipper.ForEachRun(line, frame.screen, [&](std::span<vec2i> run) {
        if (m_fitter.PlaceOnPolyline(run, m_fitter.GetNameWidth())) placement = EPlacement::Placed;
        return false;
    });
    return placement;
}
