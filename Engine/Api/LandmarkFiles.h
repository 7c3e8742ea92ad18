// Landmarks in files of their own: exchange documents, and the list of recent places.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// Exchange documents are XML; lists are files that only this engine reads. New lists belong to the caller.
class ILmxConverter {
public:
    virtual ~ILmxConverter() = default;
    virtual EApiResult ExportToString(IString& document, const ILandmarkList& landmarks) = 0;
    virtual EApiResult ImportFromString(ILandmarkList*& landmarks, const IString& document) = 0;

    // The category may be null. An export gives it to the landmarks that belong to no store, an import to all.
    virtual EApiResult ExportToFile(const IString& path, const ILandmarkList& landmarks, const IString* category) = 0;
    virtual EApiResult ExportStoreToFile(const IString& path, ILandmarkStore& store, const IString* category) = 0;
    virtual EApiResult ImportFromFile(const IString& path, ILandmarkStore& store, const IString* category) = 0;

    // A missing file is an empty list.
    virtual EApiResult LoadList(ILandmarkList*& landmarks, const IString& path) = 0;
    virtual EApiResult SaveList(const IString& path, const ILandmarkList& landmarks, bool overwrite) = 0;
};

// The ten latest places, the last one first. Each change is written to the file.
class IRecentLandmarkList {
public:
    virtual ~IRecentLandmarkList() = default;
    virtual int32_t GetCount() const = 0;
    virtual const ILandmark* Get(int32_t index) const = 0;
    virtual EApiResult Add(const ILandmark& landmark) = 0;
    virtual EApiResult Remove(int32_t index) = 0;
    virtual EApiResult Clear() = 0;
    virtual void Release() = 0;
};

}  // namespace z48Api
