// The navigation core, as guidance uses it: it follows the vehicle along a route, knows what comes next, says it, and
// asks for a new route when the vehicle has left this one.
//
//     const std::unique_ptr<IGpsAndNav> core = IGpsAndNav::Create();
//     core->Init({.reader = &reader, .strings = &strings, .guidance = this, .engine = engine, .prompt = &prompt});
//     core->SetFollowingRoute(true);
//     ... in each frame: core->OnGpsPosition(fix, changed), then core->GetNavInfo()
//
// Engine thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Geometry/Vector2.h"
#include "SearchSys/inc/Common/Preferences.h"
#include "SearchSys/src/Common/MapRecords.h"

class CRoutingEngine;
class CTmc;
class INavigationEng;
class IReader;
class ISmootherVisualInfo;
class IUIString;
struct TNavInfo;

namespace Z48 {
struct TAdvancedLocation;
}
namespace z48Api::Audio {
class IPrompt;
}

// The roads near the last fix. Good until the next one.
struct CMatchLinkView {
    std::span<const TLinkMapMatchInfo> links;
    int32_t best = INT32_MAX;  // among them, the one that the fix was matched with; INT32_MAX without one
};

class IGpsAndNav : public z48PHeapObject {
public:
    static std::unique_ptr<IGpsAndNav> Create();
    virtual ~IGpsAndNav() = default;

    // --- Whom it works with. They belong to the caller and outlive the core, or are replaced before.

    struct TPartners {
        IReader* reader = nullptr;  // null: without a map
        IUIString* strings = nullptr;
        INavigationEng* guidance = nullptr;
        CRoutingEngine* engine = nullptr;  // null: that of before
        z48Api::Audio::IPrompt* prompt = nullptr;
    };
    // Also for another map.
    virtual bool Init(const TPartners& partners) = 0;
    // The map on which traffic messages are placed.
    virtual bool InitTraffic(IReader* reader, IUIString* strings) = 0;
    // The map that it guides on; CRoutingEngine::kNoMap without one.
    virtual uint32_t GetMapId() const = 0;

    // Whose route it follows. Matching begins anew.
    virtual void SetRoutingEngine(CRoutingEngine* engine) = 0;
    virtual CRoutingEngine* GetRoutingEngine() const = 0;
    // Lets an engine ask where the vehicle is without following it.
    virtual void AttachRoutingEngine(CRoutingEngine& engine) = 0;
    virtual void SetNavOperationMode(TOperationMode mode) = 0;
    virtual TOperationMode GetNavOperationMode() const = 0;

    // --- The fix

    // In each frame, mostly with the last fix again. Replaces the position by the smoothed one. False when there is no
    // news. The flag says that there is some anyway; it is set when the compass or the source is another.
    virtual bool OnGpsPosition(Z48::TAdvancedLocation& fix, bool& changed) = 0;

    // In absolute map units.
    virtual vec2d GetCorridorPosition() const = 0;
    virtual double GetAccuracy() const = 0;      // metres, negative when unknown
    virtual double GetCompassValue() const = 0;  // the accuracy of the compass in degrees
    // In radians, clockwise from north.
    virtual std::optional<double> GetHeading(bool prefersCompass) const = 0;
    virtual bool HasCompass() const = 0;
    virtual float GetSpeed() const = 0;                        // km/h
    virtual std::optional<int32_t> GetSpeedLimit() const = 0;  // km/h
    // Metres of road that the map should show at this speed. It glides there from one call to the next.
    virtual float GetViewDistance() = 0;

    virtual bool IsInMotion() const = 0;
    virtual bool IsNoRoad() const = 0;           // far and wide
    virtual bool IsExtrapolating() const = 0;    // the position is estimated
    virtual bool IsPositionLost() const = 0;     // a moment ago
    virtual bool IsPositionUnknown() const = 0;  // for longer

    // --- The road and the route

    virtual CMatchLinkView GetMatchLinkView() const = 0;
    // The candidate that the fix was matched with; null without one.
    virtual const TLinkMapMatchInfo* GetMatchedLink() const = 0;
    // Of the route; INT32_MAX when the vehicle is not on it.
    virtual int32_t GetPathLink() const = 0;
    virtual bool IsFollowingRoute() const = 0;
    // False: the route is dropped.
    virtual void SetFollowingRoute(bool follows) = 0;
    virtual bool HasRoute(bool complete) const = 0;
    virtual bool IsOnRoute() const = 0;

    // Valid until the next fix.
    virtual const TNavInfo& GetNavInfo() const = 0;
    // The segment whose manoeuvre comes next, or has just been passed.
    virtual int32_t GetNextTurnSegment() const = 0;
    // Says what is due.
    virtual void AnnounceGuidance() = 0;
    // The next manoeuvre is told as a new one.
    virtual void ResetAnnouncement() = 0;

    // --- Beginning anew

    // Everything. Whoever was in a tunnel may be told that he has left it.
    virtual void Reset(bool reportsTunnel) = 0;
    // What it knows of the vehicle and its route.
    virtual void ResetGpsInfo() = 0;
    virtual void ClearMatchLinks() = 0;
    // Goes on from the last position, at rest. The position stays valid, or the view begins anew.
    virtual void ResetSmoothing(bool keepsValid, bool clearsView) = 0;

    // --- The shown position

    // How far ahead of the vehicle it lies. 0 for where the vehicle is.
    virtual void SetLookAheadTime(int32_t milliseconds) = 0;
    // Enough to draw it again.
    virtual bool HasDisplayedHeadingChanged() = 0;
    virtual bool IsRouteStraightAhead(uint32_t metres) = 0;
    virtual bool HasRouteSpline() const = 0;
    // Since the last call.
    virtual bool TakeSplineUpdated() = 0;
    virtual ISmootherVisualInfo* GetSmootherVisualInfo() = 0;

    // --- Traffic

    // The store of traffic messages and road blocks, which belongs to the core. Null for a core without one.
    virtual CTmc* GetTraffic() const = 0;
    // Drops the road blocks of the user; the next calculation of a route looks for a better one.
    virtual void ResetTraffic() = 0;
};
