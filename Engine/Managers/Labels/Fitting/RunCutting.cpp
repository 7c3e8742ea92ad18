#include "Engine/Managers/Labels/Fitting/RunCutting.h"

#include <algorithm>
#include <utility>

namespace {

// Turns are the distance between two directions.
constexpr double kSharpTurn = 1.147;  // 70 degrees
constexpr double kSlightTurn = 0.17;  // 10 degrees
constexpr double kShortestStep = 5;

constexpr double kTextWidthsInPiece = 10;

class CRunCutter {
public:
    CRunCutter(std::span<const vec2i> points, CLabelPathList& runs)
        : m_points(points), m_runs(runs), m_isRightward(points[0].x <= points[1].x) {}

    void Cut() {
        for (size_t corner = 1; corner + 1 < m_points.size(); ++corner) PassCorner(corner);
        StepTo(m_points.size() - 1);
        CloseRun();
    }

private:
    void PassCorner(size_t corner) {
        const TSegmentDir before = TSegmentDir::Octagonal(m_points[m_accepted], m_points[corner]);
        const TSegmentDir behind = TSegmentDir::Octagonal(m_points[corner], m_points[corner + 1]);
        if (std::abs(behind.unit.x) > kNearlyVertical && (behind.unit.x > 0) != m_isRightward) {
            StepTo(corner);
            CloseRun();
            m_isRightward = !m_isRightward;
            return;
        }
        if (before.length == 0) return;

        const double turn = behind.length > 0 ? before.unit.GetDistance(behind.unit) : 0;
        const bool straysLessThanPixel = turn <= kSlightTurn && turn * before.length < 1;
        if (behind.length > 0 && straysLessThanPixel) return;
        // Of two short steps in a row the second is taken, or a tight curve would vanish.
        if (before.length < kShortestStep && m_skipped != corner - 1) {
            m_skipped = corner;
        } else {
            StepTo(corner);
        }
        if (turn > kSharpTurn) CloseRun();
    }

    void StepTo(size_t point) {
        const vec2i& from = m_points[std::exchange(m_accepted, point)];
        if (from == m_points[point]) return;
        if (!m_run) {
            m_run = &m_runs.Add();
            m_run->Reset(vec2d(from));
        }
        m_run->Append(TSegmentDir::Octagonal(from, m_points[point]));
    }

    void CloseRun() {
        if (!m_run) return;
        if (!IsReadable(m_run->AverageDirection())) m_run->Reverse();
        const std::span<TLabelPath> runs = m_runs.Get();
        const auto shorter = std::partition_point(runs.begin(), runs.end() - 1, [this](const TLabelPath& run) {
            return run.GetLength() >= m_run->GetLength();
        });
        std::rotate(shorter, runs.end() - 1, runs.end());
        m_run = nullptr;
    }

    std::span<const vec2i> m_points;
    CLabelPathList& m_runs;
    TLabelPath* m_run = nullptr;  // the last of them, while it is open
    bool m_isRightward;
    size_t m_accepted = 0;
    size_t m_skipped = SIZE_MAX;
};

}  // namespace

TLabelPath& CLabelPathList::Add() {
    if (m_count == m_paths.size()) m_paths.emplace_back();
    return m_paths[m_count++];
}

void CutIntoRuns(std::span<const vec2i> polyline, CLabelPathList& runs) {
    runs.Clear();
    if (polyline.size() >= 2) CRunCutter(polyline, runs).Cut();
}

void SplitLongRun(const TLabelPath& run, int32_t textWidth, CLabelPathList& pieces) {
    pieces.Clear();
    if (textWidth <= 0) return;
    const int32_t count = std::max(z48Round<int32_t>(run.GetLength() / textWidth / kTextWidthsInPiece), 1);
    const double length = run.GetLength() / count;
    if (length <= textWidth) return;
    for (int32_t i = 0; i < count; ++i) pieces.Add().ExtractSubPath(run, i * length, (i + 1) * length);
}
