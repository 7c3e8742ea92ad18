// One search for what the driver is to be warned of. Whoever knows such things looks through them and reports those
// that lie in the area. Places are in map units, distances in metres. Engine thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Engine/MapRes/PlaceAhead.h"
#include "Platform/Geometry/Envelope.h"

class IMapResExtScene;

namespace z48ApiImpl {
class CLandmarkImpl;
}

class IAlarmSearch {
public:
    // By the class of the store that a place comes from.
    enum class EKind : int32_t { Landmark = 1, PointOfInterest = 6, SafetyCamera = 8, RoadBlock = 9 };

    // The box around the area, and the stores that have a category to be warned of.
    virtual z48PEnvelopei GetSearchEnvelope() const = 0;
    // For whoever reads places tile by tile.
    virtual bool MeetsSearchArea(const z48PEnvelopei& box) const = 0;
    virtual int32_t GetStoreCount() const = 0;
    virtual int32_t GetStoreId(int32_t index) const = 0;
    bool HasStore(int32_t storeId) const;
    // Whether the user wants to hear of the category.
    virtual bool Accepts(int32_t storeId, int32_t categoryId) const = 0;
    // Answers the landmark to fill when the place gives an alarm: it lies in the area and ahead, and is near enough.
    // The tolerance is that of IMapResExtScene::FindAheadOnRoute.
    z48ApiImpl::CLandmarkImpl* Report(const IMapResExtScene& scene, const vec2i& place, EKind kind, int32_t tolerance) {
        return ReportNearest(scene, {&place, 1}, kind, tolerance);
    }
    // One alarm for several places.
    z48ApiImpl::CLandmarkImpl* ReportNearest(const IMapResExtScene& scene, std::span<const vec2i> places, EKind kind,
                                             int32_t tolerance);

    // --- For whoever has rules of his own for that

    bool IsOnRoute(const IMapResExtScene& scene) const;
    virtual vec2i GetVehicle() const = 0;
    // None for a place that lies behind the vehicle, and for one that its route doesn't lead to.
    std::optional<TPlaceAhead> FindAhead(const IMapResExtScene& scene, const vec2i& place, int32_t tolerance) const;
    virtual double GetMaxDistance() const = 0;
    // Answers the landmark to fill; null when there are enough alarms that matter more.
    virtual z48ApiImpl::CLandmarkImpl* AddAlarm(int32_t distance, EKind kind) = 0;

protected:
    ~IAlarmSearch() = default;

    virtual bool IsInSearchArea(const vec2i& place) const = 0;
    // Of the vehicle, as it is heading.
    virtual bool IsPointAhead(const vec2i& place) const = 0;
    virtual bool MeasuresAlongRoute() const = 0;
    virtual int32_t GetDistanceTo(const vec2i& place) const = 0;  // as the crow flies
};
