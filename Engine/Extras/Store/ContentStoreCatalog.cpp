/*
 * Leads the host through the store's tree of folders, its searches and the details of single
 * items, with one request at a time. Opening a level or searching sends the request and then shows
 * the new level at once, still empty unless it was known; OnReply fills it, or brings back the one
 * before from m_left. Levels are kept by the id of their parent and answered from memory the next
 * time, while searches and lists limited to map zones are asked for each time. The items belong to
 * CContentItems, so the lists here hold bare pointers.
 */
#include "Engine/Extras/Store/ContentStoreCatalog.h"

#include <algorithm>
#include <utility>

#include "Engine/Api/List.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/Store/CatalogReply.h"
#include "Engine/Extras/Store/ContentStoreSession.h"
#include "Engine/Extras/StoreParams.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Text/TextCodec.h"

using namespace z48Api;
using z48ApiImpl::TextOf;

namespace {

constexpr uint32_t kReportEveryMs = 200;
constexpr int32_t kSearchLevel = 0;

// By the type of the content; other types are listed below the first.
constexpr int32_t kRoots[] = {1, 15, 12, 9, 4, 5, 8, 10, 7, 23};

int32_t GetRootOf(EExtrasType type) {
    // The type is the index: type 2 gives 12. Anything outside the ten entries, such as -1 or 10,
    // falls back to 1.
    return type >= 0 && static_cast<size_t>(type) < std::size(kRoots) ? kRoots[type] : kRoots[0];
}

// Sent as it is, so it must be one.
bool IsCountryCode(std::u16string_view text) {
    // An empty text passes, too; the search then leaves the country out.
    return std::all_of(text.begin(), text.end(),
                       [](char16_t unit) { return (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z'); });
}

// Equal ones stand in the order of their names only, the last of the reply first.
void SortLevel(CContentItems::TItems& items) {
    // The stable sort keeps equal items in the order it finds them, so the reversal decides: equal
    // items A, B of the reply end as B, A.
    std::reverse(items.begin(), items.end());
    std::stable_sort(items.begin(), items.end(), CContentStoreItem::ItemLess);
}

}  // namespace

CContentStoreCatalog::CContentStoreCatalog(CContentStoreSession& session, CContentItems& items)
    : m_session(session), m_items(items), m_request(*this, kReportEveryMs) {}

CContentStoreItem* CContentStoreCatalog::GetItem(int32_t index) const {
    return index >= 0 && index < GetCount() ? m_shown.items[static_cast<size_t>(index)] : nullptr;
}

EApiResult CContentStoreCatalog::CheckRequest(const IProgressListener* listener) const {
    if (!m_session.IsOpen()) return KSessionClosed;
    if (m_request.IsRunning()) return KInUse;
    return listener ? KNoError : KBadArgument;
}

// --- Levels

EApiResult CContentStoreCatalog::AsyncOpenCatalogType(EExtrasType type, IProgressListener* listener,
                                                      const TZones* mapZones) {
    // The empty path starts a new walk at the root, whereas the two methods below append to the
    // path shown, so that the parent leads back to where the host was.
    return OpenLevel({}, GetRootOf(type), listener, mapZones);
}

EApiResult CContentStoreCatalog::AsyncOpenTravelGuideCatalog(const TZones& mapZones, IProgressListener* listener) {
    return OpenLevel(m_shown.path, GetRootOf(ETravelGuide), listener, &mapZones);
}

EApiResult CContentStoreCatalog::AsyncOpenTrafficCatalog(const TZones& mapZones, IProgressListener* listener) {
    return OpenLevel(m_shown.path, GetRootOf(ETraffic), listener, &mapZones);
}

EApiResult CContentStoreCatalog::AsyncOpenCatalog(int32_t index, IProgressListener* listener) {
    const CContentStoreItem* const item = GetItem(index);
    if (!item) return KOutOfRange;
    return item->IsCatalog() ? OpenLevel(m_shown.path, item->GetStoreId(), listener) : KBadArgument;
}

EApiResult CContentStoreCatalog::AsyncOpenParentCatalog(IProgressListener* listener) {
    if (!m_session.IsOpen()) return KSessionClosed;
    const TPath& path = m_shown.path;
    if (path.size() < 2) return KBadArgument;
    // Two ids are cut off because OpenLevel appends the parent again: from 1, 40, 57 the path 1 is
    // passed with parent 40, which makes 1, 40.
    return OpenLevel({path.begin(), path.end() - 2}, path[path.size() - 2], listener);
}

EApiResult CContentStoreCatalog::OpenLevel(TPath path, int32_t parentId, IProgressListener* listener,
                                           const TZones* mapZones) {
    if (const EApiResult code = CheckRequest(listener)) return code;
    path.push_back(parentId);
    TItems items;
    // Enter follows only when the request was taken; after an error the level shown is untouched.
    if (const EApiResult code = RequestLevel(parentId, listener, mapZones, items)) return code;
    Enter({std::move(path), std::move(items)});
    return KNoError;
}

EApiResult CContentStoreCatalog::RequestLevel(int32_t parentId, IProgressListener* listener, const TZones* mapZones,
                                              TItems& items) {
    // With map zones the known levels are passed over, since the answer depends on the zones. For
    // the same reason it is asked for as Results further down: stored under the parent's id, it
    // would pass for the whole level.
    const auto known = mapZones ? m_levels.end() : m_levels.find(parentId);
    if (known != m_levels.end()) {
        items = known->second;
        // The items are there already, so nothing has to be stored. The kind must still be set, as
        // one left at Details would send OnReply to TakeDetails.
        m_kind = EKind::Results;
        return m_request.Answer(listener);
    }
    z48PAString request;
    request.Format("GL force_minor_not_append=1 parent=%d sid=%s", parentId, m_session.GetSessionId().c_str());
    if (!mapZones) {
        // Only a whole level gets a file.
        return Send(EKind::Level, std::move(request), listener, m_session.GetLevelFiles().CreateLevelFile(parentId));
    }
    z48PAString zones;
    for (int32_t i = 0; i < mapZones->GetCount(); ++i) {
        if (i > 0) zones.Append(";");
        zones.AppendW(TextOf(*mapZones->Get(i)));
    }
    // The zones are joined by semicolons and then sent in hex, so no character in them can break
    // up the request.
    request.Append(" map_zones=").Append(BytesToHexString(zones));
    return Send(EKind::Results, std::move(request), listener);
}

// --- Searches

EApiResult CContentStoreCatalog::AsyncSearchCatalog(EExtrasType type, const IString& countryCode, const IString& word,
                                                    IProgressListener* listener) {
    if (!IsCountryCode(TextOf(countryCode).View())) return KBadArgument;
    z48PAString request;
    request.Format("SEARCH sid=%s service_type=%d", m_session.GetSessionId().c_str(), ItemTypeToStoreType(type));
    if (countryCode.GetLength() > 0) request.Append(" iso3=").AppendW(TextOf(countryCode));
    if (word.GetLength() > 0) request.Append(" word_search=").Append(BytesToHexString(z48PAString(TextOf(word))));
    return Search(std::move(request), listener);
}

EApiResult CContentStoreCatalog::AsyncSearchRelatedProducts(const IContentStoreItem& item,
                                                            IProgressListener* listener) {
    z48PAString request;
    request.Format("SEARCH sid=%s zone_id=%d service_type=%d not_only_this_drm=1", m_session.GetSessionId().c_str(),
                   ZoneIdOfKey(item.GetId()), ItemTypeToStoreType(item.GetType()));
    return Search(std::move(request), listener);
}

EApiResult CContentStoreCatalog::Search(z48PAString request, IProgressListener* listener) {
    if (const EApiResult code = CheckRequest(listener)) return code;
    TPath path = m_shown.path;
    // The id 0 marks a search in the path, and only once: 1, 40 becomes 1, 40, 0, and a further
    // search from there keeps it. The parent of the results is thus the level where the search
    // began.
    if (!path.empty() && path.back() != kSearchLevel) path.push_back(kSearchLevel);
    if (const EApiResult code = Send(EKind::Results, std::move(request), listener)) return code;
    Enter({std::move(path), {}});
    return KNoError;
}

// --- One item

EApiResult CContentStoreCatalog::AsyncGetItemDetails(IContentStoreItem*& item, int64_t key,
                                                     IProgressListener* listener) {
    // This must come first: while a request runs, m_details may still point to the variable of an
    // earlier caller.
    if (const EApiResult code = CheckRequest(listener)) return code;
    item = nullptr;
    // The address of the caller's pointer is kept until the reply, so that variable must live
    // until then. It is null in the meantime and stays so on failure.
    m_details = &item;
    m_detailsId = StoreIdOfKey(key);
    const CContentStoreItem* const known = m_items.Find(m_detailsId);
    // An item known only from its file has no record yet, so the store is asked for it.
    if (known && known->IsFromRecord()) {
        m_kind = EKind::Details;
        return m_request.Answer(listener);
    }
    z48PAString request;
    request.Format("GIS sid=%s ids=%d", m_session.GetSessionId().c_str(), m_detailsId);
    return Send(EKind::Details, std::move(request), listener);
}

// --- The request

EApiResult CContentStoreCatalog::Send(EKind kind, z48PAString request, IProgressListener* listener,
                                      std::unique_ptr<CLevelWriter> file) {
    // OnReply goes by this kind, so it is set before the request starts.
    m_kind = kind;
    const IOnlineEngine& engine = m_session.GetEngine();
    AppendMapVersions(engine, request);
    std::unique_ptr<IWebReply> reply(new CCatalogReply(std::move(file)));
    return m_request.Start(engine.GetServicesUrl(), request, std::move(reply), listener);
}

void CContentStoreCatalog::Enter(TLevelShown level) {
    // The level left is kept until OnReply, which must therefore run after this and not from
    // within Send.
    m_left = std::exchange(m_shown, std::move(level));
}

EApiResult CContentStoreCatalog::CancelOpenCatalog(IProgressListener* listener) {
    return m_request.IsRunning() ? m_request.Cancel(listener) : KNotFound;
}

int32_t CContentStoreCatalog::OnReply(int32_t code, IWebReply* reply) {
    // A step that fails while the items are taken over counts as lack of memory, and then the
    // level is put back as for any other error.
    if (code == KNoError && reply && !z48PTryStep([&] { TakeItems(reply); })) code = KOutOfMemory;
    // Details never change the level shown, so m_left is not touched for them.
    if (m_kind == EKind::Details) return TakeDetails(code);
    // m_left is emptied in either case: on success the old level is dropped, on failure it is
    // shown again with its items.
    TLevelShown left = std::exchange(m_left, {});
    if (code != KNoError) m_shown = std::move(left);
    return code;
}

void CContentStoreCatalog::TakeItems(IWebReply* reply) {
    // The cast holds because Send makes no other kind of reply.
    TItems items = m_items.TakeRecords(static_cast<CCatalogReply*>(reply)->GetRecords());
    if (m_kind == EKind::Level) {
        SortLevel(items);
        // Enter has put the parent's id at the end of the path. The map gets a copy, since the
        // list itself is moved to the level shown below.
        m_levels.insert_or_assign(m_shown.path.back(), items);
    }
    if (m_kind != EKind::Details) m_shown.items = std::move(items);
}

int32_t CContentStoreCatalog::TakeDetails(int32_t code) {
    // The member is cleared as it is read, so the caller's variable is not written to after this
    // reply.
    IContentStoreItem*& item = *std::exchange(m_details, nullptr);
    if (code == KNoError) item = m_items.Find(m_detailsId);
    // A good reply that brought no such item is reported as KNotFound.
    return code == KNoError && !item ? int32_t{KNotFound} : code;
}

void CContentStoreCatalog::TakeLevels(z48std::vector<TLevel>& levels) {
    // Levels that were read elsewhere are put under their parent's id, where RequestLevel finds
    // them without asking the store; one already there is replaced.
    for (TLevel& level : levels) m_levels[level.parentId] = m_items.TakeRecords(level.records);
}

void CContentStoreCatalog::Reset() {
    // The order matters: the request is stopped before the lists are emptied, and they are emptied
    // before ForgetRecords deletes items to which they point.
    m_request.Cancel();
    m_shown = m_left = {};
    m_levels.clear();
    m_items.ForgetRecords();
}
