/*
 * Checks the distance from a point to a box: 100 units of latitude are 0.001 degrees, or 111
 * metres, points inside or on the edge give 0, and a missing projection gives -1.
 */
#include "Engine/MapRes/MapPOIAlarm.h"

#include <gtest/gtest.h>

TEST(MapPoiAlarm, MeasuresTheWayToTheNearestPointOfABox) {
    constexpr z48PEnvelopei kBox(0, 0, 100, 100);
    constexpr std::pair<vec2i, int32_t> kMetres[] = {{{50, 50}, 0}, {{100, 0}, 0}, {{50, 200}, 111}, {{50, -100}, 111}};
    const CLocalProjection projection;
    for (const auto& [point, metres] : kMetres) {
        EXPECT_EQ(CMapPoiAlarm::DistanceToRect(point, kBox, &projection), metres);
    }
    EXPECT_EQ(CMapPoiAlarm::DistanceToRect({}, kBox, nullptr), -1);
}
