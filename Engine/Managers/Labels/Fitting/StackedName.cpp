#include "Engine/Managers/Labels/Fitting/StackedName.h"

namespace {

constexpr size_t kShortestLine = 3;  // characters
constexpr size_t kMostImbalance = 12;
// Between the directions at the two ends of the lines: 97 degrees.
constexpr double kMostStackedTurn = 1.5;
constexpr double kShortFirstStep = 5;
constexpr double kRoomInRow = 5;

}  // namespace

std::array<vec2d, 4> GetLineBox(const TSegment& line, const TTextBand& band, ESecondLine secondLine) {
    const double reach = band.GetHalfAscent() + 1.5 * band.descent;
    double above = band.GetBottom(), below = reach;
    if (secondLine == ESecondLine::Above) above = 2 * band.ascent;
    if (secondLine == ESecondLine::Below) {
        above = reach;
        below = 2 * band.ascent + band.descent;
    }
    const vec2d up = line.dir.GetUp(), end = line.GetEnd();
    return {line.start + up * above, end + up * above, line.start - up * below, end - up * below};
}

bool CStackedName::PlaceStacked(TLabelPath& run, z48PWTextRef text, std::optional<ELineBreak> lineBreak) {
    return BreakIntoLines(text, lineBreak) && LayoutLines(run) && m_layout.DrawGlyphRuns();
}

std::span<const recti> CStackedName::LayoutInRow(const vec2i& start, int32_t width, z48PWTextRef text,
                                                 std::optional<ELineBreak> lineBreak) {
    if (!BreakIntoLines(text, lineBreak)) return {};
    const int32_t widest = m_lines[FindWidestLine()].width;
    TSegment row = {vec2d(start), {vec2d::UnitX(), static_cast<double>(width)}};
    if (widest >= width) {
        row.dir.length = widest + kRoomInRow;
        row.start.x -= (row.dir.length + kRoomInRow - width) / 2;
    }
    m_row.Reset(row.start);
    m_row.Append(row.dir);
    if (!LayoutLines(m_row)) return {};
    for (size_t i = 0; i < m_lineCount; ++i) {
        const std::array<vec2d, 4> corners = GetLineBox(m_layout.GetGlyphRuns()[i].line, m_layout.GetBand());
        m_boxes[i] = {ToPixel(corners.front()), ToPixel(corners.back())};
    }
    return std::span(m_boxes).first(m_lineCount);
}

bool CStackedName::BreakIntoLines(z48PWTextRef text, std::optional<ELineBreak> lineBreak) {
    const CRenderer& renderer = m_layout.GetFrame().renderer;
    if (SplitWords(text, &m_words) < 2) return false;
    if (lineBreak) {
        BalanceTwoLines(renderer, MeasureName(renderer, text), m_words, *lineBreak);
    } else {
        OrderAsRead(m_words);
    }
    m_lineCount = static_cast<size_t>(m_words.Count());
    if (m_lineCount < 2 || m_lineCount > m_lines.size()) return false;
    for (size_t i = 0; i < m_lineCount; ++i) {
        m_layout.Measure(m_words.Get(static_cast<int32_t>(i)), m_lines[i]);
        if (m_lines[i].text.size() < kShortestLine) return false;
    }
    const size_t upper = m_lines[0].text.size(), lower = m_lines[1].text.size();
    return !lineBreak || std::max(upper, lower) - std::min(upper, lower) <= kMostImbalance;
}

size_t CStackedName::FindWidestLine() const {
    size_t widest = 0;
    for (size_t i = 1; i < m_lineCount; ++i) {
        if (m_lines[i].width > m_lines[widest].width) widest = i;
    }
    return widest;
}

// The widest line finds the place. Of two it stays on the road, of three the middle one goes there.
bool CStackedName::LayoutLines(TLabelPath& run) {
    const size_t widest = FindWidestLine(), onRoad = m_lineCount == 2 ? widest : 1;
    if (!m_layout.FitOnRun(run, m_lines[widest])) return false;
    bool fits = TakeStretch(run, m_lines[widest].width);
    if (onRoad != widest) m_layout.TakeBack();
    fits = fits && (onRoad == widest || LayoutBeside(onRoad, onRoad));
    for (size_t line = 0; line < m_lineCount; ++line) fits = fits && (line == onRoad || LayoutBeside(line, onRoad));
    if (!fits) m_layout.TakeBack();
    return fits;
}

bool CStackedName::TakeStretch(const TLabelPath& run, int32_t width) {
    m_stretch.ExtractSubPath(run, m_layout.GetStart(), m_layout.GetStart() + width);
    const std::span<const TSegmentDir> steps = m_stretch.GetSteps();
    if (steps.empty() || steps.front().unit.GetDistance(steps.back().unit) > kMostStackedTurn) return false;
    // Lines that begin across their stretch would begin on each other.
    if (steps.front().unit.Dot(m_stretch.AverageDirection()) == 0) return false;
    if (m_lineCount == 3 && steps.size() > 1 && steps[0].length <= kShortFirstStep) {
        const TSegmentDir longer = {steps[1].unit, steps[0].length + steps[1].length};
        m_stretch.MoveBy(steps[0].GetWay() - longer.unit * steps[0].length);
        m_stretch.Replace(0, 2, std::array{longer});
    }
    return true;
}

bool CStackedName::LayoutBeside(size_t line, size_t lineOnRoad) {
    const double linesAbove = static_cast<double>(lineOnRoad) - static_cast<double>(line);
    m_moved = m_stretch;
    m_moved.MoveBy(TSegmentDir{m_stretch.AverageDirection()}.GetUp() * (linesAbove * m_layout.GetLineHeight()));
    return m_layout.LayoutAlongRun(m_moved, m_lines[line]);
}
