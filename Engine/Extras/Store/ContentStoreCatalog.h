// The catalogue of the store: a tree of folders, of which the user sees one level at a time, or what a search has
// found. Levels are kept until the session ends, so going back asks no server.
//
// Engine thread only.
#pragma once

#include "Engine/Extras/Store/ContentItems.h"
#include "Engine/Extras/Store/LevelFiles.h"
#include "Platform/Internet/WebRequest.h"

class CContentStoreSession;

class CContentStoreCatalog final : public z48Api::IContentStoreCatalog, private IWebRequestOwner {
    using EApiResult = z48Api::EApiResult;
    using EExtrasType = z48Api::EExtrasType;
    using IProgressListener = z48Api::IProgressListener;
    using IString = z48Api::IString;
    using TZones = z48Api::IList<IString>;

public:
    CContentStoreCatalog(CContentStoreSession& session, CContentItems& items);

    EApiResult AsyncOpenCatalogType(EExtrasType type, IProgressListener* listener, const TZones* mapZones) override;
    EApiResult AsyncOpenTravelGuideCatalog(const TZones& mapZones, IProgressListener* listener) override;
    EApiResult AsyncOpenTrafficCatalog(const TZones& mapZones, IProgressListener* listener) override;
    EApiResult AsyncOpenCatalog(int32_t index, IProgressListener* listener) override;
    EApiResult AsyncOpenParentCatalog(IProgressListener* listener) override;
    EApiResult AsyncSearchCatalog(EExtrasType type, const IString& countryCode, const IString& word,
                                  IProgressListener* listener) override;
    EApiResult AsyncSearchRelatedProducts(const z48Api::IContentStoreItem& item, IProgressListener* listener) override;
    // KNotFound when nothing is asked for.
    EApiResult CancelOpenCatalog(IProgressListener* listener) override;

    bool IsCatalogOpen() const override { return !m_shown.path.empty(); }
    bool IsRootCatalog() const override { return m_shown.path.size() <= 1; }
    int32_t GetCount() const override { return static_cast<int32_t>(m_shown.items.size()); }
    CContentStoreItem* GetItem(int32_t index) const override;

    // Asks for what the store tells of one item.
    EApiResult AsyncGetItemDetails(z48Api::IContentStoreItem*& item, int64_t key, IProgressListener* listener);
    // Levels that were kept from an earlier session.
    void TakeLevels(z48std::vector<TLevel>& levels);
    // The session ends. A request that runs is cancelled, and its listener told so.
    void Reset();

private:
    using TItems = CContentItems::TItems;
    using TPath = z48std::vector<int32_t>;
    enum class EKind { Level, Results, Details };
    struct TLevelShown {
        TPath path;  // the parents of the levels that were opened, the root first; 0 for a search
        TItems items;
    };

    EApiResult CheckRequest(const IProgressListener* listener) const;
    // Below the levels of that path.
    EApiResult OpenLevel(TPath path, int32_t parentId, IProgressListener* listener, const TZones* mapZones = nullptr);
    // Answers the items, too, when they are known.
    EApiResult RequestLevel(int32_t parentId, IProgressListener* listener, const TZones* mapZones, TItems& items);
    EApiResult Search(z48PAString request, IProgressListener* listener);
    EApiResult Send(EKind kind, z48PAString request, IProgressListener* listener,
                    std::unique_ptr<CLevelWriter> file = nullptr);
    void Enter(TLevelShown level);
    int32_t OnReply(int32_t code, IWebReply* reply) override;
    void TakeItems(IWebReply* reply);
    int32_t TakeDetails(int32_t code);

    CContentStoreSession& m_session;
    CContentItems& m_items;
    TLevelShown m_shown;
    z48std::map<int32_t, TItems> m_levels;  // by their parent

    // The request that runs
    EKind m_kind = EKind::Level;
    TLevelShown m_left;  // where the user is again when it fails
    int32_t m_detailsId = 0;
    z48Api::IContentStoreItem** m_details = nullptr;
    z48PWebRequest m_request;
};
