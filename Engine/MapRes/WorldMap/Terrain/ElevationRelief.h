// The terrain's files, and pictures of their heights for squares that have no photograph: coloured by height and lit
// from the side. Engine thread only.
#pragma once

#include "Engine/MapRes/WorldMap/Data/ElvDatabaseSet.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationMesh.h"

class z48POffscreen;

class CElevationRelief : public CElvDatabaseSet {
public:
    static constexpr const char16_t* kBaseName = u"Terrain";

    explicit CElevationRelief(const z48PElevationMeshMgr& owner) : m_owner(owner) {}

    // Opens the files "Terrain_*.db" of a folder. Where there is no file, or a damaged one, the ground is flat.
    void Open(z48PWTextRef folder);
    void Open();  // that of the resources
    void Close();
    // Whether heights are stored for a square, which is numbered like a tile.
    bool HasSquare(uint64_t id);
    // Fills a mesh for a square in 1/32 map units; a flat one where nothing is stored. False without memory.
    [[nodiscard]] bool LoadMesh(uint64_t id, const recti& square, z48PElevationMesh& mesh);

    uint32_t GetSamplesPerSide() const { return m_owner.GetGridSize(); }
    // A picture of 16 bits with a pixel for each cell, north at the top. Above level 0 slopes are taken over twice the
    // distance. False, with the image as it was, while closed or when the heights are too few.
    [[nodiscard]] bool RenderSquare(std::span<const int16_t> heights, uint32_t level, z48POffscreen& image) const;

private:
    const z48PElevationMeshMgr& m_owner;
    z48std::vector<uint32_t> m_ramp;  // a colour for each metre, red in the lowest byte
};
