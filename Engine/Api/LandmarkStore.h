// Landmark stores: the user's saved places, and the engine's collections that look like one.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// A landmark can belong to several categories. As a category, -1 stands for none when a landmark is added and for the
// whole store otherwise. Changes are in the file when the call returns.
class ILandmarkStore {
public:
    // What is null doesn't restrict the search.
    struct TSearch {
        const IGeographicArea* area = nullptr;
        const IAddressInfo* address = nullptr;
        const IString* name = nullptr;
        const IString* description = nullptr;
        const IString* picturePath = nullptr;
        int32_t categoryId = -1;
    };

    virtual ~ILandmarkStore() = default;
    virtual int32_t GetId() const = 0;
    virtual int32_t GetStoreClass() const = 0;  // the top byte of the id
    virtual const IString& GetName() const = 0;
    virtual bool IsPublic() const = 0;
    virtual EApiResult MakePublic() = 0;

    // Gives the category its id. Names are unique.
    virtual EApiResult AddCategory(ILandmarkCategory& category) = 0;
    virtual EApiResult UpdateCategory(const ILandmarkCategory& category) = 0;
    virtual EApiResult DeleteCategory(int32_t categoryId) = 0;
    virtual EApiResult GetCategory(ILandmarkCategory& category, int32_t categoryId) = 0;
    // All categories of the store, added to the list.
    virtual EApiResult EnumerateCategories(IList<ILandmarkCategory>& categories) = 0;
    // Those of one landmark, in place of what the list held.
    virtual EApiResult GetCategories(IList<ILandmarkCategory>& categories, int32_t landmarkId) = 0;

    // Stores a new landmark and gives it its id. One that is here already is only filed into the category too.
    virtual EApiResult AddLandmark(ILandmark& landmark, int32_t categoryId) = 0;
    virtual EApiResult UpdateLandmark(const ILandmark& landmark) = 0;
    virtual EApiResult DeleteLandmark(int32_t landmarkId) = 0;
    virtual EApiResult RemoveLandmarkFromCategory(int32_t landmarkId, int32_t categoryId) = 0;
    virtual EApiResult RemoveLandmarkFromAllCategories(int32_t landmarkId) = 0;

    virtual EApiResult GetLandmark(ILandmark& landmark, int32_t landmarkId) = 0;
    virtual EApiResult GetCount(int32_t& count, int32_t categoryId) = 0;
    virtual EApiResult FillLandmarks(ILandmarkList& landmarks, int32_t categoryId) = 0;
    // These make a list for the caller.
    virtual EApiResult GetLandmarks(ILandmarkList*& landmarks, int32_t categoryId) = 0;
    virtual EApiResult Search(ILandmarkList*& landmarks, const TSearch& search) = 0;
};

class ILandmarkStoreManagerListener {
public:
    virtual ~ILandmarkStoreManagerListener() = default;
    virtual void LandmarkCreated(int32_t storeId, int32_t landmarkId) = 0;
    virtual void LandmarkUpdated(int32_t storeId, int32_t landmarkId) = 0;
    virtual void LandmarkRemoved(int32_t storeId, int32_t landmarkId) = 0;
    virtual void CategoryCreated(int32_t storeId, int32_t categoryId) = 0;
    virtual void CategoryUpdated(int32_t storeId, int32_t categoryId) = 0;
    virtual void CategoryRemoved(int32_t storeId, int32_t categoryId) = 0;
    virtual void LandmarkStoreCreated(int32_t storeId) = 0;
    virtual void LandmarkStoreRemoved(int32_t storeId) = 0;
};

class ILandmarkStoreIdList {
public:
    virtual ~ILandmarkStoreIdList() = default;
    virtual int32_t GetCount() const = 0;
    virtual int32_t GetAt(int32_t index) const = 0;
};

// Knows all stores by their ids. An owner tag of -1 is the one that the services manager was created with.
class ILandmarkStoreManager {
public:
    enum EStoreType : int32_t {
        EFile = 1,
        EMapPoi = 6,
        ESafetyCameras = 8,
        ETrafficEvents = 9,
        EPrivate = 10,
        ELocalSearch = 13,
    };

    virtual ~ILandmarkStoreManager() = default;

    // The id of the store, or a negative code: KAlreadyExists when one has that name. Without a folder the file goes to
    // the engine's own.
    virtual int32_t CreateLandmarkStore(const IString& name, bool isPrivate, int32_t ownerTag,
                                        const IString* folder) = 0;
    virtual int32_t AddLandmarkStore(const IString& name, const IString& folder) = 0;
    // Lives in memory only.
    virtual int32_t CreatePrivateLandmarkStore(const IString& name, int32_t ownerTag) = 0;
    virtual EApiResult DeleteLandmarkStore(int32_t storeId) = 0;

    // Opens the store; null when that fails. To be given back with ReleaseLandmarkStore.
    virtual ILandmarkStore* GetLandmarkStore(int32_t storeId) = 0;
    virtual void ReleaseLandmarkStore(ILandmarkStore* store) = 0;
    virtual int32_t GetLandmarkStoreType(int32_t storeId) const = 0;
    // The public stores and those of the owner. There is one list: the next call changes it.
    virtual const ILandmarkStoreIdList& GetLandmarkStores(int32_t ownerTag) = 0;

    virtual void AddListener(ILandmarkStoreManagerListener* listener) = 0;
    virtual void RemoveListener(ILandmarkStoreManagerListener* listener) = 0;

    // The built-in stores.
    virtual int32_t GetMapPoiStoreId() const = 0;
    virtual int32_t GetPoiAliasStoreId() const = 0;  // opens the same store
    virtual int32_t GetTrafficStoreId() const = 0;
    virtual int32_t GetLocalSearchStoreId() const = 0;
    // Shown on every map, though no store has them yet.
    virtual int32_t GetType7StoreId() const = 0;
    virtual int32_t GetType12StoreId() const = 0;
    // There is no such store: KNotSupported.
    virtual int32_t GetReservedStoreId() const = 0;
};

}  // namespace z48Api
