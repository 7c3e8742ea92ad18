/*
 * Keeps a line as a start and a list of directed steps, so that cutting, reversing and moving it
 * need no list of points. Places along it are found by walking the steps from the start and adding
 * up their ways. The methods that change the steps keep m_length equal to the sum of their
 * lengths. The two free functions at the end measure a plain polyline by the same octagonal steps
 * that Assign would store, so distances fit both forms.
 */
#include "Engine/Managers/Labels/Geometry/LabelPath.h"

#include <algorithm>

#include "Platform/Geometry/OctagonalLength.h"

TSegmentDir TSegmentDir::Exact(const vec2d& from, const vec2d& to) {
    const double length = from.GetDistance(to);
    return length > 0 ? TSegmentDir{(to - from) / length, length} : TSegmentDir();
}

TSegmentDir TSegmentDir::Octagonal(const vec2i& from, const vec2i& to) {
    // The differences are taken in 64 bits, since those of two far-apart 32-bit points can
    // overflow.
    const auto length = static_cast<double>(GetOctagonalLength(int64_t{to.x} - from.x, int64_t{to.y} - from.y));
    return length > 0 ? TSegmentDir{(vec2d(to) - vec2d(from)) / length, length} : TSegmentDir();
}

void TLabelPath::Reset(const vec2d& start) {
    m_start = start;
    m_steps.clear();
    m_length = 0;
}

void TLabelPath::Assign(std::span<const vec2i> polyline) {
    Reset(polyline.empty() ? vec2d() : vec2d(polyline[0]));
    for (size_t i = 1; i < polyline.size(); ++i) Append(TSegmentDir::Octagonal(polyline[i - 1], polyline[i]));
}

// The other path must not be this one, because Reset clears the steps before they are read.
void TLabelPath::ExtractSubPath(const TLabelPath& path, double from, double to) {
    Reset(path.m_start);
    double passed = 0;
    for (const TSegmentDir& step : path.m_steps) {
        if (passed >= to) break;
        // For two steps of 10 and the range 4 to 15, the first gives 4 and 10, which moves the
        // start by 4 and adds a step of 6; the second gives 0 and 5. A step wholly before the
        // range only moves the start.
        const double begin = std::clamp(from - passed, 0.0, step.length), end = std::min(to - passed, step.length);
        m_start += step.unit * begin;
        if (end > begin) Append({step.unit, end - begin});
        passed += step.length;
    }
}

void TLabelPath::Append(const TSegmentDir& step) {
    m_steps.push_back(step);
    m_length += step.length;
}

void TLabelPath::Replace(size_t first, size_t count, std::span<const TSegmentDir> steps) {
    const auto at = m_steps.begin() + static_cast<ptrdiff_t>(first);
    // Erasing invalidates `at`, so the insertion uses the iterator that erase returns. The new
    // steps must not be a view of this path's own.
    m_steps.insert(m_steps.erase(at, at + static_cast<ptrdiff_t>(count)), steps.begin(), steps.end());
    m_length = 0;
    for (const TSegmentDir& step : m_steps) m_length += step.length;
}

void TLabelPath::Reverse() {
    // The end has to be taken before the steps are turned round, as it is computed from them.
    m_start = GetEnd();
    std::reverse(m_steps.begin(), m_steps.end());
    for (TSegmentDir& step : m_steps) step.unit = -step.unit;
}

vec2d TLabelPath::GetEnd() const {
    vec2d end = m_start;
    for (const TSegmentDir& step : m_steps) end += step.GetWay();
    return end;
}

vec2i TLabelPath::PointAt(double distance) const {
    vec2d start = m_start;
    for (const TSegmentDir& step : m_steps) {
        // With steps of 10 and 20, the distance 15 lies 5 into the second. A negative distance
        // matches no step and so yields the end.
        if (distance >= 0 && distance <= step.length) return ToPixel(start + step.unit * distance);
        start += step.GetWay();
        distance -= step.length;
    }
    return ToPixel(start);
}

vec2d TLabelPath::AverageDirection() const {
    return TSegmentDir::Exact(m_start, GetEnd()).unit;
}

double PolylineLength(std::span<const vec2i> polyline) {
    double length = 0;
    for (size_t i = 1; i < polyline.size(); ++i) length += TSegmentDir::Octagonal(polyline[i - 1], polyline[i]).length;
    return length;
}

vec2i PointAtDistance(std::span<const vec2i> polyline, double distance) {
    for (size_t i = 1; i < polyline.size(); ++i) {
        const TSegmentDir step = TSegmentDir::Octagonal(polyline[i - 1], polyline[i]);
        if (distance >= 0 && distance <= step.length) return ToPixel(vec2d(polyline[i - 1]) + step.unit * distance);
        distance -= step.length;
    }
    return polyline.empty() ? vec2i() : polyline.back();
}
