#include "Engine/Managers/Labels/Streets/UprightName.h"

#include "Engine/Managers/Labels/Fitting/LineNames.h"
#include "Engine/Managers/Labels/Words/Words.h"

namespace {

constexpr double kRowSpacing = 1.3;
// Of a direction's x: on a road steeper than this, characters stand above each other and need their descent too.
constexpr double kColumn = 0.6;
constexpr int32_t kRoomOfNewCell = 5;  // pixels at the scale 1

class CUprightCells {
public:
    struct TCell {
        std::u16string_view character;
        recti box;
    };

    CUprightCells(const CRenderer& renderer, std::u16string_view name, const vec2d& direction)
        : m_renderer(renderer), m_name(name), m_direction(direction) {}

    double GetLength() const {
        double length = 0;
        for (size_t at = 0; at < m_name.size(); at += GetCharacter(at).size()) {
            length += GetAdvance(MeasureName(m_renderer, GetCharacter(at)));
        }
        return length;
    }

    // Ends at the first cell that is not accepted.
    template <class Accept>
    bool AcceptAll(vec2d pen, Accept accept) const {
        for (size_t at = 0; at < m_name.size(); at += GetCharacter(at).size()) {
            const int32_t width = MeasureName(m_renderer, GetCharacter(at));
            const vec2d way = m_direction * GetAdvance(width);
            const recti box(ToPixel(pen + way / 2), (width + 1) / 2, (m_renderer.GetTextHeight() + 1) / 2);
            if (!accept(TCell{GetCharacter(at), box})) return false;
            pen += way;
        }
        return true;
    }

private:
    std::u16string_view GetCharacter(size_t at) const {
        const bool isPair = m_name[at] >= 0xD800 && m_name[at] < 0xDC00;
        return m_name.substr(at, isPair ? 2 : 1);
    }

    double GetAdvance(int32_t width) const {
        const double across = std::abs(m_direction.x), down = std::abs(m_direction.y);
        if (across >= down) return width / across;
        return kRowSpacing * (across < kColumn ? m_renderer.GetTextHeight() : m_renderer.GetFontAscent()) / down;
    }

    const CRenderer& m_renderer;
    std::u16string_view m_name;
    vec2d m_direction;
};

}  // namespace

EPlacement DrawUprightName(CLabelFrame& frame, const CLabel& source, z48PWTextRef name, TStraightPlace place) {
    if (-place.road.unit.y > std::abs(place.road.unit.x)) place.road.unit = -place.road.unit;
    const CUprightCells cells(frame.renderer, name.View(), place.road.unit);
    const TSegment line = place.GetLine(cells.GetLength());
    const bool isHeld = !place.IsNew() && frame.IsSticky();
    if ((!isHeld && place.road.length < line.dir.length / 2) || IsRepeatedAtEnds(frame, name, place, line)) {
        return EPlacement::None;
    }
    const int32_t room = place.IsNew() && frame.IsSticky() ? kRoomOfNewCell * frame.scale : 0;
    const auto isFree = [&](CUprightCells::TCell cell) {
        cell.box.Inflate(room, room);
        return frame.IsFree(cell.box);
    };
    if (!cells.AcceptAll(line.start, isFree)) return EPlacement::None;

    frame.BeginLabel(&source);
    const TCentredTexts centred(frame.renderer);
    const TTextHalo halo = GetReadableHalo(frame);
    cells.AcceptAll(line.start, [&](const CUprightCells::TCell& cell) {
        frame.AddText(cell.character, cell.box.GetCenter(), halo);
        frame.Occupy(cell.box);
        return true;
    });
    frame.RememberName(GetLineNameStore(frame), name, ToPixel(line.start));
    return EPlacement::Placed;
}
