// Requests whose answers are items of the store's catalogue.
#pragma once

#include <vector>

#include "native/Jni/TString.h"
#include "native/Store/StoreProgressListener.h"

// Tells Java all of a catalogue, each folder before what is in it. A batch ends whenever the walk leaves a folder. One
// that lies in itself is not entered again.
class OpenCatalogTypeProgressListener final : public StoreProgressListener {
public:
    OpenCatalogTypeProgressListener(StoreSession& session, int32_t type)
        : StoreProgressListener(session), m_iType(type) {}
    void Start() override;
    void Cancel();

private:
    void OnNotifyComplete(int32_t reason) override;
    void SendFirstLevel() const;
    void traverseItem();
    bool IsInside(int64_t folder) const;
    void OpenFolder(int64_t folder, int32_t index);
    void LeaveFolder();
    void EndBatch() const;
    // Java may have done it in the last callback.
    bool IsStopped() const { return HasGivenWay() || m_eNextState == Cancelled; }

    struct TOpenFolder {
        int64_t id;
        int32_t nextItem = 0;
    };
    const int32_t m_iType;
    std::vector<TOpenFolder> m_path;  // the root first
};

// What it finds is the current level of the catalogue.
class CatalogSearchListener : public StoreProgressListener {
protected:
    using StoreProgressListener::StoreProgressListener;
    void SendResults() const;
};

// Finds the item of a country.
class OpenSearchCatalogProgressListener final : public CatalogSearchListener {
public:
    OpenSearchCatalogProgressListener(StoreSession& session, const z48Api::TString& country)
        : CatalogSearchListener(session), m_strCountry(country) {}
    void Start() override;
    void Cancel();

private:
    void OnNotifyComplete(int32_t reason) override;

    const z48Api::TString m_strCountry;
};

// Finds what goes with an item.
class SearchRelatedProductsProgressListener final : public CatalogSearchListener {
public:
    using CatalogSearchListener::CatalogSearchListener;

private:
    void OnNotifyComplete(int32_t reason) override;
};
