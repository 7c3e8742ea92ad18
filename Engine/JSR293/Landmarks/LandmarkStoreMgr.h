// Knows every landmark store: the files in the landmarks folder, the engine's own, and those that other parts of the
// engine register. The top byte of a store's id tells what sort it is.
#pragma once

#include <memory>

#include "Engine/Api/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"
#include "Engine/Landmarks/LandmarkStoreHeader.h"
#include "Platform/Core/WalkList.h"
#include "Platform/Core/Z48Std.h"

enum class ELandmarkStoreEvent : int32_t {
    LandmarkCreated = 0,
    LandmarkUpdated = 1,
    LandmarkRemoved = 2,
    CategoryCreated = 3,
    CategoryUpdated = 4,
    CategoryRemoved = 5,
    StoreCreated = 6,
    StoreRemoved = 7,
};

// A file is open only while someone holds its store. Engine thread only.
class CLandmarkStoreMgr final : public z48Api::ILandmarkStoreManager,
                                public z48PHeapObject,
                                private z48Api::ILandmarkStoreIdList {
public:
    // To be called once. Files that can't be read are left out.
    bool LoadLandmarkStores();
    // The card is back: what it has missed is written.
    void SaveLandmarkStores();
    // Another card is there: its stores take the place of all others that are files.
    void ReloadLandmarkStores();
    // The lowest of the class that is free; -1 when there is none.
    int32_t FindFreeStoreId(int32_t storeClass) const;
    // All listeners hear of it, and the maps are drawn again.
    void NotifyListeners(int32_t storeId, ELandmarkStoreEvent event, int32_t itemId);

    // A file. KAlreadyExists when its id or name is taken.
    z48Api::EApiResult RegisterLandmarkStore(z48PWTextRef path, int32_t& storeId);
    // A public store that stays with its owner, who takes it out again before it goes. Its name must be free;
    // of two with the same id the later one is found.
    bool RegisterLandmarkStore(z48Api::ILandmarkStore* store);
    bool UnregisterLandmarkStore(z48Api::ILandmarkStore* store);
    // Of a private store that has become public.
    void ShowToAll(int32_t storeId);

    int32_t CreateLandmarkStore(const z48Api::IString& name, bool isPrivate, int32_t ownerTag,
                                const z48Api::IString* folder) override;
    int32_t AddLandmarkStore(const z48Api::IString& name, const z48Api::IString& folder) override;
    int32_t CreatePrivateLandmarkStore(const z48Api::IString& name, int32_t ownerTag) override;
    // Who still holds the store can give it back, but not use it.
    z48Api::EApiResult DeleteLandmarkStore(int32_t storeId) override;

    z48Api::ILandmarkStore* GetLandmarkStore(int32_t storeId) override;
    void ReleaseLandmarkStore(z48Api::ILandmarkStore* store) override;
    int32_t GetLandmarkStoreType(int32_t storeId) const override { return StoreId::GetClass(storeId); }
    const z48Api::ILandmarkStoreIdList& GetLandmarkStores(int32_t ownerTag) override;

    void AddListener(z48Api::ILandmarkStoreManagerListener* listener) override;
    void RemoveListener(z48Api::ILandmarkStoreManagerListener* listener) override { m_listeners.Remove(listener); }

    int32_t GetMapPoiStoreId() const override { return StoreId::kMapPois; }
    int32_t GetPoiAliasStoreId() const override { return StoreId::kOtherPlaces; }
    int32_t GetTrafficStoreId() const override { return StoreId::kTraffic; }
    int32_t GetLocalSearchStoreId() const override { return StoreId::kLocalSearch; }
    int32_t GetType7StoreId() const override { return StoreId::kArticles; }
    int32_t GetType12StoreId() const override { return StoreId::kWeather; }
    int32_t GetReservedStoreId() const override { return z48Api::KNotSupported; }

private:
    struct TEntry {
        TLandmarkStoreHeader header;
        z48PWString path{};                              // of a file
        z48Api::ILandmarkStore* store = nullptr;         // none while the file is closed
        std::unique_ptr<CLandmarkStoreBase> ownStore{};  // the same, unless it belongs to someone else
        int32_t holders = 0;
    };
    using TEntries = z48std::vector<TEntry>;

    int32_t GetCount() const override;
    int32_t GetAt(int32_t index) const override;
    bool IsVisible(const TEntry& entry) const {
        return entry.header.isPublic || entry.header.ownerTag == m_visibleOwner;
    }

    TEntries::iterator Find(int32_t storeId);
    bool HasName(z48PWTextRef name) const;
    // Refuses an id or a name that is taken.
    bool Insert(TEntry&& entry);
    // Before those with the same id.
    void InsertAnyway(TEntry&& entry);
    bool InsertOwn(std::unique_ptr<CLandmarkStoreBase> store);
    z48std::vector<z48PWString> FindFiles() const;
    // Its file stays. Answers the path of that.
    z48PWString Remove(int32_t storeId);

    TEntries m_entries;  // by their ids
    TEntries m_deleted;  // as long as someone holds them
    int32_t m_visibleOwner = 0;
    z48PWalkList<z48Api::ILandmarkStoreManagerListener> m_listeners;
};
