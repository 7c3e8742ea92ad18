#include "Engine/MapRes/Route/RouteSymbols.h"

#include <algorithm>
#include <cmath>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Geometry/MapUnits.h"

// --- Quads

void CRouteSymbols::Begin(float width) {
    CRenderer& renderer = m_scene.GetMapView().GetRenderer();
    m_halfWidth = double{width} * kFineUnits;
    m_longitudeScale = m_scene.GetMapView().GetLineOffsets().GetLongitudeScale();
    m_icon = -1;
    m_carry = 0;
    renderer.PushStates();
    renderer.SetBlending(true);
    renderer.EnableState(RS_TEXTURE);
}

void CRouteSymbols::End() {
    CRenderer& renderer = m_scene.GetMapView().GetRenderer();
    renderer.GetBuffer().End();
    renderer.PopStates();
}

void CRouteSymbols::UseSymbol(int32_t icon, const vec2i& size, TRgba color) {
    if (icon == m_icon) return;
    CRenderer& renderer = m_scene.GetMapView().GetRenderer();
    renderer.GetBuffer().End();
    m_icon = icon;
    m_texture = m_scene.GetSymbolTexture(icon, size);
    if (m_texture != kNoDeviceObject) renderer.UseTexture(m_texture);
    renderer.SetColor(color);
    renderer.GetBuffer().Begin(EBatch::Triangles, false);
}

CRouteSymbols::TStretch CRouteSymbols::GetStretch(const CRouteLink& link, size_t segment) const {
    return {ToPlane(link.GetFinePoint(segment, true)), ToPlane(link.GetFinePoint(segment + 1, true))};
}

// Symbols point to the right in their textures.
void CRouteSymbols::DrawQuad(const TStretch& stretch, int32_t symbols) {
    const double length = stretch.GetLength();
    if (symbols < 1 || length <= 0 || m_texture == kNoDeviceObject) return;
    const vec2d way = (stretch.to - stretch.from) * (m_halfWidth / length), right(way.y, -way.x);
    const auto toMap = [&](const vec2d& point) {
        return vec2i(z48Round<int32_t>(point.x / m_longitudeScale), z48Round<int32_t>(point.y));
    };
    const vec2i corners[] = {toMap(stretch.from + right), toMap(stretch.to + right), toMap(stretch.to - right),
                             toMap(stretch.from - right)};
    const auto end = static_cast<float>(symbols);
    const float texCoords[] = {0, 1, end, 1, end, 0, 0, 0};
    m_scene.GetMapView().GetRenderer().DrawTexturedQuadI(corners, m_texture, texCoords, true, true);
}

// --- A row in place of the line

void CRouteSymbols::DrawTextured(const TRouteLinks& links, float width, const TRouteColors& colors,
                                 const std::optional<TRouteVehicle>& vehicle) {
    if (width <= 0) return;
    Begin(width);
    for (const auto& [index, link] : links) {
        if (!link.isDrawn || link.GetPoints().size() < 2) continue;
        const bool hasVehicle = vehicle && index == vehicle->match.link;
        const size_t atVehicle = hasVehicle ? link.GetSegment(vehicle->match.segment) : 0;
        for (size_t segment = link.GetPoints().size() - 1; segment-- > 0;) {
            if (hasVehicle && segment == atVehicle) {
                DrawSplitRow(GetStretch(link, segment), vehicle->position, colors);
                continue;
            }
            UseRouteSymbol(hasVehicle ? segment < atVehicle : vehicle && index > vehicle->match.link, colors);
            DrawRow(GetStretch(link, segment));
        }
    }
    End();
}

void CRouteSymbols::UseRouteSymbol(bool isPassed, const TRouteColors& colors) {
    constexpr int32_t kAheadIcon = 945, kPassedIcon = 946;
    constexpr vec2i kSize(64, 64);
    UseSymbol(isPassed ? kPassedIcon : kAheadIcon, kSize, isPassed ? colors.passed : colors.ahead);
}

// Symbols are square. Segments that are too short for half of one add up, until one of them gets it.
int32_t CRouteSymbols::CountSymbols(const TStretch& stretch) {
    constexpr double kLeastCarry = 0.4;
    const double fitting = stretch.GetLength() / (2 * m_halfWidth);
    m_carry += fitting;
    if (m_carry < kLeastCarry) return 0;
    m_carry = 0;
    return std::max(z48Round<int32_t>(fitting), 1);
}

// It is made as long as its symbols are, at both ends.
void CRouteSymbols::DrawRow(const TStretch& stretch) {
    const int32_t symbols = CountSymbols(stretch);
    if (symbols == 0) return;
    const double more = (symbols * 2 * m_halfWidth / stretch.GetLength() - 1) / 2;
    DrawQuad({stretch.At(-more), stretch.At(1 + more)}, symbols);
}

void CRouteSymbols::DrawSplitRow(const TStretch& stretch, const vec2i& vehicle, const TRouteColors& colors) {
    const double share =
        z48PGeometry2D::GetProjectionParameter(stretch.from, stretch.to, ToPlane(vehicle * kFineUnits));
    const int32_t symbols = CountSymbols(stretch), passed = z48Round<int32_t>(symbols * share);
    UseRouteSymbol(false, colors);
    DrawQuad({stretch.At(share), stretch.to}, symbols - passed);
    UseRouteSymbol(true, colors);
    DrawQuad({stretch.from, stretch.At(share)}, passed);
}

// --- Marks on the line

// They are counted back from the farthest link. That one changes as the vehicle drives on, so each link remembers where
// the count stood at its end.
void CRouteSymbols::DrawChevrons(const TRouteLinks& links, float width, float metresPerUnit) {
    constexpr int32_t kIcon = 125;
    constexpr vec2i kSize(128, 64);
    constexpr double kLength = 4, kMotorwayPeriod = 12, kPeriod = 8;  // metres
    constexpr uint8_t kMotorway = 0;
    const auto first = std::ranges::find_if(links, [](const auto& entry) { return entry.second.isDrawn; });
    if (first == links.end() || metresPerUnit <= 0) return;
    const auto known = std::ranges::find(m_phases, first->second.GetRoad(), &TPhase::road);
    double phase = known == m_phases.end() ? 0 : known->distance;
    m_phases.clear();

    const double metre = kFineUnits / double{metresPerUnit};
    Begin(width);
    UseSymbol(kIcon, kSize, z48MakeRgba(255, 255, 255));
    for (const auto& [index, link] : links) {
        if (!link.isDrawn || link.GetPoints().size() < 2) continue;
        m_phases.push_back({link.GetRoad(), phase});
        const double period = (link.GetRoadClass() == kMotorway ? kMotorwayPeriod : kPeriod) * metre;
        for (size_t segment = link.GetPoints().size() - 1; segment-- > 0;) {
            const TStretch stretch = GetStretch(link, segment);
            const double length = stretch.GetLength();
            double back = std::max(period - phase, 0.0);
            for (; back < length; back += period) {
                DrawQuad({stretch.At(1 - (back + kLength * metre) / length), stretch.At(1 - back / length)}, 1);
            }
            phase = period - (back - length);
        }
    }
    End();
}

void CRouteSymbols::DrawDirections(const TRouteLinks& links, float width, uint32_t lastLink) {
    const auto toMapUnits = [](const std::optional<vec2i>& end) {
        return end ? std::optional(*end / kFineUnits) : std::nullopt;
    };
    IMapView& view = m_scene.GetMapView();
    m_arrowBoxes.clear();
    view.GetRenderer().GetBuffer().Begin(EBatch::Triangles, false);
    for (const auto& [index, link] : links) {
        if (index > lastLink) break;
        if (!link.isDrawn || link.GetSource() == CRouteLink::ESource::Spline) continue;
        link.GetLink().RenderStreetDirections(
            view, {width, true, toMapUnits(link.GetEntry()), toMapUnits(link.GetExit())}, m_arrowBoxes);
    }
    view.GetRenderer().GetBuffer().End();
}
