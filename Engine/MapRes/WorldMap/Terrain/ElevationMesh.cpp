/*
 * Holds one square of elevation as a grid of heights cut into patches, and chooses how coarsely
 * each patch is drawn. `Init` takes over the heights and errors and derives the rest: the
 * positions of the grid lines, the height range of each patch and, with geomorphing, the slides.
 * `SelectLevels` stores levels and morph factors in the patches, and `Render` only reads them, so
 * the selection has to be made first when the view has changed. Questions for a height use the
 * same lines and samples and can follow the chosen levels.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationMesh.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "Engine/MapRes/WorldMap/Terrain/ElevationPatchPainter.h"
#include "Platform/Geometry/MapUnits.h"

// Is a level good enough at a distance?
struct z48PElevationMesh::TLevelTest {
    static constexpr uint32_t kPerfect = UINT32_MAX;

    int64_t scale;
    uint32_t threshold;

    uint32_t GetQuality(int64_t distanceSquared, int32_t error) const {
        const int64_t scaled = std::abs(scale * error);
        if (scaled == 0) return kPerfect;
        // Divides twice, as the square of `scaled` might not fit in 64 bits. The result is the
        // square of distance over scaled error: a distance of 1000 with a scaled error of 50 gives
        // 1000000 / 50 / 50 = 400.
        return static_cast<uint32_t>(std::clamp<int64_t>(distanceSquared / scaled / scaled, 0, kPerfect));
    }

    // Grows from 0, where a level has just become good enough, to all but 1, where the next one is about to.
    uint16_t GetMorphFactor(uint32_t quality, int64_t distanceSquared, int32_t nextError) const {
        if (nextError == 0 && quality == kPerfect) return 0;
        const int64_t range =
            int64_t{quality} - (nextError == 0 ? -1 : int64_t{GetQuality(distanceSquared, nextError)});
        if (range <= 0) return 0;
        // With a threshold of 100, a quality of 150 and 50 for the next level, the factor is 50 *
        // 65536 / 100 = 32768, which is half way.
        return static_cast<uint16_t>(std::min<int64_t>((int64_t{quality} - threshold) * 65536 / range, UINT16_MAX));
    }
};

bool z48PElevationMesh::Init(uint64_t key, z48std::vector<int16_t> heights, const recti& square,
                             z48std::vector<int16_t> errors, int32_t dataShift) {
    Release();
    const int32_t size = m_manager.GetGridSize(), patches = m_manager.GetPatchesPerSide();
    if (std::ssize(heights) != size * size || std::ssize(errors) != m_manager.GetErrorCount()) return false;
    try {
        // Everything that has to be allocated comes before the heights are taken over, so running
        // out of memory leaves an empty mesh and not half of one.
        m_lines.resize(size);
        if (m_manager.IsGeomorph()) m_morph.resize(heights.size());
        m_patches.resize(patches * patches);
    } catch (const std::bad_alloc&) {
        Release();
        return false;
    }
    m_key = key;
    m_heights = std::move(heights);
    m_errors = std::move(errors);
    m_dataShift = dataShift;

    const TElevationGrid grid{m_heights, size};
    BuildRows(square);
    // The patches' height ranges and the slides are read from the samples, so the gaps have to be
    // filled before either is computed.
    CompleteHeights(grid, dataShift);
    BuildPatches();
    if (m_manager.IsGeomorph()) ComputeMorphDeltas(grid, m_manager.GetLevels(), m_morph);
    return true;
}

void z48PElevationMesh::Release() {
    // Swapping with an empty temporary gives the memory back, which clearing a list would not.
    const auto release = [](auto&... lists) { (std::decay_t<decltype(lists)>().swap(lists), ...); };
    release(m_heights, m_errors, m_morph, m_patches, m_lines);
    m_key = 0;
    m_lowest = INT16_MAX;
    m_highest = INT16_MIN;
}

void z48PElevationMesh::BuildRows(const recti& square) {
    const int64_t last = m_manager.GetGridSize() - 1;
    const int64_t width = std::abs(int64_t{square.maxX} - square.minX);
    const int64_t height = std::abs(int64_t{square.maxY} - square.minY);
    for (int64_t i = 0; i < last; ++i) {
        m_lines[i] = {static_cast<int32_t>(square.minX + width * i / last),
                      static_cast<int32_t>(square.minY + height * i / last)};
    }
    m_lines[last] = {square.maxX, square.maxY};
}

void z48PElevationMesh::BuildPatches() {
    const int32_t span = m_manager.GetPatchSize() - 1, perSide = m_manager.GetPatchesPerSide();
    for (int32_t i = 0; i < std::ssize(m_patches); ++i) {
        TElevationPatch& patch = m_patches[i];
        // Neighbouring patches share a line of samples, so they start one less than their size
        // apart: with 17 samples a side and 4 patches in a row, patch 5 starts at column 16, row
        // 16.
        patch.column = static_cast<int16_t>(i % perSide * span);
        patch.row = static_cast<int16_t>(i / perSide * span);
        patch.lowest = INT16_MAX;
        patch.highest = INT16_MIN;
        for (int32_t row = patch.row; row <= patch.row + span; ++row) {
            const int16_t* first = &m_heights[row * m_manager.GetGridSize() + patch.column];
            const auto [lowest, highest] = std::minmax_element(first, first + span + 1);
            patch.lowest = std::min(patch.lowest, *lowest);
            patch.highest = std::max(patch.highest, *highest);
        }
        m_lowest = std::min(m_lowest, patch.lowest);
        m_highest = std::max(m_highest, patch.highest);
    }
}

size_t z48PElevationMesh::GetMemorySize() const {
    const auto bytes = [](const auto&... lists) { return (std::span(lists).size_bytes() + ...); };
    return bytes(m_heights, m_errors, m_morph, m_patches, m_lines);
}

int32_t z48PElevationMesh::GetWrapOffset() const {
    return static_cast<int32_t>(m_wrap) * kWorldWidth;
}

z48PElevationMesh::TPatchBounds z48PElevationMesh::GetPatchBounds(const TElevationPatch& patch) const {
    // The shift rounds down for negative values too, so adding half a unit gives the nearest one
    // on both sides of zero: -24 >> 5 is -1, where a division by 32 would give 0.
    const auto round = [](int32_t fine) { return (fine + kFineUnits / 2) >> 5; };
    const int32_t span = m_manager.GetPatchSize() - 1;
    const int32_t x1 = round(m_lines[patch.column].x) + GetWrapOffset();
    const int32_t x2 = round(m_lines[patch.column + span].x) + GetWrapOffset();
    const int32_t y1 = round(m_lines[patch.row].y), y2 = round(m_lines[patch.row + span].y);
    return {recti(x1, y1, x2, y2), {(x1 + x2) / 2, (patch.lowest + patch.highest) / 2, (y1 + y2) / 2}};
}

void z48PElevationMesh::SelectLevels(uint32_t lowest, uint32_t highest, uint16_t edgeLimits) {
    const TLevelTest test{m_manager.GetErrorScale(), m_manager.GetErrorThreshold()};
    const auto coarsest = static_cast<int32_t>(std::min<uint32_t>(highest, m_manager.GetLevels()));
    const size_t perSide = m_manager.GetPatchesPerSide();
    m_lowestLevel = INT16_MAX;
    m_highestLevel = 0;
    for (size_t i = 0; i < m_patches.size(); ++i) {
        const size_t column = i % perSide, row = i / perSide;
        const bool isAtEdge[] = {column == 0, column == perSide - 1, row == 0, row == perSide - 1};
        int32_t allowed = coarsest;
        for (int32_t edge = 0; edge < 4; ++edge) {
            // Each edge has four bits, from the lowest up: first column, last column, first row,
            // last row. A corner patch obeys the stricter of its two: with 0x3214 the one at
            // column 0, row 0 may reach level 2, the smaller of 4 and 2.
            if (isAtEdge[edge]) allowed = std::min(allowed, edgeLimits >> 4 * edge & 15);
        }
        // An edge limit wins over the lowest level asked for, so the range that is passed on is
        // never empty.
        SelectLevel(i, test, static_cast<int32_t>(std::min<uint32_t>(lowest, allowed)), allowed);
    }
}

void z48PElevationMesh::SelectLevel(size_t index, const TLevelTest& test, int32_t lowest, int32_t highest) {
    TElevationPatch& patch = m_patches[index];
    const TPatchBounds bounds = GetPatchBounds(patch);
    if (!m_manager.IsPatchVisible(bounds.box, patch.lowest, patch.highest)) {
        // The morph factors stay as they were, so nothing may read them while the patch is
        // invisible.
        patch.level = TElevationPatch::kInvisible;
        return;
    }
    const int64_t distance = m_manager.GetDistanceSquared(bounds.centre);
    const int32_t levels = m_manager.GetLevels();
    const auto error = [&](int32_t level) { return m_errors[index * levels + level - 1]; };
    patch.level = 0;
    patch.morph = {};
    for (int32_t level = highest; level >= lowest; --level) {
        // The lowest level is taken without a test, as there is nothing finer to fall back on.
        // That also keeps level 0 away from the errors, which start with level 1.
        const uint32_t quality = level == lowest ? TLevelTest::kPerfect : test.GetQuality(distance, error(level));
        if (quality <= test.threshold) continue;
        patch.level = static_cast<int16_t>(level);
        m_lowestLevel = std::min(m_lowestLevel, patch.level);
        m_highestLevel = std::max(m_highestLevel, patch.level);
        // The coarsest level has no next one to slide into, and no error is stored beyond it.
        if (m_manager.IsGeomorph() && level < levels) {
            ShareMorph(index, test.GetMorphFactor(quality, distance, error(level + 1)));
        }
        return;
    }
}

// The patches to the left and above have had their turn.
void z48PElevationMesh::ShareMorph(size_t index, uint16_t factor) {
    TElevationPatch& patch = m_patches[index];
    patch.morph = {factor, factor, factor, factor, factor};
    const auto share = [&](const TElevationPatch& other, uint16_t& theirs, uint16_t& ours) {
        // Both sides of a shared edge get the same average, so that its samples move alike:
        // factors of 10000 and 30000 put 20000 on each. An invisible neighbour is left out, as its
        // factors may be old.
        if (other.level != TElevationPatch::kInvisible) theirs = ours = (other.morph.own + factor) / 2;
    };
    if (patch.column > 0) {
        TElevationPatch& left = m_patches[index - 1];
        share(left, left.morph.right, patch.morph.left);
    }
    if (patch.row > 0) {
        TElevationPatch& above = m_patches[index - m_manager.GetPatchesPerSide()];
        share(above, above.morph.bottom, patch.morph.top);
    }
}

bool z48PElevationMesh::Render() const {
    if (IsEmpty() || !CElevationPatchPainter::HasBuffers(m_manager)) return false;
    if (IsFlat()) {
        CElevationPatchPainter(*this, m_patches.front()).DrawFlatMesh();
        return true;
    }
    for (const TElevationPatch& patch : m_patches) {
        if (patch.level != TElevationPatch::kInvisible) CElevationPatchPainter(*this, patch).Draw();
    }
    return true;
}

// Of a point inside the square. The far border belongs to the last cell.
vec2i z48PElevationMesh::FindCell(const vec2i& finePoint, int32_t level) const {
    const int64_t cells = (m_manager.GetGridSize() - 1) >> level;
    const auto find = [cells](int64_t value, int64_t first, int64_t last) {
        return first == last ? 0 : static_cast<int32_t>(std::min((value - first) * cells / (last - first), cells - 1));
    };
    return {find(finePoint.x, m_lines.front().x, m_lines.back().x),
            find(finePoint.y, m_lines.front().y, m_lines.back().y)};
}

int32_t z48PElevationMesh::GetHeight(const vec2i& point, bool atChosenLevel, bool interpolate) const {
    if (IsEmpty() || IsFlat()) return 0;
    const auto inside = [](int64_t value, int64_t first, int64_t last) {
        // A point outside the square gets the height of the nearest place on its border.
        return static_cast<int32_t>(std::max(first, std::min(value * kFineUnits, last)));
    };
    const vec2i fine(inside(point.x, m_lines.front().x, m_lines.back().x),
                     inside(point.y, m_lines.front().y, m_lines.back().y));
    int32_t level = 0;
    if (atChosenLevel) {
        // At the coarsest level a cell is a whole patch, so the cell found is the patch's place. A
        // level below 0 counts as 0.
        const vec2i patch = FindCell(fine, m_manager.GetLevels());
        level = std::max<int32_t>(GetPatch(patch.x, patch.y).level, 0);
    }
    const vec2i cell = FindCell(fine, level);
    const int32_t left = cell.x << level, right = (cell.x + 1) << level;
    const int32_t top = cell.y << level, bottom = (cell.y + 1) << level;
    const int64_t fromLeft = fine.x - m_lines[left].x, toRight = m_lines[right].x - fine.x;
    const int64_t fromTop = fine.y - m_lines[top].y, toBottom = m_lines[bottom].y - fine.y;
    // The nearest corner; half way between two, the further line wins.
    if (!interpolate) return GetSample(fromLeft < toRight ? left : right, toBottom <= fromTop ? bottom : top);

    // Each blend adds 16 bits of fraction.
    const auto blend = [](int64_t a, int64_t b, int64_t fromA, int64_t toB, int64_t withoutExtent) {
        const int64_t extent = fromA + toB;
        // The weights are crosswise, so the nearer end counts more: from 100 to 200 with distances
        // of 1 and 3 they are 49152 and 16384, which gives 125 * 65536. Lines that coincide leave
        // nothing to divide by, so one value is taken as it is.
        return extent == 0 ? withoutExtent * 65536 : a * (toB * 65536 / extent) + b * (fromA * 65536 / extent);
    };
    const auto alongRow = [&](int32_t row) {
        return blend(GetSample(left, row), GetSample(right, row), fromLeft, toRight, GetSample(left, row));
    };
    const int64_t height = blend(alongRow(top), alongRow(bottom), fromTop, toBottom, alongRow(bottom));
    // Two blends have left 32 bits of fraction; adding half before the shift rounds to the nearest
    // height.
    return static_cast<int32_t>((height + (int64_t{1} << 31)) >> 32);
}
