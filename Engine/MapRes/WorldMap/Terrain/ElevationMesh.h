// The heights of one square of the terrain, cut into patches. Each patch is drawn the coarser the further it is from
// the camera, and slides from one level into the next.
//
// In a frame first all meshes select their levels, then all are rendered: each looks at its neighbours' levels to meet
// them without a crack. Engine thread only.
#pragma once

#include <array>

#include "Engine/MapRes/WorldMap/Terrain/ElevationGrid.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationMeshMgr.h"
#include "Platform/Core/Z48Std.h"

struct TElevationPatch {
    static constexpr int16_t kInvisible = -1;

    int16_t column = 0;  // of its first sample
    int16_t row = 0;
    int16_t level = kInvisible;
    int16_t lowest = 0;
    int16_t highest = 0;
    // How far it has slid towards the next level, in 1/65536. An edge shares its value with the patch beyond it.
    struct TMorph {
        uint16_t own = 0, left = 0, top = 0, right = 0, bottom = 0;
    } morph;
};

class z48PElevationMesh : public z48PHeapObject {
public:
    static constexpr uint16_t kNoEdgeLimits = 0xFFFF;
    // Which copy of the world it stands in.
    enum class EWrap : int32_t { West = -1, None = 0, East = 1 };
    struct TPatchBounds {
        recti box;  // map units
        vec3i centre;
    };

    explicit z48PElevationMesh(z48PElevationMeshMgr& manager) : m_manager(manager) {}

    // The heights run row by row from the south-west; the square is in 1/32 map units. With a data shift they are
    // filled in as CompleteHeights does. False, and empty, without memory or when a count is not the manager's.
    [[nodiscard]] bool Init(uint64_t key, z48std::vector<int16_t> heights, const recti& square,
                            z48std::vector<int16_t> errors, int32_t dataShift);
    void Release();

    bool IsEmpty() const { return m_patches.empty(); }
    bool IsFlat() const { return m_lowest == 0 && m_highest == 0; }
    uint64_t GetKey() const { return m_key; }
    std::span<const int16_t> GetHeights() const { return m_heights; }
    int32_t GetDataShift() const { return m_dataShift; }
    int16_t GetLowestHeight() const { return m_lowest; }
    int16_t GetHighestHeight() const { return m_highest; }
    size_t GetMemorySize() const;

    void SetWrap(EWrap wrap) { m_wrap = wrap; }

    // The four nibbles of the edge limits, from the low end, are the highest levels for the left column of patches, the
    // right one, the top row and the bottom one.
    void SelectLevels(uint32_t lowest, uint32_t highest, uint16_t edgeLimits = kNoEdgeLimits);
    // Of the visible patches; without any the lowest one is above the highest.
    int16_t GetLowestLevel() const { return m_lowestLevel; }
    int16_t GetHighestLevel() const { return m_highestLevel; }
    // Hands strips and fans to the manager. False when the mesh is empty or the manager has no buffers.
    [[nodiscard]] bool Render() const;

    // At a place in map units, whatever the wrap; beyond the square that of its border.
    int32_t GetHeight(const vec2i& point, bool atChosenLevel, bool interpolate) const;
    // Not of an empty mesh.
    const TElevationPatch& GetPatch(int32_t column, int32_t row) const {
        return m_patches[row * m_manager.GetPatchesPerSide() + column];
    }
    TPatchBounds GetPatchBounds(const TElevationPatch& patch) const;

private:
    friend class CElevationPatchPainter;
    struct TLevelTest;

    void BuildRows(const recti& square);
    void BuildPatches();
    void SelectLevel(size_t index, const TLevelTest& test, int32_t lowest, int32_t highest);
    void ShareMorph(size_t index, uint16_t factor);
    vec2i FindCell(const vec2i& finePoint, int32_t level) const;
    int32_t GetSample(int32_t column, int32_t row) const { return m_heights[row * m_manager.GetGridSize() + column]; }
    int32_t GetWrapOffset() const;

    z48PElevationMeshMgr& m_manager;
    uint64_t m_key = 0;
    z48std::vector<int16_t> m_heights;
    z48std::vector<int16_t> m_errors;
    z48std::vector<TMorphDelta> m_morph;  // empty without geomorph
    z48std::vector<TElevationPatch> m_patches;
    z48std::vector<vec2i> m_lines;  // x of each column and y of each row, in 1/32 map units
    int16_t m_lowest = INT16_MAX;
    int16_t m_highest = INT16_MIN;
    int16_t m_lowestLevel = INT16_MAX;
    int16_t m_highestLevel = 0;
    int32_t m_dataShift = 0;
    EWrap m_wrap = EWrap::None;
};
