/*
 * Fills the named built-up and industrial areas of a region with rectangular buildings along their
 * streets. For each such area a Builder lays a raster of free squares over it, then takes away the
 * roads, the lines and the areas that leave no room. It walks both sides of each street that has
 * houses, puts a building wherever the raster is free, and takes that ground at once, so that
 * later ones keep their distance. The sizes vary by a generator with a fixed seed, so the same
 * region gives the same buildings.
 */
#include "sample/map/region/SampleBuildings.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "sample/card/RingCutter.h"

namespace {

// Lengths are metres. The frontage is parallel to the street.
struct Style {
    double frontage;
    double depth;
    // Kept free on all four sides of a building.
    double gap;
    double setback;  // from the middle of the street
    // For a building of the usual depth; it grows and shrinks with the depth.
    double height;
};
constexpr Style kNewHouses = {15, 12, 9, 13, 8}, kOldHouses = {19, 16, 3, 10, 14}, kWorks = {62, 44, 20, 24, 10};

// Where one may still build, in squares of a few map units.
class Plots {
public:
    // Nothing is free until Mark says so. A box 30 units wide has 30 / 3 + 1 = 11 columns, so that
    // its far edge also has squares. m_free is sized from m_width, which must be declared before
    // it.
    explicit Plots(const recti& box)
        : m_box(box), m_width(box.GetWidth() / kSide + 1), m_free(m_width * (box.GetHeight() / kSide + 1)) {}

    void Mark(const std::vector<vec2i>& outline, bool free) {
        ForEachRow(outline, [free](char* first, char* last) { std::fill(first, last, free); });
    }
    void TakeAround(const vec2i& place, int32_t reach) {
        // The fill below has no clamp, so a block that does not fit into the box is left out as a
        // whole.
        if (!m_box.Contains(recti(place, reach, reach))) return;
        const vec2i first = (place - m_box.GetMin()) / kSide - vec2i(reach, reach) / kSide;
        // A reach of 6 takes 6 / 3 = 2 squares on each side of the middle one, so 5 by 5.
        const int32_t side = reach / kSide * 2 + 1;
        for (int32_t row = 0; row < side; ++row) std::fill_n(&m_free[(first.y + row) * m_width + first.x], side, false);
    }
    bool IsFree(const vec2i& place) const {
        const vec2i at = (place - m_box.GetMin()) / kSide;
        return m_box.Contains(place) && m_free[at.y * m_width + at.x];
    }

private:
    static constexpr int32_t kSide = 3;

    // Calls visit(first, last) for the squares of each row that lie inside the outline, last being
    // one past the end.
    template <class Visit>
    void ForEachRow(const std::vector<vec2i>& outline, Visit visit) {
        recti box;
        box.SetFromPoints(outline);
        if (!box.Intersect(m_box)) return;
        for (int32_t row = (box.minY - m_box.minY) / kSide; row <= (box.maxY - m_box.minY) / kSide; ++row) {
            // Each row is cut along its middle. The crossings go in pairs, into the outline and
            // out again, hence the steps of two below.
            const std::vector<double> places = CrossRing(outline, m_box.minY + (row + 0.5) * kSide);
            const auto at = [&](double x) {
                return m_free.data() + row * m_width +
                       std::clamp<int64_t>(std::lround((x - m_box.minX) / kSide), 0, m_width);
            };
            for (size_t i = 1; i < places.size(); i += 2) visit(at(places[i - 1]), at(places[i]));
        }
    }

    const recti m_box;
    const int32_t m_width;
    std::vector<char> m_free;
};

class Builder {
public:
    Builder(const SampleRegion& region, const SampleArea& quarter, const Style& style)
        : m_style(style), m_box(GetBox(quarter.outline)), m_plots(m_box) {
        // This must come first: it frees the whole quarter, roads included, and the steps after it
        // only take away.
        m_plots.Mark(quarter.outline, true);
        for (const SampleArea& area : region.areas) {
            if (area.IsLine()) {
                KeepClear(area.outline);
            } else if (area.type > SampleArea::Industry) {
                m_plots.Mark(area.outline, false);
            }
        }
        for (const SampleLink& link : region.links) KeepClear(link.points);
    }

    void BuildAlong(const std::vector<vec2i>& street, std::vector<SampleArea>& buildings) {
        for (const double side : {1, -1}) {
            Walk(street, 4, [&](const vec2d& place, const vec2d& way) {
                // To the right of the way for side 1, to the left for -1: going east (1, 0) gives
                // south (0, -1).
                const vec2d away = vec2d(way.y, -way.x) * side;
                if (!m_plots.IsFree(ToMap(place + away * m_style.setback))) return;
                const double frontage = m_style.frontage * Vary(), depth = m_style.depth * Vary();
                const vec2d corner = place + away * m_style.setback;
                const std::vector<vec2i> outline = MakeRectangle(corner, way * frontage, away * depth);
                const auto isFree = [&](const vec2i& point) { return m_plots.IsFree(point); };
                // The four corners and the middle are tested. outline[0] and outline[2] must be
                // opposite corners, as MakeRectangle returns them.
                if (!std::ranges::all_of(outline, isFree) || !isFree((outline[0] + outline[2]) / 2)) return;
                buildings.push_back({SampleArea::Building, {}, outline, m_style.height * depth / m_style.depth});
                // With a frontage of 15 and a gap of 9, a strip 33 metres long is taken, so the
                // next steps of the walk find no room until they are past it.
                m_plots.Mark(MakeRectangle(corner - (way + away) * m_style.gap, way * (frontage + 2 * m_style.gap),
                                           away * (depth + 2 * m_style.gap)),
                             false);
            });
        }
    }

private:
    static recti GetBox(const std::vector<vec2i>& points) {
        recti box;
        box.SetFromPoints(points);
        box.Inflate(20, 20);
        return box;
    }
    static vec2i ToMap(const vec2d& metres) {
        return {static_cast<int32_t>(metres.x / kMetres.x), static_cast<int32_t>(metres.y / kMetres.y)};
    }
    // On the raster that areas are stored on, so that opposite walls stay parallel.
    static std::vector<vec2i> MakeRectangle(const vec2d& corner, const vec2d& first, const vec2d& second) {
        // Halving, rounding and doubling gives even units: 7.4 becomes 8. The sides are rounded
        // rather than the corners, so both walls of a pair get the same vector.
        const auto snap = [](const vec2d& metres) {
            return vec2i(z48Round<int32_t>(metres.x / kMetres.x / 2), z48Round<int32_t>(metres.y / kMetres.y / 2)) * 2;
        };
        const vec2i start = snap(corner), a = snap(first), b = snap(second);
        return {start, start + a, start + a + b, start + b};
    }
    // One of 0.8, 0.9, 1.0, 1.1 and 1.2.
    double Vary() { return 0.8 + static_cast<double>(m_random() % 5) / 10; }

    // Calls visit(place, direction) every so many metres.
    template <class Visit>
    void Walk(const std::vector<vec2i>& line, double step, Visit visit) const {
        // What is left of a step carries over to the next piece: after 10 metres in steps of 4,
        // with visits at 0, 4 and 8, the next piece starts at 2. A piece without length gets no
        // visit, so nothing is divided by 0.
        double at = 0;
        for (size_t i = 1; i < line.size(); ++i) {
            if (!m_box.Intersects({line[i - 1], line[i]})) continue;
            const vec2d from(line[i - 1].x * kMetres.x, line[i - 1].y * kMetres.y);
            const vec2d way = vec2d(line[i].x * kMetres.x, line[i].y * kMetres.y) - from;
            const double length = way.GetLength();
            for (; at < length; at += step) visit(from + way * (at / length), way * (1 / length));
            at -= length;
        }
    }
    void KeepClear(const std::vector<vec2i>& line) {
        Walk(line, 6, [&](const vec2d& place, const vec2d&) { m_plots.TakeAround(ToMap(place), 6); });
    }

    static constexpr vec2d kMetres = SampleRegion::kMetresPerUnit;

    const Style m_style;
    const recti m_box;
    Plots m_plots;
    std::minstd_rand m_random;
};

}  // namespace

// The buildings are gathered apart and added at the end, as growing region.areas would break the
// loop over it and the reference to the current area.
void AddBuildings(SampleRegion& region) {
    std::vector<SampleArea> buildings;
    for (const SampleArea& area : region.areas) {
        const bool isWorks = area.type == SampleArea::Industry;
        if (area.name.IsEmpty() || (area.type != SampleArea::BuiltUp && !isWorks)) continue;
        Builder builder(region, area, isWorks ? kWorks : area.name.german == u"Altstadt" ? kOldHouses : kNewHouses);
        for (const SampleLink& link : region.links) {
            if (link.HasHouses()) builder.BuildAlong(link.points, buildings);
        }
    }
    region.areas.insert(region.areas.end(), buildings.begin(), buildings.end());
}
