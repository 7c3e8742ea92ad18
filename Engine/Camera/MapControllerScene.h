// All that the view controller asks of, or tells, the scene, the active map service, the navigation and the labels. The
// scene implements it, and may call the controller back from any of these. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Camera/ZoomLevels.h"
#include "Platform/Geometry/Vector2.h"

class CMapBaseValues;

// As hosts count levels.
struct TZoomRange {
    int32_t min = 0;
    int32_t max = ZoomLevels::kNearest - ZoomLevels::kFarthest;
};

struct TVehicleMotion {
    float heading = 0;  // radians
    float speed = 0;
    bool hasUsableSpeed = false;
};

enum class EGlobeMode { Map, Globe, Unchanged };

class IMapControllerScene {
public:
    // --- The scene

    virtual int32_t GetVerticalDpi() const = 0;
    // Of the current map; null without one. The controller does not keep the pointer.
    virtual const CMapBaseValues* GetMapBaseValues() const = 0;
    virtual std::optional<vec2i> GetCursor() const = 0;
    virtual bool IsFirstPerson() const = 0;
    // The full and the light one.
    virtual void RequestFullUpdate() = 0;
    // The current map, if there is one, begins to load what is in view.
    virtual void LoadTiles() = 0;
    // Makes the installed map at the followed position, or else at the view, the current one. Its index; -1 for none,
    // and without an active map service.
    virtual int32_t SelectCurrentMapForView() = 0;
    // Full: the renderer draws at its best. Otherwise it gives that up if the last frame took more than 100 ms.
    virtual void SetFullDetail(bool full) = 0;
    virtual void ShiftLabels(const vec2i& pixels) = 0;

    // --- The globe

    // Map: leaves the globe, and shows the map's content if that is wanted. Globe: enters it and shows no content.
    // Whichever it is, the world map then chooses its level.
    virtual void SetGlobeMode(EGlobeMode mode) = 0;
    virtual bool IsGlobeShown() const = 0;
    // Whether the view was 2-D before it became the globe.
    virtual bool Was2DBeforeGlobe() const = 0;
    // What a pixel shows of the globe when `centre` is in the middle of it. Map units. Asked only while it is shown.
    virtual std::optional<vec2i> FindPlaceOnGlobe(const vec2i& pixel, const vec2i& centre) = 0;

    // --- The active map service and the navigation. Without them: the defaults, false, nothing.

    virtual TZoomRange GetZoomRange() const = 0;
    virtual bool IsFollowingPosition() const = 0;
    virtual bool IsAutoZoomOn() const = 0;
    virtual TVehicleMotion GetVehicleMotion() const = 0;
    // Without animation or listener, at a level as hosts count them or at -1, the present one.
    virtual void StartFollowingPosition(int32_t level) = 0;

    // --- What has happened

    // The labels of a top-down view get their area anew, and every map service forgets where labels stood.
    virtual void OnScreenSizeChanged() = 0;
    // The info tool stops its pulse, and a full update is due.
    virtual void OnViewChanged() = 0;
    // The sky has come into view or left it: the renderer resets its view offset.
    virtual void OnSkyChanged() = 0;
    // By the speed of the vehicle. For the listener of the map service.
    virtual void OnZoomLevelChanged() = 0;
    // While the content of a map is shown, the layers are chosen for the altitude.
    virtual void OnAnimationStarted() = 0;
    // The same, and the tiles are loaded. If it has completed, which means played to its end and neither been stopped
    // nor finished early, the progress listener of the map service is told so.
    virtual void OnAnimationEnded(bool completed) = 0;

protected:
    ~IMapControllerScene() = default;
};
