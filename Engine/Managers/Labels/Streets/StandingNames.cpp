#include "Engine/Managers/Labels/Streets/StandingNames.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/Managers/Labels/Words/Words.h"

namespace {

// In pixels at the scale 1.
constexpr int32_t kInsideForNewName = 50;
constexpr int32_t kOutsideForKeptName = 150;
constexpr int32_t kFootStep = 5;
constexpr int32_t kStemHeight = 3;
constexpr int32_t kStemHalfWidth = 2;
constexpr int32_t kSideOfText = 3;

constexpr double kRoomOfNewNameMm = 5;

bool CoversArrow(const CLabelFrame& frame, const recti& box) {
    const C3DCamera& camera = frame.controller.GetCamera();
    return std::ranges::any_of(frame.oneWayArrows, [&](const recti& arrow) {
        recti pixels;
        for (int32_t i = 0; i < 4; ++i) pixels.ExtendByPoint(camera.WorldToScreenConst(arrow.GetCorner(i)));
        return pixels.Intersects(box);
    });
}

}  // namespace

EPlacement CStandingNames::DrawStreetName3D(CLabelFrame& frame, CLabel& label, std::span<const vec2i> line) {
    if (line.size() < 2 || label.text.IsEmpty() || frame.MatchesFilter(label.text)) return EPlacement::None;
    m_hash = HashText(label.text);
    m_layout.reset();
    if (label.WasDrawn() && label.position) return TryKeptPlace(frame, label) ? EPlacement::Placed : EPlacement::None;

    const recti area = Grown(frame.screen, -kInsideForNewName * frame.scale);
    if (area.minX >= area.maxX || area.minY >= area.maxY) return EPlacement::None;
    const auto search = [&](std::span<const vec2i> run) { return SearchRun(frame, label, run, area); };
    const bool isPlaced = m_clipper.ForEachRun(m_clipper.ProjectLine(frame.controller, line), area, search);
    return isPlaced ? EPlacement::Placed : EPlacement::None;
}

bool CStandingNames::TryKeptPlace(CLabelFrame& frame, const CLabel& label) {
    const std::optional<vec2i> foot = GetPixelOfFine(frame, *label.position);
    if (!foot || !HasRoom(frame, label, *foot, Grown(frame.screen, kOutsideForKeptName * frame.scale), 0)) return false;
    Draw(frame, label, *foot);
    return true;
}

bool CStandingNames::SearchRun(CLabelFrame& frame, CLabel& label, std::span<const vec2i> run, const recti& area) {
    m_run.Assign(run);
    const double middle = m_run.GetLength() / 2, step = kFootStep * frame.scale;
    const auto fitsAt = [&](double along) { return TryNewPlace(frame, label, m_run.PointAt(along), area); };
    for (double aside = 0; aside < middle - step; aside += step) {
        if (fitsAt(middle - aside) || (aside > 0 && fitsAt(middle + aside))) return true;
    }
    return false;
}

bool CStandingNames::TryNewPlace(CLabelFrame& frame, CLabel& label, const vec2i& foot, const recti& area) {
    if (frame.isFollowing && !IsInFollowWindow(frame, foot)) return false;
    if (frame.GetNames(GetLineNameStore(frame)).FindHash(m_hash, foot, CLabelNameStore::EReach::Group)) return false;
    if (!HasRoom(frame, label, foot, area, frame.MmToPixels(kRoomOfNewNameMm) + 2)) return false;
    if (CoversArrow(frame, m_layout->text + foot)) return false;

    // It stands where the next frame will find it.
    label.position = GetFineOfPixel(frame, foot);
    const std::optional<vec2i> kept = label.position ? GetPixelOfFine(frame, *label.position) : std::nullopt;
    if (kept) Draw(frame, label, *kept);
    return kept.has_value();
}

bool CStandingNames::HasRoom(const CLabelFrame& frame, const CLabel& label, const vec2i& foot, const recti& area,
                             int32_t margin) {
    if (!area.Contains(foot)) return false;
    if (!m_layout) LayOut(frame, label);
    const auto fits = [&](recti box) {
        box += foot;
        if (!area.Contains(box)) return false;
        box.Inflate(margin, margin);
        return frame.IsFree(box);
    };
    return fits(m_layout->text) && fits(m_layout->stem);
}

void CStandingNames::LayOut(const CLabelFrame& frame, const CLabel& label) {
    const CRenderer& renderer = frame.renderer;
    m_name = label.text;
    if (label.kind == ELabelKind::Ferry) SpaceHyphens(m_name);
    int32_t width = MeasureName(renderer, m_name);
    const bool hasTwoLines = SplitWords(m_name, &m_lines) >= 2;
    if (hasTwoLines) {
        BalanceTwoLines(renderer, width, m_lines);
        width = std::max(MeasureName(renderer, m_lines.First()), MeasureName(renderer, m_lines.Last()));
    } else {
        m_lines.Clear();
        m_lines.Append(m_name);
    }

    const int32_t scale = frame.scale, halfLine = 2 * scale + renderer.GetTextHeight() / 2;
    const int32_t side = width / 2 + kSideOfText * scale, bottom = -kStemHeight * scale;
    const int32_t top = hasTwoLines ? scale - 4 * halfLine : bottom - 2 * halfLine;
    m_layout = {.text = {-side, top, side, bottom},
                .stem = {-kStemHalfWidth * scale, bottom, kStemHalfWidth * scale, 0},
                .rows = {top + scale + halfLine, top + 3 * halfLine - 3 * scale}};
}

void CStandingNames::Draw(CLabelFrame& frame, const CLabel& label, const vec2i& foot) const {
    frame.BeginLabel(&label);
    frame.DrawPositionMarker(foot);
    const TCentredTexts centred(frame.renderer);
    for (int32_t i = 0; i < m_lines.Count(); ++i) {
        const z48PWTextRef line = m_lines.Get(i);
        const vec2i at = foot + vec2i(0, m_layout->rows[static_cast<size_t>(i)]);
        frame.AddText(line, at, GetLineNameHalo(frame), {1, 0}, IsDrawnShaped(line, m_name));
    }
    frame.Occupy(m_layout->text + foot);
    frame.Occupy(m_layout->stem + foot);
    frame.RememberName(GetLineNameStore(frame), m_hash, foot + vec2i(0, m_layout->rows[0]));
}
