// A line from one end to the other, in places that lie a step apart: arrows and symbols are set along it.
//
// Lengths are map units northward; a map unit eastward measures less by the longitude scale.
#pragma once

#include <span>

#include "Platform/Geometry/Vector2.h"

class CLineWalk {
public:
    struct TSegment {
        vec2d start;
        vec2d way;  // of length 1, or (0, 0)
        double length = 0;
    };

    // The scale must not be 0.
    CLineWalk(std::span<const vec2i> line, bool forward, double longitudeScale)
        : first(line.front()), last(line.back()), m_line(line), m_forward(forward), m_scale(longitudeScale) {
        if (!forward) std::swap(first, last);
    }

    // Where it really begins and ends.
    vec2i first;
    vec2i last;

    size_t GetCount() const { return m_line.size() - 1; }
    TSegment GetSegment(size_t index) const {
        const vec2d start = Stretch(GetPoint(index)), way = Stretch(GetPoint(index + 1)) - start;
        const double length = way.GetLength();
        return {start, length > 0 ? way * (1 / length) : vec2d(), length};
    }
    double GetLength() const {
        double length = 0;
        for (size_t i = 0; i < GetCount(); ++i) length += GetSegment(i).length;
        return length;
    }
    // On the map, in parts of a map unit.
    vec2i ToMap(const vec2d& place, int32_t parts) const {
        return {z48Round<int32_t>(place.x / m_scale * parts), z48Round<int32_t>(place.y * parts)};
    }

    // Calls visit(segment, place on it, length of the next one) for so many places. The last two segments have no next
    // one.
    template <class Visit>
    void VisitPlaces(double place, double step, size_t count, Visit visit) const {
        for (size_t i = 0; i < GetCount() && count > 0; ++i) {
            const TSegment segment = GetSegment(i);
            const double next = i + 2 < GetCount() ? GetSegment(i + 1).length : 0;
            for (; place < segment.length && count > 0; place += step, --count) visit(segment, place, next);
            place -= segment.length;
        }
    }

private:
    vec2i GetPoint(size_t index) const {
        if (index == 0) return first;
        if (index == GetCount()) return last;
        return m_line[m_forward ? index : GetCount() - index];
    }
    vec2d Stretch(const vec2i& point) const { return {point.x * m_scale, static_cast<double>(point.y)}; }

    std::span<const vec2i> m_line;
    bool m_forward;
    double m_scale;
};
