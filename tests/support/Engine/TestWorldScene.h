// The scene around a world map, with a real camera: a test says where it looks and sees what the world map tells.
#pragma once

#include <vector>

#include "Engine/Camera/3DCamera.h"
#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Engine/MapRes/WorldMap/WorldView.h"
#include "Engine/QTMap/Data/MapInfo.h"
#include "tests/support/Engine/TestScene.h"

// Answers the world map's questions from public fields that a test sets, and collects the labels
// it is given. Look moves the real camera and updates the sight, from which visibility, the place
// of interest and ScreenToMap are answered; MapToScreen goes through the camera instead. Call Look
// before relying on positions, since the sight's bounds start out empty.
class TestWorldScene final : public IWorldMapScene {
public:
    static constexpr TRgba kLand = z48MakeRgba(240, 230, 200), kWater = z48MakeRgba(90, 150, 230),
                           kBorder = z48MakeRgba(120, 0, 120);

    TestWorldScene(CRenderer& renderer, TestScene& scene);

    // Straight down, and so high that the screen shows that many map units from south to north.
    void Look(const vec2i& centre, double span);

    bool IsCountryShown(uint8_t country) const override { return map && map->HasCountry(country); }
    bool IsCountryInstalled(uint8_t, int32_t) const override { return false; }
    float GetDotsPerInch() const override { return 160; }
    // The ground lies at height 0 in the camera's space, with the map's y as its third coordinate.
    vec2i MapToScreen(const vec2i& point) const override { return m_camera.ProjectToScreen({point.x, 0, point.y}); }
    vec2i ScreenToMap(const vec2i& pixel) const override;

    TWorldView* GetView() const override { return view; }
    TWorldSight GetSight() const override { return sight; }
    TGlobeSight GetGlobeSight() const override { return {}; }
    TWorldStyle GetStyle() const override { return style; }
    bool IsPointVisible(const vec2i& point) const override { return sight.bounds.Contains(point); }
    CRenderer& GetRenderer() const override { return m_renderer; }
    bool IsSatelliteShown() const override { return satellite; }
    const CZ48MapInfo* GetCurrentMapInfo() const override { return map; }
    std::span<const uint8_t> GetCurrentMapOverlay() const override { return overlay; }
    bool AreMapAreasShown() const override { return areMapAreasShown; }
    std::optional<vec2i> GetPlaceOfInterest(bool) const override { return sight.bounds.GetCenter(); }
    bool IsPositionInCurrentMap(const vec2i& position) const override { return map && map->rect.Contains(position); }
    // The point is ignored: a test sets one index for wherever the view looks.
    int32_t FindMapAt(const vec2i&) const override { return mapIndex; }
    TLanguageCode GetLanguage() const override { return language; }
    void AddLabel(const TWorldLabel& label) override { labels.push_back(label); }
    void RemoveWorldLabels() override { labels.clear(); }
    void ClearLabels() override { labels.clear(); }

    TWorldView ownView;
    // Points into this object until a test puts another view, or none, in its place.
    TWorldView* view = &ownView;
    // Look changes only the height and the bounds; the limits below stay as they are unless a test
    // changes them.
    TWorldSight sight = {.bounds = {},
                         .waterNamesAbove = 187500,
                         .texturesFrom = 800500,
                         .finestLevelUpTo = 2000000,
                         .coarsestLevelFrom = 6000000,
                         .globeFrom = 6000000};
    TWorldStyle style = {kLand, kWater, kBorder};
    bool satellite = false;
    // Not owned, so it must outlive its use here. While it is null, no country is shown and no
    // position lies in the current map.
    const CZ48MapInfo* map = nullptr;
    // Only refers to the bytes; the test keeps them alive.
    std::span<const uint8_t> overlay;
    bool areMapAreasShown = true;
    int32_t mapIndex = -1;  // of what is installed where the view looks
    TLanguageCode language;
    // Grows with each AddLabel; either of the two clearing calls empties it.
    std::vector<TWorldLabel> labels;

private:
    CRenderer& m_renderer;
    TestScene& m_scene;
    C3DCamera m_camera;
};
