// Labels that stand for more than the map's tiles tell, between those who own them and the label manager.
#pragma once

#include <tuple>

#include "Icon/Icon_Impl.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

// How many of them make one unit of the map.
enum class EPointUnits : int32_t { Map = 1, Fine = 32 };

// The icon that a label shows.
struct TOwnedPoi {
    z48Api::IconImpl icon{};
    vec2i position;
    EPointUnits units = EPointUnits::Map;
    int32_t poiType = 0;  // as the layer manager numbers points of interest
    int32_t mapId = -1;
    uint32_t key = 0;  // the same for icons that need drawing only once

    // Of landmarks.
    bool growsWithMap = true;  // as the layer of its type says; otherwise it has one size
    bool isInPin = false;
    int32_t number = -1;       // in a badge
    int32_t selectionId = -1;  // of the selection that holds it
    // Of the icons of a group only the first that finds room is drawn; 0 for none. Groups may have other numbers in
    // every collection.
    uint32_t group = 0;
    bool standsForGroup = false;  // there are others in it
    // Which of two is tried first: the one that was drawn, then a leader, then the smaller order.
    bool leadsGroup = false;
    uint32_t order = 0;

    // Of safety cameras ahead: a balloon points at the nearest two, that of the nearest with its distance in metres.
    enum class EAlarm : uint8_t { None, Nearest, SecondNearest };
    EAlarm alarm = EAlarm::None;
    int32_t alarmDistance = 0;

    // Whether one is drawn like the other.
    bool operator==(const TOwnedPoi& other) const {
        const auto tie = [](const TOwnedPoi& poi) {
            return std::tuple(poi.icon.GetId(), poi.position, poi.units, poi.poiType, poi.key, poi.growsWithMap,
                              poi.isInPin, poi.number, poi.selectionId, poi.standsForGroup, poi.leadsGroup, poi.order,
                              poi.alarm, poi.alarmDistance);
        };
        return tie(*this) == tie(other);
    }
};

// An owner is asked once in a collection. The label manager takes a copy of what it shows and clears the mark again.
class ILabelOwner {
public:
    virtual ~ILabelOwner() = default;
    virtual bool IsLabelled() const = 0;
    virtual void SetLabelled() = 0;
    virtual void ClearLabelled() = 0;
    virtual bool IsLoaded() const = 0;
    virtual TOwnedPoi GetPoi() const = 0;
};

// A label that someone asks for.
struct TOwnedLabel {
    int32_t kind;  // as the map's elements are numbered
    vec2i position;
    EPointUnits units;
    ILabelOwner* owner;
};
using TOwnedLabels = z48std::vector<TOwnedLabel>;
