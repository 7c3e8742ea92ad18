// What lies on the ground: lines, areas, and both in the colours of the layers.
#include <cmath>
#include <numbers>

#include "Engine/Graphics/Font.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/MapRes/Link.h"
#include "tests/gallery/Sheet.h"
#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/Engine/TestMapView.h"

namespace {

using enum Sheet::EView;
using enum z48Api::ILayerManager::EGroup;
using TPoints = std::vector<vec2i>;  // pixels of the flat view

constexpr TRgba kBrown = z48MakeRgba(150, 90, 20);
constexpr TRgba kYellow = z48MakeRgba(250, 200, 70);
constexpr TRgba kBlue = z48MakeRgba(70, 130, 210);
constexpr TRgba kGreen = z48MakeRgba(110, 180, 100);

vec2i GetPointAround(const vec2i& centre, double radius, double turns) {
    const double angle = 2 * std::numbers::pi * turns;
    return centre + vec2i(z48Round<int32_t>(radius * std::cos(angle)), z48Round<int32_t>(radius * std::sin(angle)));
}

// --- Lines

// Corners from blunt to a hairpin, a bend, ends in all directions, and a line that leaves the screen at both sides.
std::vector<TPoints> MakeLines() {
    std::vector<TPoints> lines = {{{-40, 330}, {150, 350}, {360, 335}, {560, 360}}};
    for (int32_t i = 0; i < 6; ++i) {
        const vec2i corner(45 + 86 * i, 60);
        // The two arms open downwards, each this part of a turn away from straight down. It
        // shrinks from 0.214 to 0.034, so the angle between them goes from about 154 degrees to
        // about 24.
        const double side = 0.25 - (i + 1) * 0.036;
        const double length = 28 + 7 * i;
        lines.push_back(
            {GetPointAround(corner, length, 0.25 + side), corner, GetPointAround(corner, length, 0.25 - side)});
    }
    // The reference points into lines, so nothing may be added to lines before the bend is
    // complete: growth could move it.
    TPoints& bend = lines.emplace_back();
    // A spiral of 29 points over 1.4 turns, its radius shrinking from 85 to 29, so that the bend
    // gets tighter along the way.
    for (int32_t i = 0; i <= 28; ++i) bend.push_back(GetPointAround({130, 225}, 85 - 2 * i, i / 20.0));
    for (int32_t i = 0; i < 10; ++i) {
        lines.push_back({GetPointAround({370, 230}, 40, i / 10.0), GetPointAround({370, 230}, 75, i / 10.0)});
    }
    return lines;
}

// As roads are drawn: all outlines first. The widths are pixels on either side.
void DrawRoads(Sheet& sheet, const std::vector<TPoints>& lines, float width, TRgba outline, TRgba inside) {
    CLineOffsets offsets;
    offsets.SetLongitudeScale(static_cast<float>(sheet.GetCamera().GetLongitudeScale()));
    // Pixels become map units at the scale of the flat view. In a tilted panel the widths
    // therefore shrink with distance, as the ground does.
    offsets.SetWidths(width * sheet.GetUnitsPerPixel(), 1.5f * sheet.GetUnitsPerPixel());
    CLink::TOutline strip;
    // The outer loop goes over the colours. Were each line finished before the next, the outline
    // of a later road would cut across the inside of an earlier one where they meet.
    for (const auto& [which, color] : {std::pair{CLineOffsets::Second, outline}, {CLineOffsets::First, inside}}) {
        sheet.GetRenderer().SetColor(color);
        for (const TPoints& line : lines) {
            CLink::ComputeMrgnPoints(offsets, which, {}, sheet.ToMap(line), strip);
            sheet.GetRenderer().DrawAreaOGL(strip, TDrawAraType::Strip, true, false);
        }
    }
}

void DrawExactLines(Sheet& sheet, const std::vector<TPoints>& lines, float width, TRgba color) {
    TestMapView view(&sheet.GetRenderer());
    view.offsets.SetLongitudeScale(static_cast<float>(sheet.GetCamera().GetLongitudeScale()));
    sheet.GetRenderer().SetColor(color);
    for (const TPoints& line : lines) {
        TPoints fine = sheet.ToMap(line);
        // RenderMarginLine gets its points in fine units, while the width below stays in plain map
        // units. Scaling both or neither would change the ratio between them.
        for (vec2i& place : fine) place *= kFineUnits;
        CLink::RenderMarginLine(view, fine, {.exactWidth = width * sheet.GetUnitsPerPixel()});
    }
}

// Thin black lines through the given points, drawn over wide ones to show whether these lie evenly
// on both sides. DrawSampleAreas uses them for its grid.
void DrawMiddles(Sheet& sheet, const std::vector<TPoints>& lines) {
    sheet.GetRenderer().SetColor(kBlack);
    sheet.GetRenderer().SetPenWidth(1);
    for (const TPoints& line : lines) {
        sheet.GetRenderer().DrawAreaOGL(sheet.ToMap(line), TDrawAraType::LineStrip, false, false);
    }
}

// --- Areas

// Without triangles the renderer makes its own.
struct TArea {
    TPoints points;
    // Indices into points, three to a triangle. The default lets an area be written as its points
    // alone.
    z48std::vector<uint16_t> triangles = {};
};

// The map's areas bring their triangles, and have a hole where those leave one.
TArea MakeRing(const vec2i& centre, int32_t corners, double outer, double inner) {
    // Outer points get even indices and inner points odd ones, so corner i owns 2i and 2i + 1.
    TArea ring;
    for (int32_t i = 0; i < corners; ++i) {
        // Half a step of offset stands a ring of four corners upright as a square. Without it the
        // corners would point right, down, left and up.
        const double turns = (i + 0.5) / corners;
        ring.points.insert(ring.points.end(),
                           {GetPointAround(centre, outer, turns), GetPointAround(centre, inner, turns)});
        for (const int32_t corner : {0, 1, 2, 2, 1, 3}) {
            // Two triangles fill the piece between corner i and the next. The remainder closes the
            // ring: with 4 corners, the last piece uses 6, 7, 0 and 0, 7, 1. The indices have 16
            // bits, which bounds the number of corners.
            ring.triangles.push_back(static_cast<uint16_t>((2 * i + corner) % (2 * corners)));
        }
    }
    return ring;
}

TArea MakeDisc(const vec2i& centre, int32_t corners, double radius) {
    TArea disc;
    // The factor 1.0 keeps the division from being one of integers, which would give 0 for each
    // corner and put all points in one place.
    for (int32_t i = 0; i < corners; ++i) disc.points.push_back(GetPointAround(centre, radius, 1.0 * i / corners));
    return disc;
}

// The area is taken by value because the renderer gets a pointer to its triangles that it could
// write through. The caller's area stays as it was.
void Fill(Sheet& sheet, TArea area, TRgba color) {
    sheet.GetRenderer().SetColor(color);
    if (!sheet.GetRenderer().DrawAreaOGL(sheet.ToMap(area.points), TDrawAraType::Area, false, false, true,
                                         &area.triangles)) {
        sheet.Fail("an area is not filled");
    }
}

void DrawSampleAreas(Sheet& sheet) {
    std::vector<TPoints> grid;
    for (int32_t i = 20; i < Sheet::kPanel.x; i += 40) grid.push_back({{i, 20}, {i, 380}});
    for (int32_t i = 20; i <= Sheet::kPanel.y; i += 40) grid.push_back({{20, i}, {500, i}});
    // The grid comes first, so that it shows through holes and half-transparent areas, and is
    // hidden where an area is filled.
    DrawMiddles(sheet, grid);

    Fill(sheet, MakeRing({110, 120}, 4, 105, 50), kBrown);
    Fill(sheet, MakeRing({290, 120}, 40, 80, 50), kBlue);
    // The island: its radius of 25 leaves a ring of ground inside the hole of radius 50.
    Fill(sheet, MakeDisc({290, 120}, 7, 25), kGreen);
    Fill(sheet, MakeDisc({500, 130}, 5, 90), kYellow);
    // An L with its inward corner at (90, 290). It brings no triangles, so the renderer has to
    // divide a shape that is not convex.
    Fill(sheet, {{{90, 290}, {90, 230}, {40, 230}, {40, 340}, {170, 340}, {170, 290}}}, kGreen);
    sheet.GetRenderer().SetBlending(true);
    // The two rings overlap between x = 295 and 360, where both colours should mix with each other
    // and with the grid.
    Fill(sheet, MakeRing({290, 280}, 30, 70, 25), z48MakeRgba(220, 40, 40, 128));
    Fill(sheet, MakeRing({370, 280}, 6, 75, 30), z48MakeRgba(40, 40, 220, 128));
    sheet.GetRenderer().SetBlending(false);
}

// --- Day and night

class Town {
public:
    // The body runs when m_layers has already been built on m_view. The colours are asked for
    // later, in GetColor.
    Town(Sheet& sheet, bool night) : m_sheet(sheet) { m_view.night = night; }

    TRgba GetLandColor() const { return GetColor(eAreas, kLand, eColor1); }

    void Draw() {
        Fill(m_sheet, {{{30, 40}, {330, 40}, {360, 250}, {30, 290}}}, GetColor(eAreas, kBuiltUp, eColor1));
        Fill(m_sheet, MakeDisc({440, 300}, 9, 110), GetColor(eAreas, kWater, eColor1));
        Fill(m_sheet, MakeRing({420, 100}, 7, 70, 20), GetColor(eAreas, eGreen, eColor1));
        Fill(m_sheet, MakeDisc({95, 235}, 4, 35), GetColor(eAreas, kIndustry, eColor1));
        DrawRoadClass(5, 3, {{{60, 40}, {60, 190}}, {{170, 40}, {170, 290}}, {{30, 90}, {330, 90}}});
        DrawRoadClass(2, 5, {{{-20, 190}, {220, 190}, {330, 150}, {540, 190}}});
        DrawRoadClass(1, 6, {{{270, -20}, {270, 170}, {250, 400}}});
        DrawRoadClass(eMotorWay, 8, {{{-20, 300}, {100, 330}, {200, 345}, {300, 400}}});
        // The route follows the middles of roads drawn above, so it must come after them.
        DrawExactLines(m_sheet, {{{60, 50}, {60, 90}, {270, 90}, {270, 170}}}, 3, GetColor(eRoutes, eRoute, eColor1));

        // Names are placed in pixels of the screen, so the flat projection holds while they are
        // drawn and is taken back afterwards.
        m_sheet.GetRenderer().Set2DProjection(true);
        DrawName(u"Wallern", {150, 135}, 22, eCities, 2);
        DrawName(u"Hauptstraße", {110, 190}, 13, eSymbols, 6);
        DrawName(u"Lac de Vallorne", {435, 290}, 14, eAreas, kWater);
        m_sheet.GetRenderer().Set2DProjection(false);
    }

private:
    static constexpr uint32_t kLand = 0, kBuiltUp = 3, kIndustry = 4, kWater = 9;

    TRgba GetColor(ELayerGroup group, uint32_t layer, CLayer::EProperty property) const {
        TRgba color = 0;
        if (!m_layers.GetLayerColor(group, layer, property, color)) m_sheet.Fail("a layer lacks a colour");
        return color;
    }

    void DrawRoadClass(uint32_t layer, float width, const std::vector<TPoints>& lines) {
        DrawRoads(m_sheet, lines, width, GetColor(eRoads, layer, eColor0), GetColor(eRoads, layer, eColor1));
    }

    void DrawName(z48PWTextRef name, const vec2i& at, int32_t size, ELayerGroup group, uint32_t layer) {
        CRenderer& renderer = m_sheet.GetRenderer();
        renderer.SetFont({.size = size,
                          .alignH = TRenderAttributes::Centre,
                          .alignV = TRenderAttributes::Middle,
                          .color = GetColor(group, layer, eColor2)});
        // The place goes to the map and back through the camera. In a tilted panel the name thus
        // moves with the ground under it, while its letters stay level and keep their size.
        const vec2i pixel = m_sheet.GetCamera().WorldToScreen(m_sheet.ToMap(at));
        renderer.SetDrawOffset(pixel.x, pixel.y);
        renderer.DrawRotatedText(name, {1, 0}, {1, GetColor(group, layer, eColor3)}, true);
    }

    Sheet& m_sheet;
    TestLayerView m_view;
    // Built from m_view, which must therefore be declared before it.
    CLayerMgr m_layers{m_view};
};

}  // namespace

void DrawLines(Sheet& sheet) {
    // The same lines go into the four panels, so the ways of drawing can be compared shape by
    // shape.
    const std::vector<TPoints> lines = MakeLines();
    sheet.Draw({"Roads: joins and caps", Flat}, [&] { DrawRoads(sheet, lines, 6, kBrown, kYellow); });
    sheet.Draw({"Roads, tilted", Tilted}, [&] { DrawRoads(sheet, lines, 6, kBrown, kYellow); });
    sheet.Draw({"Routes: exact joins, round caps", Flat}, [&] {
        DrawExactLines(sheet, lines, 7, kBlue);
        DrawMiddles(sheet, lines);
    });
    sheet.Draw({"Railways: lines of the pen", Flat}, [&] {
        sheet.GetRenderer().SetColor(kGreen);
        sheet.GetRenderer().SetPenWidth(7);
        // Colour and pen are set before this loop, and DrawMiddles sets its own afterwards, so the
        // order matters.
        for (const TPoints& line : lines) sheet.GetRenderer().DrawThickPolyline(sheet.ToMap(line), false, false);
        DrawMiddles(sheet, lines);
    });
}

void DrawAreas(Sheet& sheet) {
    sheet.Draw({"Holes, an island, blending", Flat}, [&] { DrawSampleAreas(sheet); });
    sheet.Draw({"Tilted", Tilted}, [&] { DrawSampleAreas(sheet); });
}

void DrawDayAndNight(Sheet& sheet) {
    for (const Sheet::EView view : {Flat, Tilted}) {
        // Two panels stand in a row, so day comes left and night right, with the flat pair above
        // the tilted one.
        for (const bool night : {false, true}) {
            Town town(sheet, night);
            sheet.Draw({night ? "Night" : "Day", view, town.GetLandColor()}, [&] { town.Draw(); });
        }
    }
}
