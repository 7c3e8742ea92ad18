#include "Engine/Managers/Labels/Fitting/RunLayout.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/Managers/Labels/Words/Words.h"
#include "Platform/Core/Edition.h"
#include "Platform/Text/Script.h"

namespace {

constexpr double kSearchStep = 5;
constexpr double kWidthTolerance = 1;
// Letters that turn take a little more of a run than they are wide.
constexpr double kRoomForBends = 5;
constexpr double kCornerCutStep = 2;
constexpr double kGentleTurn = 0.45;  // between two directions: 26 degrees
// How far, in ascents, a road may stray from a name that cannot bend.
constexpr double kMostStray = 0.3;

}  // namespace

void CRunLayout::Begin(CLabelFrame& frame, z48PWTextRef name, ENameStore store, const CLabel* source) {
    m_frame = &frame;
    m_source = source;
    m_store = store;
    m_name = name;
    m_hash = HashText(name);
    const bool isRightToLeft = HasRTLChar(name);
    m_band.ascent = frame.renderer.GetFontAscent();
    m_band.descent = frame.renderer.GetFontDescent() * (isRightToLeft ? 1 : 2);
    m_lineHeight = (m_band.ascent + m_band.descent) * (isRightToLeft ? 1.4 : 1);
    TakeBack();
}

void CRunLayout::Measure(z48PWTextRef text, TMeasuredText& measured) const {
    measured.text = text.View();
    measured.width = MeasureName(m_frame->renderer, text, &measured.advances);
    measured.isShaped = IsDrawnShaped(text, m_name);
}

// --- Room

void CRunLayout::MarkArrows(const CLabelFrame& frame) {
    m_arrows.Clear();
    // Without memory for this, names may cover arrows.
    if (frame.oneWayArrows.empty() || !m_arrows.Resize(frame.GetRaster().GetArea(), frame.renderer.GetScale())) return;
    const C3DCamera& camera = frame.controller.GetCamera();
    for (const recti& arrow : frame.oneWayArrows) {
        std::array<vec2i, 4> corners;
        for (int32_t i = 0; i < 4; ++i) corners[static_cast<size_t>(i)] = camera.WorldToScreenConst(arrow.GetCorner(i));
        m_arrows.FillQuad(corners);
    }
}

bool CRunLayout::FitOnRun(TLabelPath& run, const TMeasuredText& text, std::optional<double> leastStart,
                          EPlace accepted) {
    const double length = run.GetLength(), centred = (length - text.width) / 2;
    if (text.width <= 0 || centred < 0) return false;
    if (!leastStart && m_frame->GetRaster().GetLongestFreeRun(run) < text.width) return false;

    const auto search = [&](bool amongGood) {
        const auto fitsAt = [&](double start) {
            return start >= leastStart.value_or(0) && start + text.width <= length &&
                   IsGoodPlace(run, start, text.width) == amongGood && LayoutAlongRun(run, text, start);
        };
        if (fitsAt(centred)) return true;
        for (double aside = kSearchStep; aside <= centred; aside += kSearchStep) {
            if (fitsAt(centred - aside) || fitsAt(centred + aside)) return true;
        }
        return false;
    };
    return search(true) || (accepted == EPlace::Any && search(false));
}

bool CRunLayout::IsGoodPlace(const TLabelPath& run, double start, int32_t width) {
    m_stretch.ExtractSubPath(run, start, start + width);
    const bool avoidsArrows = !m_frame->oneWayArrows.empty() && IsStreetKind(m_frame->GetCurrentKind());
    TSegment segment = {m_stretch.GetStart(), {}};
    for (const TSegmentDir& step : m_stretch.GetSteps()) {
        if (segment.dir.length > 0 && segment.dir.unit.GetDistance(step.unit) > kGentleTurn) return false;
        segment = {segment.GetEnd(), step};
        if (avoidsArrows && m_arrows.TestPath({&segment, 1})) return false;
    }
    return true;
}

bool CRunLayout::IsNameNear(const vec2i& pixel, CLabelNameStore::EReach reach) const {
    return m_frame->GetNames(m_store).FindHash(m_hash, pixel, reach);
}

// Takes the stretch under the text. False when it is taken, or the name stands nearby.
bool CRunLayout::PrepareLabelPath(const TLabelPath& run, const TMeasuredText& text) {
    const bool hasRoomToSpare = text.width + kRoomForBends + kWidthTolerance <= run.GetLength();
    m_stretch.ExtractSubPath(run, m_start, m_start + text.width + (hasRoomToSpare ? kRoomForBends : 0));
    // A road is named again after a while, anything else once on a screen.
    const auto reach =
        IsRoadClassKind(m_frame->GetCurrentKind()) ? CLabelNameStore::EReach::Group : CLabelNameStore::EReach::Free;
    vec2d corner = m_stretch.GetStart();
    if (m_stretch.GetSteps().empty() || IsNameNear(ToPixel(corner), reach)) return false;
    for (const TSegmentDir& step : m_stretch.GetSteps()) {
        const TSegment segment = {corner, step};
        corner = segment.GetEnd();
        if (IsNameNear(ToPixel(corner), reach) || TestSegmentBox(segment)) return false;
    }
    return true;
}

bool CRunLayout::TestSegmentBox(const TSegment& segment) const {
    const double extra = 2 * m_frame->scale;
    const vec2d up = segment.dir.GetUp() * m_band.GetHalfAscent(), bottom = segment.start - up;
    const TSegmentDir along = {segment.dir.unit, segment.dir.length + extra};
    const TSegmentDir across = {segment.dir.GetUp(), m_band.ascent + extra};
    const TSegment lines[] = {{bottom, along},
                              {bottom, across},
                              {bottom + segment.dir.GetWay(), across},
                              {segment.start + up, along},
                              {segment.start, along}};
    return m_frame->GetRaster().TestPath(lines);
}

// --- Letters

bool CRunLayout::LayoutAlongRun(TLabelPath& run, const TMeasuredText& text, std::optional<double> start) {
    m_start = start.value_or((run.GetLength() - text.width) / 2);
    if (text.width <= 0 || m_start < -kWidthTolerance || m_start + text.width > run.GetLength() + kWidthTolerance) {
        return false;
    }
    const size_t earlier = m_glyphRuns.size();
    const bool isLaidOut = text.isShaped ? LayoutWhole(run, text) : LayoutLetters(run, text);
    if (isLaidOut && IsOnScreen(m_glyphRuns.back().line.GetEnd())) return true;
    TakeBack(earlier);
    return false;
}

// Letters that join or move cannot be parted at a corner. They lie on the chord of a stretch that is straight enough.
bool CRunLayout::LayoutWhole(const TLabelPath& run, const TMeasuredText& text) {
    if (!PrepareLabelPath(run, text)) return false;
    const TSegmentDir chord = {m_stretch.AverageDirection(), static_cast<double>(text.width)};
    double height = 0, highest = 0, lowest = 0;
    for (const TSegmentDir& step : m_stretch.GetSteps()) {
        height += step.GetWay().Dot(chord.GetUp());
        highest = std::max(highest, height);
        lowest = std::min(lowest, height);
    }
    const TSegment line = {m_stretch.GetStart() + chord.GetUp() * ((highest + lowest) / 2), chord};
    const bool follows = (highest - lowest) / 2 <= kMostStray * m_band.ascent;
    if (!follows || !IsOnScreen(line.start) || TestSegmentBox(line)) return false;
    AddGlyphRun(text, 0, text.text.size(), line);
    return true;
}

bool CRunLayout::LayoutLetters(TLabelPath& run, const TMeasuredText& text) {
    TPen pen = {.corner = run.GetStart(), .offset = m_start};
    for (; pen.step < run.GetSteps().size(); pen.corner += run.GetSteps()[pen.step++].GetWay()) {
        if (!LayoutStep(run, text, pen)) return false;
        if (pen.letter == text.text.size()) return true;
    }
    return false;
}

// What lies on one step, and the letter at its end. Leaves the pen's offset for the next step.
bool CRunLayout::LayoutStep(TLabelPath& run, const TMeasuredText& text, TPen& pen) {
    const TSegmentDir step = run.GetSteps()[pen.step];
    if (pen.offset > step.length) {
        pen.offset -= step.length;
        return true;
    }
    const double usable = GetUsableLength(run, pen.step);
    if (usable < 0) {
        if (pen.letter == 0) m_start += step.length - pen.offset;
        pen.offset = 0;
        return true;
    }
    const vec2d first = pen.corner + step.unit * pen.offset;
    if (!IsOnScreen(first) || (pen.letter == 0 && !PrepareLabelPath(run, text))) return false;

    LayoutStraightPiece(step, usable, text, pen);
    if (pen.letter == text.text.size()) return true;
    if (pen.step + 1 == run.GetSteps().size()) return false;
    if (std::exchange(pen.offset, 0) > step.length) return true;

    const TCharAtBend letter = {text.text, pen.letter, static_cast<double>(text.advances[pen.letter]),
                                pen.letter > 0 ? m_glyphRuns.back().line : TSegment{first, {step.unit, 0}}};
    const TBendFit fit = TurnCorner(run, pen.step + 1, pen.corner + step.GetWay(), letter);
    if (fit.result != TBendFit::EResult::Fits) return false;
    AddGlyphRun(text, pen.letter++, 1, fit.letter);
    pen.offset = fit.offset;
    return true;
}

void CRunLayout::LayoutStraightPiece(const TSegmentDir& step, double usable, const TMeasuredText& text, TPen& pen) {
    size_t end = pen.letter;
    double width = 0;
    while (end < text.text.size() && pen.offset + width + text.advances[end] <= usable) width += text.advances[end++];
    if (end == pen.letter) return;
    // A last letter does not turn on its own.
    if (end + 1 == text.text.size()) width += text.advances[end++];
    AddGlyphRun(text, pen.letter, end - pen.letter, {pen.corner + step.unit * pen.offset, {step.unit, width}});
    pen.letter = end;
    pen.offset += width;
}

// The letter reaches onto that step, which begins at the corner.
TBendFit CRunLayout::TurnCorner(TLabelPath& run, size_t step, const vec2d& corner, const TCharAtBend& letter) const {
    for (;;) {
        TBendFit fit = FitCharAcrossBend(letter, {corner, run.GetSteps()[step]}, GetUsableLength(run, step), m_band);
        if (fit.result != TBendFit::EResult::NextTooShort || step + 1 == run.GetSteps().size()) return fit;
        fit = CutNextCorner(run, step, corner, letter);
        if (fit.result != TBendFit::EResult::NextTooShort) return fit;
    }
}

// Moves the far end of a step along the one behind it until the letter has room. When that is used up, the two have
// become one.
TBendFit CRunLayout::CutNextCorner(TLabelPath& run, size_t step, const vec2d& corner, const TCharAtBend& letter) const {
    const TSegment behind = {corner + run.GetSteps()[step].GetWay(), run.GetSteps()[step + 1]};
    for (double cut = kCornerCutStep; cut < behind.dir.length; cut += kCornerCutStep) {
        const TSegmentDir steps[] = {TSegmentDir::Exact(corner, behind.start + behind.dir.unit * cut),
                                     {behind.dir.unit, behind.dir.length - cut}};
        const double usable = steps[0].length - BendAllowance(steps[0], steps[1], m_band);
        const TBendFit fit = FitCharAcrossBend(letter, {corner, steps[0]}, usable, m_band);
        if (fit.result == TBendFit::EResult::Fits) run.Replace(step, 2, steps);
        if (fit.result != TBendFit::EResult::NextTooShort) return fit;
    }
    run.Replace(step, 2, std::array{TSegmentDir::Exact(corner, behind.GetEnd())});
    return {TBendFit::EResult::NextTooShort};
}

double CRunLayout::GetUsableLength(const TLabelPath& run, size_t step) const {
    const std::span<const TSegmentDir> steps = run.GetSteps();
    return steps[step].length - (step + 1 < steps.size() ? BendAllowance(steps[step], steps[step + 1], m_band) : 0);
}

// --- The list

void CRunLayout::AddGlyphRun(const TMeasuredText& text, size_t first, size_t count, const TSegment& line) {
    m_glyphRuns.push_back({static_cast<uint32_t>(m_letters.size()), static_cast<uint32_t>(count), line, text.isShaped});
    const std::u16string_view letters = text.text.substr(first, count);
    m_letters.insert(m_letters.end(), letters.begin(), letters.end());
}

void CRunLayout::TakeBack(size_t keptRuns) {
    m_letters.resize(keptRuns > 0 ? m_glyphRuns[keptRuns - 1].first + m_glyphRuns[keptRuns - 1].count : 0);
    m_glyphRuns.resize(keptRuns);
}

bool CRunLayout::DrawGlyphRuns(const std::optional<vec2i>& otherPlace) {
    if (m_glyphRuns.empty()) return false;
    m_frame->BeginLabel(m_source);
    const TTextHalo halo = GetHalo();
    for (const TGlyphRun& run : m_glyphRuns) DrawGlyphRun(run, halo);
    m_frame->RememberName(m_store, m_hash, ToPixel(m_glyphRuns.front().line.start));
    if (otherPlace) m_frame->RememberName(m_store, m_hash, *otherPlace);
    TakeBack();
    return true;
}

TTextHalo CRunLayout::GetHalo() const {
    if (!IsWaterKind(m_frame->GetCurrentKind())) return GetReadableHalo(*m_frame);
    const auto getColor = [this](uint32_t layer, ELayerProperty property) {
        return m_frame->styles.GetColor(ELayerGroup::eAreas, layer, property, z48MakeRgba(255, 255, 255));
    };
    if (z48Platform::GetEdition().blendsWaterNames || m_frame->isOverImagery) {
        return {m_frame->scale, getColor(eWater, eColor3)};
    }
    // A river is nearly of the colour of its name and would strike it through, so it gives way to the land.
    const TTextHalo own = GetLineNameHalo(*m_frame);
    return own.width > 0 ? own : TTextHalo{m_frame->scale, getColor(eLand, eColor1)};
}

void CRunLayout::DrawGlyphRun(const TGlyphRun& run, const TTextHalo& halo) {
    MarkGlyphRun(run);
    AddTextOnLine(*m_frame, run.GetLetters({m_letters.data(), m_letters.size()}), run.line, halo, run.isShaped);
}
