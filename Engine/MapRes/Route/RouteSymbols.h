// Draws the symbols along a route: those that stand in for its line, and those that lie on it. It keeps its memory from
// frame to frame. Engine thread only.
#pragma once

#include "Engine/MapRes/Route/RouteLink.h"
#include "Engine/MapRes/Route/RouteLook.h"

class CRouteSymbols {
public:
    explicit CRouteSymbols(IRouteScene& scene) : m_scene(scene) {}

    // Widths are map units, to each side.

    // A row of symbols in place of the line.
    void DrawTextured(const TRouteLinks& links, float width, const TRouteColors& colors,
                      const std::optional<TRouteVehicle>& vehicle);
    // Marks on the road, which stay where they are while the vehicle drives over them.
    void DrawChevrons(const TRouteLinks& links, float width, float metresPerUnit);
    // Small arrows, on the links up to that one.
    void DrawDirections(const TRouteLinks& links, float width, uint32_t lastLink);

private:
    // Of a link, in fine units that measure the same in both directions.
    struct TStretch {
        vec2d from;
        vec2d to;

        double GetLength() const { return (to - from).GetLength(); }
        vec2d At(double share) const { return from + (to - from) * share; }
    };
    struct TPhase {
        TLinkRef road;
        double distance;  // since the last chevron, where the link ends
    };

    void Begin(float width);
    void End();
    void UseSymbol(int32_t icon, const vec2i& size, TRgba color);
    void UseRouteSymbol(bool isPassed, const TRouteColors& colors);
    vec2d ToPlane(const vec2i& finePoint) const { return {finePoint.x * m_longitudeScale, finePoint.y * 1.0}; }
    TStretch GetStretch(const CRouteLink& link, size_t segment) const;
    int32_t CountSymbols(const TStretch& stretch);
    void DrawRow(const TStretch& stretch);
    void DrawSplitRow(const TStretch& stretch, const vec2i& vehicle, const TRouteColors& colors);
    void DrawQuad(const TStretch& stretch, int32_t symbols);

    IRouteScene& m_scene;
    // From Begin to End.
    double m_halfWidth = 0;
    double m_longitudeScale = 1;
    int32_t m_icon = -1;
    uint32_t m_texture = kNoDeviceObject;
    double m_carry = 0;  // of a symbol, from segments that were too short for one

    z48std::vector<TPhase> m_phases;  // of the last frame
    z48std::vector<recti> m_arrowBoxes;
};
