// Every item that the engine knows: what is installed, and what the store has told of while its session is open. There
// is one object for each id of the store.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Platform/Core/Z48Std.h"

struct TStoreRecord;

class CContentItems {
public:
    using TItems = z48std::vector<CContentStoreItem*>;
    // What an installed item's newest version is compared with, and how many newer ones were found.
    struct TUpdate {
        int32_t count = 0;
        z48Api::TVersion version;
    };
    using TUpdates = z48std::map<int32_t, TUpdate>;  // by the store's id

    explicit CContentItems(IContentOwner& owner) : m_owner(owner) {}

    // Null when there is none.
    CContentStoreItem* Find(int32_t storeId) const;
    CContentStoreItem* GetItemByKey(int64_t key) const { return Find(StoreIdOfKey(key)); }
    // In the order of the records.
    TItems TakeRecords(z48std::vector<TStoreRecord>& records);
    // The session ends: only what is installed stays. What is being downloaded is paused.
    void ForgetRecords();

    // --- What is on the device

    void ScanInstalledContent();
    // Tells the owner of each item of the type.
    void RegisterItemsOfType(z48Api::EExtrasType type);
    // Files may have gone.
    void PruneMissingItems();
    void RefreshInstalledTexts();
    // Whether an item of the type is being downloaded, for that listener or for anybody.
    bool IsDownloading(z48Api::EExtrasType type, const z48Api::IProgressListener* listener = nullptr) const;
    // Moves the file to where it belongs.
    z48Api::EApiResult ImportContentFile(z48PWTextRef path);

    // --- The check for updates

    void ClearUpdateCounts();
    TUpdates GetInstalledVersions() const;
    void AddUpdateCounts(const TUpdates& updates);

private:
    // Whoever is told of an item may close the store, which deletes others.
    template <class Visitor>
    void VisitInstalled(Visitor visit) const;
    CContentStoreItem& Make(int32_t storeId);
    CContentStoreItem* TakeFile(z48PWTextRef path);
    z48Api::EApiResult DeleteAllBut(const z48PWString& path, int32_t storeId);

    IContentOwner& m_owner;
    z48std::map<int32_t, std::unique_ptr<CContentStoreItem>> m_items;
};
