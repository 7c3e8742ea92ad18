/*
 * Draws the lit globe with its halo, and hands the capitals' names to the scene as labels. Update
 * or Render takes the scene's current sight into the shared camera, and the projections, the disc
 * test and the labels work with whatever was set last, so one of the two has to come first.
 * Textures and vertex buffers are made on demand during drawing and forgotten when the graphics
 * context is reset. A count of the views that show the globe decides when the capitals are
 * dropped.
 */
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"

#include <utility>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/WorldView.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"

namespace {

constexpr char16_t kEarthFile[] = u"earth.stx", kSmallEarthFile[] = u"earth_lq.stx", kAtmosphereFile[] = u"atm_128.stx";

}  // namespace

bool CWorldSphere::Init() {
    if (!m_mesh.Init()) return false;
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Primary);
    Z48_LOG_UNLESS(!folder.IsEmpty(), "Path to sphere texture is empty!");
    const auto exists = [&folder](const char16_t* name) {
        z48PWString path = folder + u"Data/Res/" + name;
        return z48PSystem::FindFirstFile(path);
    };
    // The small picture counts only if the full one is missing. With neither, the flag goes back
    // to false and the engine's error is set.
    m_isLowQuality = !exists(kEarthFile);
    if (!m_isLowQuality || exists(kSmallEarthFile)) return true;
    m_isLowQuality = false;
    Z48_LOG(Error, "Opening sphere texture file failed!");
    z48GetEngineError().SetCode(z48Api::KResourceMissing);
    return false;
}

// Init chooses between the two files anew, so IsLowQuality may change here. The atmosphere stays
// as it is.
bool CWorldSphere::ReloadTextures() {
    if (m_earth != kNoDeviceObject) m_scene.GetRenderer().FreeTexture(m_earth);
    return Init();
}

// Nothing is freed, since the ids belonged to the context that is gone. Without them the next
// drawing creates everything again.
void CWorldSphere::OnResetContext() {
    m_earth = m_atmosphere = kNoDeviceObject;
    m_mesh.ForgetBuffers();
}

// ---- Views

void CWorldSphere::SetActive(bool on) {
    TWorldView* const view = m_scene.GetView();
    if (!view) return;
    if (!on) return ReleaseUse(*view);
    // Only a change from off to on counts, so switching the same view on twice still needs just
    // one release.
    if (!std::exchange(view->showsGlobe, true)) ++m_useCount;
}

bool CWorldSphere::IsActive() const {
    const TWorldView* const view = m_scene.GetView();
    return view && view->showsGlobe;
}

void CWorldSphere::ReleaseUse(TWorldView& view) {
    // The count goes down only if this view was showing the globe. With two such views the first
    // to leave makes it 1 and the capitals stay; the second makes it 0 and they go.
    if (std::exchange(view.showsGlobe, false) && --m_useCount == 0) ClearLabelList();
}

bool CWorldSphere::Update() {
    if (!m_scene.GetView()) return false;
    const TGlobeSight sight = m_scene.GetGlobeSight();
    // Taking the smaller height also refuses the globe when it would begin above the highest point
    // the camera may reach. On false the camera keeps its former sight.
    if (std::min(sight.height, sight.maxHeight) < sight.globeFrom) return false;
    m_camera = CGlobeCamera(sight);
    return true;
}

std::optional<vec2i> CWorldSphere::FindPlace(const vec2i& pixel, const vec2i& centre) const {
    if (!m_scene.GetView()) return std::nullopt;
    // Works on a copy with a camera of its own, so m_camera, and with it what is on the screen, is
    // not disturbed.
    TGlobeSight sight = m_scene.GetGlobeSight();
    sight.place = vec2d(centre);
    return CGlobeCamera(sight).FindPlace(pixel);
}

// ---- Drawing

bool CWorldSphere::Render() {
    CRenderer& renderer = m_scene.GetRenderer();
    const TGlobeSight sight = m_scene.GetGlobeSight();
    m_camera = CGlobeCamera(sight);
    // Before any state is changed, so that this return has nothing to restore.
    if (!LoadTextures(renderer)) return false;

    renderer.SetMatrices(m_camera.GetProjection(), m_camera.GetView());
    renderer.ApplyMatrices();
    renderer.PushStates();
    renderer.EnableState(RS_TEXTURE);
    renderer.SetColor(z48MakeRgba(255, 255, 255));
    renderer.SetScreenSpace(true);
    renderer.SetShadeModel(true);
    renderer.SetFillMode(true);
    const bool isDrawn = DrawEarth(renderer, sight.sunlight);
    // After the earth, because it is blended over what is there already.
    if (isDrawn) DrawHalo(renderer);
    renderer.SetShadeModel(false);
    renderer.SetScreenSpace(false);
    renderer.PopStates();
    return isDrawn;
}

bool CWorldSphere::LoadTextures(CRenderer& renderer) {
    const auto load = [&](uint32_t& id, const char16_t* name, ETextureFile kind, z48POffscreen::PColorDepth depth) {
        // An id that is set is kept, so this costs nothing after the first success. A failed
        // attempt leaves kNoDeviceObject, which lets the same picture be tried as PNG after JPEG,
        // and again at the next Render.
        if (id == kNoDeviceObject) id = renderer.CreateTextureFromFile(name, kind, depth, ETextureOwner::Planet);
        return id != kNoDeviceObject;
    };
    const char16_t* const earth = m_isLowQuality ? kSmallEarthFile : kEarthFile;
    return (load(m_earth, earth, ETextureFile::Jpeg, z48POffscreen::clrDepthRGB) ||
            load(m_earth, earth, ETextureFile::Png, z48POffscreen::clrDepthRGB)) &&
           load(m_atmosphere, kAtmosphereFile, ETextureFile::Png, z48POffscreen::clrDepthRGBA);
}

// The normals point inward, so the side toward the sun is that whose normals go with the light. The renderer mirrors
// the x of lights.
bool CWorldSphere::DrawEarth(CRenderer& renderer, const vec3& sunlight) {
    constexpr float kAmbient = 0.3f, kDiffuse = 1;
    // Sunlight of (0, -1, 0), straight down on the place in the middle, becomes -m_centre. That
    // equals the inward normal there, so the middle is fully lit.
    const vec3 light(m_camera.ToGlobeSpace(sunlight));
    renderer.DisableState(RS_BLEND);
    renderer.EnableState(RS_CULL_FACE);  // is all that hides the far side
    renderer.SetCullFace(ECullFace::Back);
    renderer.EnableState(RS_LIGHTING);
    renderer.SetSunLight({-light.x, light.y, light.z}, kAmbient, kDiffuse, 0);
    renderer.UseTexture(m_earth);
    const bool isDrawn = m_mesh.Draw(renderer);
    renderer.DisableState(RS_LIGHTING);
    return isDrawn;
}

void CWorldSphere::DrawHalo(CRenderer& renderer) const {
    // Both triangles run counter-clockwise like the corners of GetHalo. They must, as DrawEarth
    // leaves the culling of back faces on.
    static constexpr uint16_t kTriangles[] = {0, 1, 3, 1, 2, 3};
    static constexpr float kTexCoords[] = {0, 0, 1, 0, 1, 1, 0, 1};
    const std::array<vec3, 4> corners = m_camera.GetHalo();
    renderer.EnableState(RS_BLEND);
    renderer.UseTexture(m_atmosphere);
    renderer.DrawPolygon3D(
        {.vertexCount = 4, .indexCount = 6, .vertices = corners.data(), .texCoords = kTexCoords, .indices = kTriangles},
        false);
}

// ---- Names

void CWorldSphere::SetCapitals(z48std::vector<TWorldLabel> capitals) {
    constexpr uint32_t kNoSquare = INT32_MAX;
    ClearLabelList();
    for (TWorldLabel& label : capitals) {
        label.kind = TWorldLabel::EKind::Capital;
        label.square = kNoSquare;
        label.element = static_cast<uint32_t>(m_capitals.size());
        // The position is copied before the label is moved from, as braces evaluate left to right.
        // `place` keeps the map units, because AddLabels overwrites label.position with pixels.
        m_capitals.push_back({label.position, std::move(label)});
    }
}

bool CWorldSphere::AreLabelsShown() const {
    // On a screen of 1000 by 600 the radius has to exceed 360 pixels, when the globe is already
    // taller than the screen.
    constexpr double kLeastRadius = 0.6;
    const vec2i& screen = m_camera.GetScreenSize();
    return m_camera.GetScreenRadius() > z48Saturate<int32_t>(kLeastRadius * std::min(screen.x, screen.y));
}

// A label lasts for as long as it is handed over with each collection.
void CWorldSphere::AddLabels() {
    constexpr double kRadiusForAll = 0.9;
    constexpr uint8_t kFirstLargeClass = 3;
    if (!AreLabelsShown()) return;
    // At a screen height of 600 this takes a radius above 540. Below that only population classes
    // from 3 up are named.
    const bool namesAll = m_camera.GetScreenRadius() > kRadiusForAll * m_camera.GetScreenSize().y;
    for (auto& [place, label] : m_capitals) {
        if (!namesAll && label.populationClass < kFirstLargeClass) continue;
        const std::optional<vec2i> pixel = m_camera.ProjectPoint(place);
        if (!pixel) continue;
        label.position = *pixel;
        m_scene.AddLabel(label);
    }
}
