// Lines that the host lays over the map, drawn like routes.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// Made from a list of coordinates, or from a recorded track that it follows as it grows.
class IPath {
public:
    virtual ~IPath() = default;
    virtual void Release() = 0;
};

// The paths that a map shows. They stay the host's and must be removed before they are released.
class IPathList {
public:
    virtual ~IPathList() = default;
    virtual int32_t GetCount() const = 0;
    virtual IPath* GetPath(int32_t index) const = 0;
    // 0 stands for the colour of routes.
    virtual TRgba GetInnerColour(int32_t index) const = 0;
    virtual TRgba GetOuterColour(int32_t index) const = 0;
    virtual bool Contains(const IPath& path) const = 0;

    virtual EApiResult Add(IPath& path, TRgba outerColour, TRgba innerColour) = 0;
    virtual EApiResult Remove(int32_t index) = 0;
};

}  // namespace z48Api
