/*
 * Draws buildings into a small surface and looks at the pixel in its middle. Whole meshes go to
 * the renderer by AddBuilding, loose faces are gathered by AddFace and drawn by Render.
 */
#include "Engine/Graphics/BuildingRenderer.h"

#include "tests/support/Engine/TestRenderer.h"

namespace {

class BuildingRenderer : public RendererTest {
protected:
    BuildingRenderer() {
        m_buildings.SetRenderer(m_renderer);
        Look({0, 0}, 200);
    }
    // With culling off the triangle shows whichever way round its corners run, so the tests depend
    // on colour and order alone.
    void DrawEitherWayRound(const std::function<void()>& draw) {
        Draw([&] {
            m_renderer.DisableState(RS_CULL_FACE);
            draw();
        });
    }
    uint32_t GetMiddle() const { return m_surface.GetPixel(160, 120) & 0xFFFFFF; }

    CBuildingRenderer m_buildings{m_scene};
    // At z = 0 it reaches from x = -450 to 450, so it covers the point looked at. Polygons point
    // into this array, which lives as long as the fixture.
    const std::array<vec3i, 3> m_triangle = {{{-900, 0, -900}, {900, 0, -900}, {0, 0, 900}}};
};

}  // namespace

TEST_F(BuildingRenderer, AModelWithoutItsTextureHasTheColoursOfItsFaces) {
    C3DMesh mesh;
    mesh.positions.assign(m_triangle.begin(), m_triangle.end());
    mesh.faces.push_back({.cornerCount = 3, .color = kGreen, .normal = {0, -1, 0}});
    DrawEitherWayRound([&] { m_buildings.AddBuilding(mesh, kNoDeviceObject, 255); });
    EXPECT_EQ(GetMiddle(), kGreen & 0xFFFFFF);
}

TEST_F(BuildingRenderer, DrawsLooseFacesFromFarToNearAndOnlyOnce) {
    const TRenderPolygon3D polygon = {
        .vertexCount = 3, .vertices = m_triangle.data(), .flags = PF_INT_VERTEX | PF_FINE_UNITS};
    m_buildings.AddFace({.polygon = polygon, .color = kRed, .depth = 1});
    // Green is farther away but added last, so red wins only if the faces are sorted by depth.
    m_buildings.AddFace({.polygon = polygon, .color = kGreen, .depth = 2});
    DrawEitherWayRound([&] { m_buildings.Render(true); });
    EXPECT_EQ(GetMiddle(), kRed & 0xFFFFFF);
    // Nothing has been added since, so red would mean that Render had kept its faces.
    DrawEitherWayRound([&] { m_buildings.Render(true); });
    EXPECT_NE(GetMiddle(), kRed & 0xFFFFFF);
}
