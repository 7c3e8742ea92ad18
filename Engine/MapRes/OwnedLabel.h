// Labels that stand for more than the map's tiles tell, between those who own them and the label manager.
#pragma once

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
};

// The label manager keeps a label as long as its owner is loaded, and tells when it goes.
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
