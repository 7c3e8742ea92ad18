// The world as the scene shows it from far away, and below all maps: the flat world map, the globe and the satellite
// pictures. It decides which of them is updated and drawn, for the view that is active.
//
// Engine thread only; CWorldData tells which of its operations others may call.
#pragma once

#include <memory>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Text/LanguageCode.h"

class CSatelliteData;
class CWorldData;
class CWorldSphere;
class ISatelliteScene;
class IWorldMapScene;
struct TWorldView;

class CWorldMap final : public z48PHeapObject {
public:
    CWorldMap(IWorldMapScene& scene, ISatelliteScene& satelliteScene);
    ~CWorldMap();

    bool Init();
    // Before any view goes.
    void ReleaseView(TWorldView& view);

    // The flat world map, which also knows the countries.
    CWorldData& GetWorldData() const { return *m_data; }
    CWorldSphere& GetGlobe() const { return *m_globe; }
    CSatelliteData& GetSatelliteData() const { return *m_satellite; }

    // As much detail as suits the camera's height.
    void SelectLevel();
    bool SetGlobe(bool on);
    bool IsGlobeShown() const;
    // Whether satellite pictures stand in for lands and waters.
    bool IsSatelliteShown() const;

    // `complete` tells whether all is there that belongs into the view.
    bool Update(bool& complete);
    bool Render();
    void AddLabels();
    bool RebuildGlobeLabels();
    // Lets go of all that has been loaded for drawing.
    void Reset();

    // The place in the list of installed maps of one that has the country at the user's position, or else where the
    // view looks. -1 when there is none, when the current map serves that place, and on the globe.
    int32_t FindMapForCountryAt(bool useCurrentPosition);

private:
    bool HasCapitals() const;

    IWorldMapScene& m_scene;
    std::unique_ptr<CWorldData> m_data;
    std::unique_ptr<CWorldSphere> m_globe;
    std::unique_ptr<CSatelliteData> m_satellite;
    TLanguageCode m_labelLanguage;  // of the globe's labels; none until they have been read
    z48PRetry m_reading;            // of these
};
