// How the map looks: layers with their colours and widths, and the heights of the view at which they appear.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The zoom level from which on a layer is shown; -1 hides it. There is one for the still view, one while it moves and
// one while it zooms. For points of interest it is a size instead.
class ILayerManager {
public:
    enum EGroup : int32_t {
        eRoads = 0,
        eRoutes = 1,
        eGps = 2,
        eAreas = 3,
        eCities = 4,
        eSymbols = 5,
        ePois = 6,
    };

    virtual ~ILayerManager() = default;
    // KNotSupported for an unknown group and KNotFound for an unknown item, also in place of a level.
    virtual int32_t GetStillViewLevel(int32_t group, int32_t item) const = 0;
    virtual int32_t GetMovingLevel(int32_t group, int32_t item) const = 0;
    virtual int32_t GetZoomingLevel(int32_t group, int32_t item) const = 0;
    virtual int32_t GetDefaultStillViewLevel(int32_t group, int32_t item) const = 0;
    virtual int32_t GetDefaultMovingLevel(int32_t group, int32_t item) const = 0;
    virtual int32_t GetDefaultZoomingLevel(int32_t group, int32_t item) const = 0;
    // Only the level of the still view switches a layer off or on altogether.
    virtual EApiResult SetStillViewLevel(int32_t group, int32_t item, int32_t level) = 0;
    virtual EApiResult SetMovingLevel(int32_t group, int32_t item, int32_t level) = 0;
    virtual EApiResult SetZoomingLevel(int32_t group, int32_t item, int32_t level) = 0;

    // An empty path means the engine's own file.
    virtual EApiResult LoadLayersVisibilities(const IString& path) = 0;
    virtual EApiResult SaveLayersVisibilities(const IString& path, bool overwrite) = 0;
};

struct TLayerWidth {
    float width = 0;
    float outline = 0;
    int32_t zoomLevel = 0;
};

struct TLayerFont {
    float size = 0;  // millimetres
    int32_t zoomLevel = 0;
};

// KNotSupported when the value is of another type.
class ILayerValue {
public:
    enum class EType : int32_t { Color = 0, Integer = 1, Float = 2, Width = 3, Font = 4 };

    virtual ~ILayerValue() = default;
    virtual EType GetType() const = 0;
    virtual EApiResult GetColor(TRgba& value) const = 0;
    virtual EApiResult GetInteger(int32_t& value) const = 0;
    virtual EApiResult GetFloat(float& value) const = 0;
    virtual EApiResult GetWidth(TLayerWidth& value) const = 0;
    virtual EApiResult GetFont(TLayerFont& value) const = 0;
    virtual EApiResult SetColor(TRgba value) = 0;
    virtual EApiResult SetInteger(int32_t value) = 0;
    virtual EApiResult SetFloat(float value) = 0;
    virtual EApiResult SetWidth(const TLayerWidth& value) = 0;
    virtual EApiResult SetFont(const TLayerFont& value) = 0;
};

// One property of a layer, such as its colour by night.
class ILayerItem {
public:
    virtual ~ILayerItem() = default;
    virtual const IString& GetName() = 0;
    virtual ILayerValue& GetDefaultValue() = 0;
    virtual ILayerValue& GetCurrentValue() = 0;
    // For the editor to keep to.
    virtual const ILayerValue& GetMinimumValue() const = 0;
    virtual const ILayerValue& GetMaximumValue() const = 0;
};

class ILayer {
public:
    virtual ~ILayer() = default;
    virtual const IString& GetName() = 0;
    virtual const IIcon* GetIcon() const = 0;  // a sample, or null
    virtual void SetIconDay(bool day) = 0;
    virtual int32_t GetItemsCount() const = 0;
    virtual ILayerItem* GetItem(int32_t index) = 0;
};

// The colours of all layers, and the files that hold them.
class IColorScheme {
public:
    virtual ~IColorScheme() = default;
    virtual EApiResult Load(const IString& path) = 0;
    virtual EApiResult Save(const IString& path, bool overwrite) = 0;
    virtual void ResetToDefaults() = 0;

    // For editors, who call ApplyLinks after their changes.
    virtual int32_t GetGroupsCount() const = 0;
    virtual const IString& GetGroupName(int32_t group) = 0;
    virtual int32_t GetGroupItemsCount(int32_t group) const = 0;
    virtual ILayer* GetGroupItem(int32_t group, int32_t item) = 0;
    virtual void ApplyLinks() = 0;
};

}  // namespace z48Api
