/*
 * Builds landmarks and categories afresh from the traffic messages at each call and keeps none of
 * them. A landmark's id is its message's place in the server's list, so it holds only as long as
 * that list stays the same. Landmarks and counts come from the server's messages alone, while
 * GetCategories also takes ids of the user's set, told apart by the bits above the lowest 24.
 */
#include "Engine/JSR293/Landmarks/TrafficLandmarkStore.h"

#include <cstdlib>

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Platform/Geometry/MapUnits.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

constexpr int32_t kAllCategories = -1;

// The number alone makes the category: its id, its icon and its name, such as "Traffic categ 5".
CLandmarkCategoryImpl MakeCategory(int32_t number) {
    z48PWString name;
    name.Format(u"Traffic categ %d", number);
    return {number, name, GetTrafficIcon(number)};
}

// Takes x first but hands y on first, because the latitude comes before the longitude.
CCoordinatesImpl ToDegrees(double x, double y) {
    return {y / kMapUnitsPerDegree, x / kMapUnitsPerDegree};
}

// The box of the links, moved to the message's place and widened by as much.
CRectangleGeographicArea GetCoverage(const TTrafficMessageEx& message) {
    constexpr double kMargin = 20;
    const vec2i centre((message.box.minX + message.box.maxX) / 2, (message.box.minY + message.box.maxY) / 2);
    const vec2i step = message.position - centre;
    // The step widens the box on both sides, so the area still covers the place where the links
    // were. A box from 100 to 200 in x with the message at 160 has its centre at 150 and a step of
    // 10; the margin is then 30 and the area goes from 80 to 240.
    const double marginX = std::abs(step.x) + kMargin, marginY = std::abs(step.y) + kMargin;
    return {ToDegrees(message.box.minX + step.x - marginX, message.box.maxY + step.y + marginY),
            ToDegrees(message.box.maxX + step.x + marginX, message.box.minY + step.y - marginY)};
}

CLandmarkImpl MakeLandmark(const TTrafficMessageEx& message, int32_t id) {
    CLandmarkImpl landmark;
    landmark.SetId(id);
    landmark.SetStoreId(StoreId::kTraffic);
    landmark.SetName(message.segment);
    landmark.SetDescription(message.text);
    landmark.GetAddressInfo().SetField(CStringImpl(message.road), IAddressInfo::Street);
    landmark.SetTimestamp(CTimeImpl(message.time));
    landmark.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(ToDegrees(message.position.x, message.position.y)));
    landmark.SetArea(GetCoverage(message));
    landmark.SetIcon(IconImpl(message.GetIcon()));
    return landmark;
}

}  // namespace

CTrafficLandmarkStore::CTrafficLandmarkStore(const CTmcStore& traffic)
    : CLandmarkStoreBase(u"Traffic landmark store", -1), m_traffic(traffic) {
    m_id = StoreId::kTraffic;
}

EApiResult CTrafficLandmarkStore::GetCategory(ILandmarkCategory& category, int32_t categoryId) {
    return CatchOutOfMemory([&] {
        category.Assign(MakeCategory(categoryId));
        return KNoError;
    });
}

EApiResult CTrafficLandmarkStore::EnumerateCategories(IList<ILandmarkCategory>& categories) {
    constexpr int32_t kCount = 32;
    return CatchOutOfMemory([&] {
        // Lists the numbers 0 to 31, whether or not a message has them.
        for (int32_t number = 0; number < kCount; ++number) {
            if (const EApiResult code = categories.Add(MakeCategory(number))) return code;
        }
        return KNoError;
    });
}

EApiResult CTrafficLandmarkStore::GetCategories(IList<ILandmarkCategory>& categories, int32_t landmarkId) {
    constexpr int32_t kSetShift = 24, kIndexBits = 0xFFFFFF;
    categories.Clear();
    // Id 5 is entry 5 of the server's set, 0x01000005 is entry 5 of the user's. A negative id
    // gives a negative set and is not found.
    const int32_t set = landmarkId >> kSetShift;
    if (set != 0 && set != 1) return KNotFound;
    const CTmcStore::TEntry* const entry =
        m_traffic.Find(set == 0 ? ETmcSet::Server : ETmcSet::User, landmarkId & kIndexBits);
    if (!entry) return KNotFound;
    return CatchOutOfMemory([&] { return categories.Add(MakeCategory(entry->message.category)); });
}

EApiResult CTrafficLandmarkStore::GetLandmark(ILandmark& landmark, int32_t landmarkId) {
    const CTmcStore::TEntry* const entry = m_traffic.Find(ETmcSet::Server, landmarkId);
    if (!entry) return KNotFound;
    return CatchOutOfMemory([&] {
        landmark.Assign(MakeLandmark(entry->message, landmarkId));
        return KNoError;
    });
}

EApiResult CTrafficLandmarkStore::GetCount(int32_t& count, int32_t categoryId) {
    const auto& entries = m_traffic.Get(ETmcSet::Server).entries;
    count = static_cast<int32_t>(std::ranges::count_if(entries, [&](const CTmcStore::TEntry& entry) {
        // The same test as in FillLandmarks, so both agree on which messages belong to a category.
        return categoryId == kAllCategories || entry.message.category == categoryId;
    }));
    return KNoError;
}

EApiResult CTrafficLandmarkStore::FillLandmarks(ILandmarkList& landmarks, int32_t categoryId) {
    landmarks.Clear();
    return CatchOutOfMemory([&] {
        int32_t id = 0;
        for (const CTmcStore::TEntry& entry : m_traffic.Get(ETmcSet::Server).entries) {
            // Skipped messages are counted too: when only messages 0 and 2 match, their ids are 0
            // and 2, by which GetLandmark finds them again.
            const int32_t own = id++;
            if (categoryId != kAllCategories && entry.message.category != categoryId) continue;
            // Those added before a failure stay in the list.
            if (landmarks.Add(MakeLandmark(entry.message, own))) return KFailed;
        }
        return KNoError;
    });
}
