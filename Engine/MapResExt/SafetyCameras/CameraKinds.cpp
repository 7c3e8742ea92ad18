#include "Engine/MapResExt/SafetyCameras/CameraKinds.h"

#include "Platform/Core/Log.h"
#include "Platform/Text/StrOps.h"

namespace {

constexpr int32_t kFirstIcon = 463;  // of the icon database

struct TCameraKind {
    const char16_t* name;  // where the language has none
    int16_t text;
    uint8_t icon;
    uint8_t speed = 0;  // for the placeholder
};

// By the number that camera files have for it.
constexpr TCameraKind kKinds[] = {
    {u"Buslane control", 620, 1},
    {u"Buslane control speed %d", 621, 2, 30},
    {u"Buslane control speed %d", 621, 3, 50},
    {u"Buslane control speed %d", 621, 4, 60},
    {u"Crosswalk control", 622, 5},
    {u"Distance control", 623, 6},
    {u"Driveway control", 625, 8},
    {u"Dummy", 626, 9},
    {u"Dummy speed %d", 627, 10, 30},
    {u"Dummy speed %d", 627, 12, 50},
    {u"Dummy speed %d", 627, 14, 70},
    {u"End section control", 628, 17},
    {u"End section control speed %d", 629, 19, 40},
    {u"End section control speed %d", 629, 22, 70},
    {u"End section control speed %d", 629, 23, 80},
    {u"End section control speed %d", 629, 25, 100},
    {u"End section control speed %d", 629, 26, 120},
    {u"Entrance control", 630, 28},
    {u"Entrance control speed %d", 631, 31, 60},
    {u"Height control", 632, 32},
    {u"Height control speed %d", 633, 33, 30},
    {u"Height control speed %d", 633, 34, 70},
    {u"Height control speed %d", 633, 35, 90},
    {u"Red light", 634, 38},
    {u"Red light speed %d", 635, 41, 30},
    {u"Red light speed %d", 635, 43, 40},
    {u"Red light speed %d", 635, 45, 50},
    {u"Red light speed %d", 635, 46, 60},
    {u"Red light speed %d", 635, 47, 70},
    {u"Red light speed %d", 635, 48, 80},
    {u"Red light speed %d", 635, 49, 90},
    {u"Speed section", 636, 52},
    {u"Speed section %d", 637, 53, 30},
    {u"Speed section %d", 637, 54, 40},
    {u"Speed section %d", 637, 55, 50},
    {u"Speed section %d", 637, 56, 60},
    {u"Speed section %d", 637, 57, 70},
    {u"Speed section %d", 637, 58, 80},
    {u"Speed section %d", 637, 60, 100},
    {u"Speed section %d", 637, 61, 120},
    {u"Speed", 638, 63},
    {u"Speed %d", 639, 64, 10},
    {u"Speed %d", 639, 65, 20},
    {u"Speed %d", 639, 67, 30},
    {u"Speed %d", 639, 69, 40},
    {u"Speed %d", 639, 71, 50},
    {u"Speed %d", 639, 72, 60},
    {u"Speed %d", 639, 73, 70},
    {u"Speed %d", 639, 74, 80},
    {u"Speed %d", 639, 75, 90},
    {u"Speed %d", 639, 76, 100},
    {u"Speed %d", 639, 77, 110},
    {u"Speed %d", 639, 78, 120},
    {u"Speed %d", 639, 79, 130},
    {u"Speed %d", 639, 80, 140},
    {u"Weight control", 642, 97},
    {u"End section control speed %d", 629, 20, 50},
    {u"Traffic peccancy", 640, 95},
    {u"Dummy speed %d", 627, 15, 80},
    {u"Dummy speed %d", 627, 16, 90},
    {u"Entrance control speed %d", 631, 29, 30},
    {u"End section control speed %d", 629, 18, 30},
    {u"End section control speed %d", 629, 21, 60},
    {u"Distance control speed %d", 624, 7, 70},
    {u"Tunnel entry", 641, 96},
    {u"Ban on passing control", 619, 0},
    {u"Dummy speed %d", 627, 13, 60},
    {u"Dummy speed %d", 627, 11, 40},
    {u"Weight control speed %d", 643, 98, 30},
    {u"End section control speed %d", 629, 27, 130},
    {u"End section control speed %d", 629, 24, 90},
    {u"Speed section %d", 637, 59, 90},
    {u"Speed section %d", 637, 62, 130},
    {u"Red light speed %d", 635, 51, 120},
    {u"Entrance control speed %d", 631, 30, 40},
    {u"Traffic flow", 644, 81},
    {u"Prohibited left right turns", 646, 37},
    {u"Other", 647, 36},
    {u"Traffic flow speed %d", 645, 82, 10},
    {u"Traffic flow speed %d", 645, 83, 20},
    {u"Traffic flow speed %d", 645, 84, 30},
    {u"Traffic flow speed %d", 645, 85, 40},
    {u"Traffic flow speed %d", 645, 87, 50},
    {u"Traffic flow speed %d", 645, 88, 60},
    {u"Traffic flow speed %d", 645, 89, 70},
    {u"Traffic flow speed %d", 645, 90, 80},
    {u"Traffic flow speed %d", 645, 91, 90},
    {u"Traffic flow speed %d", 645, 92, 100},
    {u"Traffic flow speed %d", 645, 93, 110},
    {u"Traffic flow speed %d", 645, 94, 120},
    {u"Traffic flow speed %d", 645, 86, 45},
    {u"Red light speed %d", 635, 39, 20},
    {u"Red light speed %d", 635, 40, 25},
    {u"Red light speed %d", 635, 42, 35},
    {u"Red light speed %d", 635, 44, 45},
    {u"Red light speed %d", 635, 50, 100},
    {u"Speed %d", 639, 66, 25},
    {u"Speed %d", 639, 68, 35},
    {u"Speed %d", 639, 70, 45},
};

const TCameraKind* FindKind(int32_t id) {
    return id >= 0 && id < static_cast<int32_t>(std::size(kKinds)) ? &kKinds[id] : nullptr;
}

}  // namespace

int32_t GetCategIconId(int32_t kind) {
    constexpr int32_t kOther = 36;
    const TCameraKind* const found = FindKind(kind);
    if (!found) Z48_LOG(Error, "Invalid safety category: %d", kind);
    return kFirstIcon + (found ? found->icon : kOther);
}

z48PWString GetCameraKindName(int32_t kind, const std::function<const char16_t*(int32_t)>& findText) {
    const TCameraKind* const found = FindKind(kind);
    if (!found) {
        Z48_LOG(Error, "Invalid safety category : %d", kind);
        return z48PWString(u"Unknown");
    }
    const char16_t* const text = findText(found->text);
    z48PWString name;
    z48FillPlaceholders(name, text ? text : found->name, int32_t{found->speed});
    return name;
}
