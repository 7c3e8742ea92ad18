// What an icon's 32-bit id is made of: the kind of icon, the resource that stores it (its group) and its index there.
// -1 is no icon.
#pragma once

#include <cstdint>

namespace z48Api::Icon {

enum EKind : uint32_t {
    InDatabase = 0,
    OfHost = 1,  // from a loader that someone has set
    ImageFile = 2,
};

inline constexpr uint32_t kKindShift = 30;
inline constexpr uint32_t kGroupShift = 18;
inline constexpr uint32_t kGroupMask = 0xFFF;
inline constexpr uint32_t kIndexCount = 1 << kGroupShift;  // in a group

constexpr int32_t MakeId(uint32_t kind, uint32_t group, uint32_t index) {
    return static_cast<int32_t>(kind << kKindShift | group << kGroupShift | index);
}
constexpr uint32_t GetKind(int32_t id) {
    return static_cast<uint32_t>(id) >> kKindShift;
}
constexpr uint32_t GetGroup(int32_t id) {
    return static_cast<uint32_t>(id) >> kGroupShift & kGroupMask;
}
constexpr uint32_t GetIndex(int32_t id) {
    return static_cast<uint32_t>(id) & (kIndexCount - 1);
}

}  // namespace z48Api::Icon
