// Where does a speech balloon stand, and what does it look like?
#include <algorithm>
#include <optional>

#include "Engine/Api/Icon.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Graphics/TextFitting.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Text/SString.h"
#include "Platform/Text/Script.h"

namespace {

// The sides of a box, by the corner behind which each begins on the way round it.
enum EBalloonSide : int32_t { BS_LEFT, BS_BOTTOM, BS_RIGHT, BS_TOP };

constexpr char16_t kBalloonFont[] = u"Arial Unicode MS";
constexpr int32_t kBalloonFontStyle = 64;
constexpr int32_t kTitleFontSize = 13, kLineFontSize = 10;
constexpr int32_t kBalloonIcon = 32, kBalloonIconGap = 4;
constexpr int32_t kBalloonMargin = 6, kBalloonTailWidth = 10;  // both grow with the screen
constexpr int32_t kBalloonRadius = TBoxCorners().radius;

int32_t ScaleForScreen(const CRenderer& renderer, int32_t pixels) {
    return z48Saturate<int32_t>(renderer.GetScale() * static_cast<float>(pixels));
}

// Depends on the font that the last SetFontSize selected, so each caller sets the size first.
int32_t GetLetterHeight(const CRenderer& renderer) {
    return renderer.GetFontAscent() + renderer.GetFontDescent() - 1;
}

// An icon object with the id -1 counts as none, so neither layout nor drawing gives it room.
bool IsIconThere(const z48Api::IIcon* icon) {
    return icon && icon->GetId() != -1;
}

void DrawBalloonIcon(CRenderer& renderer, const z48Api::IIcon* icon, const vec2i& corner) {
    if (!IsIconThere(icon)) return;
    renderer.SetColor(z48MakeRgba(255, 255, 255));
    renderer.GetSceneMgr().DrawIcon(icon->GetId(), recti(0, 0, kBalloonIcon, kBalloonIcon) + corner);
}

// Its base lies next to the point of the side that is nearest to the target, toward the middle, and off the corners.
void AddTail(TInfoBalloon& balloon, EBalloonSide side, const vec2i& target, int32_t width) {
    const recti& box = balloon.box;
    const bool isLevel = side == BS_BOTTOM || side == BS_TOP;
    const int32_t low = isLevel ? box.minX : box.minY, high = isLevel ? box.maxX : box.maxY;
    // On a level side from 100 to 300, with the target at x = 280 and a width of 10, begin is 280,
    // lies past the middle at 200 and moves back to 270. The next step then holds it to 290 -
    // kBalloonRadius at most.
    int32_t begin = std::clamp(isLevel ? target.x : target.y, low, high);
    if (begin > (low + high) / 2) begin -= width;
    // On a side too short for both corners the max wins, and the base keeps off the low corner
    // only. std::clamp would not do here, as its bounds could be crossed.
    begin = std::max(std::min(begin, high - kBalloonRadius - width), low + kBalloonRadius);

    // The order of the edges must be that of EBalloonSide, which serves as the index.
    const int32_t edge = std::array{box.minX, box.maxY, box.maxX, box.minY}[side];
    const auto at = [&](int32_t along) { return isLevel ? vec2i(along, edge) : vec2i(edge, along); };
    balloon.tail = {side, {at(begin), target, at(begin + width)}};
    // The tail's points run the same way round the box on each side: down the left, rightward
    // along the bottom, up the right, leftward along the top. Low to high is already right for the
    // first two, so only the others are swapped.
    if (side == BS_RIGHT || side == BS_TOP) std::swap(balloon.tail.points[0], balloon.tail.points[2]);
}

EBalloonSide FindNearestSide(const recti& box, const vec2i& target) {
    constexpr double kOutward = 0.85;
    // In the order of EBalloonSide, because the position of the nearest becomes the side. On a tie
    // the earlier side wins.
    const std::array middles = {box.GetMinXMidY(), box.GetMidXMaxY(), box.GetMaxXMidY(), box.GetMidXMinY()};
    const vec2d centre(box.GetCenter());
    const auto nearest = std::ranges::min_element(middles, {}, [&](const vec2i& middle) {
        // The distance is taken from a point pulled in toward the centre: for a box 200 wide the
        // left and right points lie 85 from the centre instead of 100.
        return (centre + (vec2d(middle) - centre) * kOutward).GetSquaredDistance(vec2d(target));
    });
    return static_cast<EBalloonSide>(nearest - middles.begin());
}

// Tries a box of a size on the points of a grid, and keeps the free place that is nearest to the target.
class CBalloonPlacer {
public:
    // A cell of 0, which a screen less than 50 pixels wide would give, would keep the loops of
    // Search from ever moving on, hence at least 1.
    CBalloonPlacer(const recti& area, const vec2i& cell, const vec2i& size, const vec2i& target)
        : m_area(area), m_cell(std::max(cell.x, 1), std::max(cell.y, 1)), m_size(size), m_target(target) {}

    // The last rectangles are given up first.
    recti Place(std::span<const recti> avoid) {
        // Each failed search starts over with one rectangle fewer, so the caller's order is one of
        // importance. If the box does not fit even with none left, it is centred on the target and
        // may reach beyond the area.
        for (m_avoid = avoid; !Search() && !m_avoid.empty();) m_avoid = m_avoid.first(m_avoid.size() - 1);
        return GetBox(m_best.value_or(m_target));
    }

private:
    bool Search() {
        for (int32_t y = m_area.minY + m_cell.y; y < m_area.maxY; y += m_cell.y) {
            for (int32_t x = m_area.minX + m_cell.x; x < m_area.maxX; x += m_cell.x) Try({x, y});
            // The steps of the grid may miss the middle column, so it is tried on each row as
            // well.
            Try({m_area.GetCenter().x, y});
        }
        // The target is at distance 0 from itself, so it beats any place on the grid if a box
        // centred there is free.
        Try(m_target);
        return m_best.has_value();
    }

    void Try(const vec2i& centre) {
        // The cheap test comes first and spares the rectangles for places that cannot win. Of two
        // places equally far the earlier one stays.
        if (m_best && centre.GetSquaredDistance(m_target) >= m_best->GetSquaredDistance(m_target)) return;
        const recti box = GetBox(centre);
        const auto meets = [&](const recti& other) { return box.Intersects(other); };
        if (m_area.Contains(box) && std::ranges::none_of(m_avoid, meets)) m_best = centre;
    }

    recti GetBox(const vec2i& centre) const { return recti(0, 0, m_size.x, m_size.y) + (centre - m_size / 2); }

    const recti m_area;
    const vec2i m_cell, m_size, m_target;
    std::span<const recti> m_avoid;
    std::optional<vec2i> m_best;
};

// Of the lines of a balloon, in pixels.
struct TBalloonSpacing {
    int32_t margin = 0;
    int32_t gap = 0;    // between lines
    int32_t title = 0;  // from its top to that of the second line
    int32_t line = 0;
    int32_t band = 0;

    // With a margin of 6, a title of 20 and a line of 12, three lines need 12 + 20 + 24 = 56. One
    // line or none takes just the band.
    int32_t GetHeight(size_t lineCount) const {
        return lineCount < 2 ? band : 2 * margin + title + static_cast<int32_t>(lineCount - 1) * line;
    }
};

bool HasTallLetters(const z48PWString& line) {
    return HasRTLChar(line) || std::ranges::any_of(line.View(), IsCJKChar);
}

// Leaves the smaller line font selected. The font's name must be set before the call, since the
// sizes set here are what selects it.
TBalloonSpacing MeasureBalloonLines(CRenderer& renderer, const TTextLines& lines) {
    constexpr int32_t kHalo = 2;
    renderer.SetFontSize(kTitleFontSize, false);
    const int32_t titleLetters = GetLetterHeight(renderer);
    renderer.SetFontSize(kLineFontSize, false);
    const int32_t letters = GetLetterHeight(renderer), halo = ScaleForScreen(renderer, kHalo);
    // One line with tall letters widens the margin and the gaps for all: letters of 14 and a halo
    // of 2 add (14 + 2) / 4 = 4 to each.
    const int32_t extra = std::ranges::any_of(lines, HasTallLetters) ? (letters + halo) / 4 : 0;

    TBalloonSpacing spacing = {.margin = ScaleForScreen(renderer, kBalloonMargin) + extra, .gap = halo + extra};
    // This is the step DrawBalloonText takes from the first line to the second, so the two must
    // change together. Title letters of 16, a gap of 2 and a descent of 3 give 16 + 4 + 2 = 22.
    // The descent is that of the line font, which must still be selected.
    spacing.title = titleLetters + 2 * spacing.gap + renderer.GetFontDescent() - 1;
    spacing.line = letters + spacing.gap;
    spacing.band = spacing.margin + titleLetters + spacing.gap;
    return spacing;
}

// Answers the width of the widest.
int32_t FitBalloonLines(CRenderer& renderer, TTextLines& lines, int32_t limit) {
    constexpr char16_t kBlanks[] = u" \t\r\n\u200E\u200F";
    int32_t widest = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        z48PWString& line = lines[i];
        line.TrimLeftCharSet(kBlanks);
        line.TrimRightCharSet(kBlanks);
        // The size changes only at the first two lines; later ones go on with the line font.
        if (i < 2) renderer.SetFontSize(i == 0 ? kTitleFontSize : kLineFontSize, false);
        const EKeptEnd kept = HasRTLChar(line) ? EKeptEnd::End : EKeptEnd::Start;
        // On a narrow screen the limit can fall below 0, which is taken as no room at all.
        widest = std::max(widest, TruncateWithEllipsis(renderer, line, std::max(limit, 0), kept));
    }
    return widest;
}

}  // namespace

void CRenderer::DrawInfoBalloon(const TInfoBalloon& balloon, const TTextLines& lines) {
    PushStates();
    // Runs on each way out, so the early return for a plain balloon restores the colour and pen
    // too.
    const z48PScopeExit restore([this, color = GetColor(), pen = GetPenWidth()] {
        PopStates();
        SetColor(color);
        SetPenWidth(pen);
    });
    EnableState(RS_BLEND);
    DisableState(RS_TEXTURE);
    SetPenWidth(1);
    const auto draw = [this](const recti& box, const TBoxTail& tail, TDrawAraType type, TRgba color) {
        m_balloonOutline.clear();
        MakeRoundRectOutline(box, {}, tail, m_balloonOutline);
        SetColor(color);
        DrawAreaOGL(m_balloonOutline, type, false, false);
    };

    const recti& box = balloon.box;
    const TBoxTail& tail = balloon.tail;
    // Body and tail are filled apart, the body as a fan without the tail, and the tail after it in
    // the colour that is still set. Only the outline goes round both in one line.
    draw(box, {}, TDrawAraType::ScreenFan,
         balloon.plain ? z48MakeRgba(190, 190, 190, 225) : z48MakeRgba(64, 64, 64, 225));
    // When the two ends of the base coincide, as with a width of 0, the tail has no surface to
    // fill.
    if (tail.points[0] != tail.points[2]) DrawAreaOGL(tail.points, TDrawAraType::ScreenStrip, false, false);
    // A plain balloon gets neither band nor text, and its lines are ignored. DrawPointBalloon puts
    // its own text on top afterwards.
    if (balloon.plain) return draw(box, tail, TDrawAraType::ScreenLineStrip, z48MakeRgba(34, 34, 34, 112));

    draw({box.minX, box.minY, box.maxX, box.minY + balloon.bandHeight}, {}, TDrawAraType::ScreenFan,
         z48MakeRgba(128, 128, 128, 225));
    draw(box, tail, TDrawAraType::ScreenLineStrip, z48MakeRgba(192, 192, 192, 112));
    SetColor(z48MakeRgba(240, 240, 240));
    DrawBalloonText(box, balloon.textOffset, lines, balloon.lineGap);
}

void CRenderer::DrawBalloonText(const recti& box, const vec2i& textOffset, const TTextLines& lines, int32_t lineGap) {
    int32_t y = box.minY + textOffset.y;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (i < 2) SetFontSize(i == 0 ? kTitleFontSize : kLineFontSize, false);
        if (i == 1) y += lineGap + GetFontDescent() - 1;
        const bool isRight = HasRTLChar(lines[i]);
        SetTextAlign(isRight ? TRenderAttributes::Right : TRenderAttributes::Left, TRenderAttributes::Top);
        SetDrawOffset(isRight ? box.maxX - ScaleForScreen(*this, kBalloonMargin) : box.minX + textOffset.x, y);
        DrawTextRotatedW(lines[i], {1, 0}, true);
        y += GetLetterHeight(*this) + lineGap;
    }
}

void CRenderer::DrawPointBalloon(const vec2i& point, const z48Api::IIcon* first, const z48Api::IIcon* second,
                                 int32_t distance) {
    constexpr int32_t kFontSize = 20, kLeastHeight = 20;
    const z48PScopeExit restore([this, color = GetColor()] { SetColor(color); });
    SetFontName(kBalloonFont);
    SetFontStyle(kBalloonFontStyle);
    SetFontSize(kFontSize, false);
    SetTextAlign(TRenderAttributes::Left, TRenderAttributes::Top);
    SetTextColor(z48MakeRgba(255, 255, 255));
    z48PWText<40> text;
    // A distance of 0 or less leaves the text empty, and the balloon is then sized without it.
    if (distance > 0) m_scene.FormatShortDistance(text, distance);

    const int32_t margin = ScaleForScreen(*this, kBalloonMargin), textWidth = MeasureText(text);
    const int32_t gap = IsIconThere(first) ? kBalloonIconGap : 0, icon = IsIconThere(first) ? kBalloonIcon + gap : 0;
    // Room for two icons is kept as soon as the first is there, whether or not there is a second.
    // With a margin of 6 and a text 30 wide the gap is 4 and icon is 36, so the size is 4 + 2 * 42
    // + 30 = 118 by 36 + 12 = 48.
    const vec2i size(gap + 2 * (icon + margin) + textWidth, icon + 2 * margin);
    // The balloon stands above the point, half its height away, which leaves the tail its length:
    // at a height of 48 it reaches from 72 to 24 pixels above the point.
    const recti box = recti(0, 0, size.x, size.y) + (point - vec2i(0, size.y) - size / 2);
    TInfoBalloon balloon = {.box = box, .textOffset = {margin, margin}, .tail = {}, .plain = true};
    if (!box.Contains(point)) {
        const int32_t reach = std::max(size.y + 2 * std::max(margin, 1), ScaleForScreen(*this, kLeastHeight));
        AddTail(balloon, BS_BOTTOM, point, std::min(reach / 3, ScaleForScreen(*this, kBalloonTailWidth)));
    }
    DrawInfoBalloon(balloon, {});

    SetDrawOffset(box.maxX - margin - textWidth, box.minY + GetAttributes().fontSize / 2);
    SetColor(z48MakeRgba(5, 5, 5));
    DrawTextRotatedW(text, {1, 0}, false);
    const vec2i corner = box.GetMin() + vec2i(kBalloonIconGap + margin / 2, margin);
    DrawBalloonIcon(*this, first, corner);
    DrawBalloonIcon(*this, second, corner + vec2i(kBalloonIcon + kBalloonIconGap, 0));
}

recti CRenderer::DrawInfoToolBalloon(const vec2i& target, const z48Api::IIcon* icon, std::span<const recti> avoid,
                                     const TTextLines& lines, bool checkScripts) {
    constexpr int32_t kBorder = 5;
    constexpr vec2i kGrid = {50, 60};
    const z48PScopeExit restore([this, color = GetColor()] { SetColor(color); });
    const vec2i screen = GetViewportRect().GetSize();
    const recti area(kBorder, kBorder, screen.x - kBorder, screen.y - 2 * kBorder);
    const auto isComplex = [](const z48PWString& line) { return StrOps::HasComplexScript(line); };
    SetFontName(kBalloonFont);
    SetFontStyle(checkScripts && std::ranges::any_of(lines, isComplex) ? 0 : kBalloonFontStyle);

    const TBalloonSpacing spacing = MeasureBalloonLines(*this, lines);
    const int32_t leastHeight = std::max(spacing.band, IsIconThere(icon) ? kBalloonIcon + 2 * spacing.margin : 0);
    // An empty rectangle tells the caller that nothing was drawn. The check also ends the loop
    // below in time: the band alone is known to fit, so the last line is never taken off an empty
    // list.
    if (leastHeight > area.maxY - area.minY) return {};
    // The lines are cut down and shortened in this copy, so the caller's stay whole.
    m_balloonLines = lines;
    while (spacing.GetHeight(m_balloonLines.size()) > area.GetHeight()) m_balloonLines.pop_back();

    const int32_t textLeft = spacing.margin + (IsIconThere(icon) ? kBalloonIcon + kBalloonIconGap : 0);
    const int32_t frame = textLeft + spacing.margin;
    // FitBalloonLines shortens the lines in place, so the texts drawn later are the very ones
    // measured here.
    const vec2i size(frame + FitBalloonLines(*this, m_balloonLines, area.GetWidth() - kBorder - frame),
                     std::max(spacing.GetHeight(m_balloonLines.size()), leastHeight));
    const recti box = CBalloonPlacer(area, {screen.x / kGrid.x, screen.y / kGrid.y}, size, target).Place(avoid);

    TInfoBalloon balloon = {.box = box,
                            .textOffset = {textLeft, spacing.margin},
                            .tail = {},
                            .lineGap = spacing.gap,
                            .bandHeight = spacing.band};
    // A box that covers its target has no side to point from, so it goes without a tail.
    if (!box.Contains(target)) {
        AddTail(balloon, FindNearestSide(box, target), target,
                std::min(ScaleForScreen(*this, kBalloonTailWidth), size.y / 3));
    }
    DrawInfoBalloon(balloon, m_balloonLines);
    DrawBalloonIcon(*this, icon, box.GetMin() + vec2i(spacing.margin, spacing.margin));
    return box;
}
