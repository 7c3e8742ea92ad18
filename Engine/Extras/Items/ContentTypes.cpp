/*
 * Translates between the store's type codes and the engine's item types through one table, and
 * packs type, store id and zone into a key. The table's order must follow EExtrasType: code 5 is
 * at index 1, so it is item type 1, and back.
 */
#include "Engine/Extras/Items/ContentTypes.h"

#include <algorithm>
#include <iterator>

using namespace z48Api;

namespace {

// By item type.
constexpr int32_t kStoreTypes[] = {15, 5, 7, 11, 4, 8, 9, 19, 10, 12, 14, 13, 18, 23};

}  // namespace

EExtrasType StoreTypeToItemType(int32_t code) {
    const auto found = std::find(std::begin(kStoreTypes), std::end(kStoreTypes), code);
    return found == std::end(kStoreTypes) ? EUnknownExtras : static_cast<EExtrasType>(found - std::begin(kStoreTypes));
}

int32_t ItemTypeToStoreType(EExtrasType type) {
    return type >= ERoadMap && type <= EAll ? kStoreTypes[type] : -1;
}

// A negative zone fills the upper half, too.
int64_t MakeItemKey(EExtrasType type, int32_t storeId, int32_t zoneId) {
    // The flag lies above the 24 bits that ZoneIdOfKey reads: store id 7 and zone 3 give
    // 0x708000003 for cameras, and still zone 3.
    constexpr uint64_t kSafetyCameraFlag = 0x8000000;
    const uint64_t key = uint64_t{static_cast<uint32_t>(storeId)} << 32 | static_cast<uint64_t>(int64_t{zoneId});
    return static_cast<int64_t>(type == ESafetyCamera ? key | kSafetyCameraFlag : key);
}
