// Saved trips: waypoints, a name and route preferences in a file each.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The trips of one folder. Every change may give them other indexes.
class IRoutesFolder {
public:
    enum class ESortOrder : int32_t { NewestFirst = 0, FileName = 1 };

    virtual ~IRoutesFolder() = default;
    virtual void SetSortOrder(ESortOrder order) = 0;
    virtual int32_t GetCount() const = 0;

    // Null when the trip can't be read. Valid until another trip is asked for.
    virtual const IString* GetName(int32_t index) = 0;
    virtual const IRoutePreferences* GetPreferences(int32_t index) = 0;
    virtual const ILandmarkList* GetWaypoints(int32_t index) = 0;
    virtual const IString* GetFilePath(int32_t index) = 0;
    virtual const ITime* GetTimestamp(int32_t index) = 0;

    // A trip of the same name is replaced only with overwrite.
    virtual EApiResult Add(const IString& name, const ILandmarkList& waypoints, const IRoutePreferences* preferences,
                           bool overwrite) = 0;
    // What is null stays as it is.
    virtual EApiResult Update(int32_t index, const IString* name, const ILandmarkList* waypoints,
                              const IRoutePreferences* preferences) = 0;
    virtual EApiResult RemoveItem(int32_t index) = 0;
    virtual void RemoveAll() = 0;

    virtual void Release() = 0;
};

// Single trip files.
class ITripFileService {
public:
    virtual ~ITripFileService() = default;
    // Adds the waypoints to the list; the second form makes a list for the caller.
    virtual EApiResult Load(ILandmarkList& waypoints, const IString& path) = 0;
    virtual EApiResult Load(ILandmarkList*& waypoints, const IString& path) = 0;
    virtual EApiResult Save(const IString& path, const ILandmarkList& waypoints, bool overwrite) = 0;
};

}  // namespace z48Api
