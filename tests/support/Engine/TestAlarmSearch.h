// A search for alarms in which the vehicle heads east and a map unit is a metre.
#pragma once

#include <vector>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/AlarmSearch.h"

// Answers an alarm search with simple geometry and notes the distances of the alarms found. A
// place counts if it lies in the vehicle's row and further east: for a vehicle at 100, 50 the
// place 400, 50 is ahead at a distance of 300. Only the one pair of store and category is
// accepted.
class TestAlarmSearch final : public IAlarmSearch {
public:
    // It looks 500 metres along its own row for one category.
    TestAlarmSearch(const vec2i& vehicle, int32_t storeId, int32_t categoryId)
        : m_vehicle(vehicle), m_wanted(storeId, categoryId) {}

    z48PEnvelopei GetSearchEnvelope() const override {
        // Reaches 1000 to each side, beyond the 500 of GetMaxDistance, so a place inside the box
        // can still be too far away.
        return {m_vehicle - vec2i(1000, 1000), m_vehicle + vec2i(1000, 1000)};
    }
    bool MeetsSearchArea(const z48PEnvelopei& box) const override { return GetSearchEnvelope().Intersects(box); }
    int32_t GetStoreCount() const override { return 1; }
    int32_t GetStoreId(int32_t) const override { return m_wanted.first; }
    bool Accepts(int32_t storeId, int32_t categoryId) const override {
        return m_wanted == std::pair(storeId, categoryId);
    }

    vec2i GetVehicle() const override { return m_vehicle; }
    bool IsPointAhead(const vec2i& place) const override { return place.x > m_vehicle.x; }
    double GetMaxDistance() const override { return 500; }
    z48ApiImpl::CLandmarkImpl* AddAlarm(int32_t distance, EKind) override {
        // The kind is not kept. Every alarm gets the same landmark to fill, so last shows only the
        // latest, while distances has them all in order.
        distances.push_back(distance);
        return &last;
    }

    std::vector<int32_t> distances;
    z48ApiImpl::CLandmarkImpl last;

private:
    // True on both sides of the vehicle; IsPointAhead is what tells east from west.
    bool IsInSearchArea(const vec2i& place) const override { return place.y == m_vehicle.y; }
    bool MeasuresAlongRoute() const override { return true; }
    int32_t GetDistanceTo(const vec2i& place) const override { return std::abs(place.x - m_vehicle.x); }

    vec2i m_vehicle;
    std::pair<int32_t, int32_t> m_wanted;
};
