/*
 * Draws a patch in three stages: fans along edges with a coarser neighbour, strips for the cells
 * that remain, then skirts. Draw looks across all four edges first, because the sides collected in
 * m_stitched and m_skirted decide how the later stages cut their cells and corners. Vertices get
 * their height, slide and scale in MakeVertex. Strips and fans share one buffer of the manager, so
 * each has to be handed over before the next is begun.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationPatchPainter.h"

#include <algorithm>

const std::array<CElevationPatchPainter::TEdge, 4> CElevationPatchPainter::kEdges = {{
    {ES_LEFT, ES_TOP, ES_BOTTOM, true, false},
    {ES_TOP, ES_LEFT, ES_RIGHT, false, false},
    {ES_RIGHT, ES_TOP, ES_BOTTOM, true, true},
    {ES_BOTTOM, ES_LEFT, ES_RIGHT, false, true},
}};

void CElevationPatchPainter::Draw() {
    std::array<int32_t, kEdges.size()> levels;
    for (size_t i = 0; i < kEdges.size(); ++i) {
        levels[i] = LookAcross(kEdges[i]);
        if (levels[i] > m_patch.level) m_stitched |= kEdges[i].side;
    }
    for (size_t i = 0; i < kEdges.size(); ++i) {
        if (m_stitched & kEdges[i].side) EmitEdgeFans(kEdges[i], levels[i]);
    }
    EmitInterior();
    for (const TEdge& edge : kEdges) {
        if (m_skirted & edge.side) EmitSkirt(edge);
    }
}

// Samples count from m_patch, so the painter must hold the mesh's first patch; from another one
// the far corners would fall outside the grid. The zigzag order of the corners makes two triangles
// of the strip.
void CElevationPatchPainter::DrawFlatMesh() {
    const int32_t last = m_manager.GetGridSize() - 1;
    TElevationVertexBuffer& strip = m_manager.m_strip;
    strip.Clear();
    for (const vec2i& corner : {vec2i(0, 0), vec2i(last, 0), vec2i(0, last), vec2i(last, last)}) {
        strip.Add(MakeVertex(corner, 0));
    }
    m_manager.DrawStrip(m_mesh, strip, ES_NONE);
}

// The level of the patch beyond an edge, in this mesh's samples. Notes a skirt where there is none.
int32_t CElevationPatchPainter::LookAcross(const TEdge& edge) {
    const int32_t count = m_manager.GetPatchesPerSide();
    int32_t along = (edge.isColumn ? m_patch.row : m_patch.column) / m_span;
    int32_t across = (edge.isColumn ? m_patch.column : m_patch.row) / m_span + (edge.isFar ? 1 : -1);
    TElevationNeighbour neighbour{&m_mesh};
    if (across < 0 || across >= count) {
        neighbour = m_manager.GetNeighbourMesh(m_mesh, edge.side);
        if (!neighbour.mesh || neighbour.mesh->IsEmpty()) {
            if (m_manager.UseSkirts()) m_skirted |= edge.side;
            return m_patch.level;
        }
        across = edge.isFar ? 0 : count - 1;
        // With a neighbour twice as large the shift is 1: at offset 4, patch 5 along this edge
        // meets patch 4 + (5 >> 1) = 6.
        along = std::clamp(neighbour.offset + (along >> neighbour.levelShift), 0, count - 1);
    }
    const int32_t level =
        (edge.isColumn ? neighbour.mesh->GetPatch(across, along) : neighbour.mesh->GetPatch(along, across)).level;
    if (level == TElevationPatch::kInvisible) return m_patch.level;
    // Level 2 in a neighbour twice as large spaces its vertices like level 3 here. The cap keeps a
    // fan from growing longer than the patch's edge.
    return std::min(level + neighbour.levelShift, m_manager.GetLevels());
}

// Two stitched edges share their corner cell along its diagonal.
void CElevationPatchPainter::EmitEdgeFans(const TEdge& edge, int32_t neighbourLevel) {
    const int32_t step = GetStep(), length = 1 << neighbourLevel;
    const int32_t first = GetInset(edge.start), last = m_span - GetInset(edge.end);
    TElevationVertexBuffer& fan = m_manager.m_strip;
    // With a span of 8, a patch of level 0 beside level 2 gets two fans. The first runs from edge
    // sample 0 through inner samples 0 to 4 to edge sample 4; if the start edge is stitched too,
    // the inner ones begin at 1.
    for (int32_t start = 0; start < m_span; start += length) {
        fan.Clear();
        fan.Add(MakeVertex(GetSample(edge, start, 0), neighbourLevel));
        for (int32_t i = std::max(start, first); i <= std::min(start + length, last); i += step) {
            fan.Add(MakeVertex(GetSample(edge, i, step), m_patch.level));
        }
        fan.Add(MakeVertex(GetSample(edge, start + length, 0), neighbourLevel));
        m_manager.DrawFan(m_mesh, fan);
    }
}

void CElevationPatchPainter::EmitInterior() {
    const int32_t step = GetStep();
    TElevationVertexBuffer& strip = m_manager.m_strip;
    for (int32_t y = GetInset(ES_TOP); y < m_span - GetInset(ES_BOTTOM); y += step) {
        strip.Clear();
        for (int32_t x = GetInset(ES_LEFT); x <= m_span - GetInset(ES_RIGHT); x += step) {
            strip.Add(MakeVertex({x, y + step}, m_patch.level));
            strip.Add(MakeVertex({x, y}, m_patch.level));
        }
        // When the step is half the span and both the left and right edges are stitched, a single
        // column of two vertices is left, which makes no triangle.
        if (strip.GetPositions().size() > 2) m_manager.DrawStrip(m_mesh, strip, ES_NONE);
    }
}

// An edge with a skirt is never stitched, so that it has all the vertices of the patch's level.
void CElevationPatchPainter::EmitSkirt(const TEdge& edge) {
    m_manager.m_skirt.Clear();
    for (int32_t i = 0; i <= m_span; i += GetStep()) {
        // At a corner where the adjoining edge hangs a skirt too, the hem moves out both ways, so
        // that the two skirts meet.
        const uint32_t corner = i == 0 ? edge.start : i == m_span ? edge.end : ES_NONE;
        AddSkirtVertices(MakeVertex(GetSample(edge, i, 0), m_patch.level), edge.side | (corner & m_skirted));
    }
    m_manager.DrawStrip(m_mesh, m_manager.m_skirt, edge.side);
}

// The skirt leans outward and shows the picture near its edge once more.
void CElevationPatchPainter::AddSkirtVertices(const TVertex& source, uint32_t sides) {
    constexpr float kNear = 0.15f, kFar = 0.85f;
    TVertex hem = source;
    hem.position.y = m_manager.GetSkirtBaseHeight();
    // The hem moves out by half the drop: from 1000 down to -200 that is 600.
    const auto outward = static_cast<int32_t>((int64_t{source.position.y} - hem.position.y) >> 1);
    if (sides & (ES_LEFT | ES_RIGHT)) {
        hem.position.x += sides & ES_LEFT ? -outward : outward;
        hem.texCoord.x = sides & ES_LEFT ? kNear : kFar;
    }
    if (sides & (ES_TOP | ES_BOTTOM)) {
        hem.position.z += sides & ES_TOP ? -outward : outward;
        hem.texCoord.y = sides & ES_TOP ? kFar : kNear;
    }
    m_manager.m_skirt.Add(source);
    m_manager.m_skirt.Add(hem);
}

CElevationPatchPainter::TVertex CElevationPatchPainter::MakeVertex(const vec2i& sample, int32_t edgeLevel) const {
    const int32_t column = m_patch.column + sample.x, row = m_patch.row + sample.y, size = m_manager.GetGridSize();
    int32_t height = m_mesh.GetSample(column, row);
    if (m_manager.IsGeomorph()) {
        const TMorphDelta morph = m_mesh.m_morph[row * size + column];
        const bool isLeaving = morph.GetLastLevel() == edgeLevel || morph.GetLastLevel() == m_patch.level;
        if (isLeaving && morph != TMorphDelta()) height += GetMorphFactor(sample) * morph.GetDelta() >> 16;
    }
    m_manager.ScaleVertexHeight(height);
    const float texel = 1.0f / static_cast<float>(size - 1);
    return {{(m_mesh.m_lines[column].x >> 5) + m_mesh.GetWrapOffset(), height, m_mesh.m_lines[row].y >> 5},
            {static_cast<float>(column) * texel, 1 - static_cast<float>(row) * texel}};
}

int32_t CElevationPatchPainter::GetMorphFactor(const vec2i& sample) const {
    const TElevationPatch::TMorph& morph = m_patch.morph;
    // Border samples take their edge's factor before the patch's own, so that two patches sharing
    // a sample can move it alike. A corner takes that of its left or right edge.
    if (sample.x == 0) return morph.left;
    if (sample.x == m_span) return morph.right;
    if (sample.y == 0) return morph.top;
    return sample.y == m_span ? morph.bottom : morph.own;
}

vec2i CElevationPatchPainter::GetSample(const TEdge& edge, int32_t along, int32_t inward) const {
    // On the right edge with a span of 8, 3 along and 1 inward is sample (7, 3).
    const int32_t across = edge.isFar ? m_span - inward : inward;
    return edge.isColumn ? vec2i(across, along) : vec2i(along, across);
}
