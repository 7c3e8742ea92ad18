// The kinds of content as the store numbers them, and the keys that name a piece of content, also across its versions.
#pragma once

#include <cstdint>

#include "Engine/Api/ExtrasItem.h"

namespace StoreType {
inline constexpr int32_t kTraffic = 4;
inline constexpr int32_t kSafetyCameras = 5;
inline constexpr int32_t kVoice = 9;
inline constexpr int32_t kColorScheme = 10;
inline constexpr int32_t kRoadMap = 15;
inline constexpr int32_t kLast = 23;
}  // namespace StoreType

// EUnknownExtras for a code that has no type of its own, and -1 for a type that the store does not know.
z48Api::EExtrasType StoreTypeToItemType(int32_t code);
int32_t ItemTypeToStoreType(z48Api::EExtrasType type);

int64_t MakeItemKey(z48Api::EExtrasType type, int32_t storeId, int32_t zoneId);
constexpr int32_t StoreIdOfKey(int64_t key) {
    return static_cast<int32_t>(key >> 32);
}
constexpr int32_t ZoneIdOfKey(int64_t key) {
    return static_cast<int32_t>(key & 0xFFFFFF);
}
