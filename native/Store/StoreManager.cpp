/*
 * Turns Java's numbered commands into requests to the content store and answers questions about
 * traffic events. A command is decoded, its task is handed to the session's StoreTasks, and Run
 * creates the listener that carries the request on and answers later. Openings, browsing and
 * downloads are remembered through weak pointers, so that a later command can cancel or pause them
 * without keeping them alive. Deleting installed content is done at once, without a listener.
 */
#include "native/Store/StoreManager.h"

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/OnlineServices.h"
#include "Platform/Api/Time.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Store/InstalledContent.h"
#include "native/Store/Kinds/CatalogListeners.h"
#include "native/Store/Kinds/DownloadListeners.h"
#include "native/Store/Kinds/ItemListeners.h"

using namespace z48Api;

namespace {

// Java's numbers

enum ECatalogRequest : int32_t { OpenStoreRequest = 9, CancelOpeningRequest = 10, CancelCatalogRequest = 11 };

// The values are shared with Java and must not be renumbered. A number in a gap, such as 4, ends
// in the default branch of DoCommand, which logs it.
enum EStoreCommand : int32_t {
    OPENCONTENTSTORE = 0,
    CANCELOPENCONTENTSTORE = 1,
    CLOSECONTENTSTORE = 2,
    SEARCHCOUNTRYITEM = 3,
    DOWNLOADMAPFROMCOUNTRYCODE = 5,
    GETSTOREITEMBYID = 14,
};

// ItemAction splits these at LastOfStore, so a new action has to be numbered on the side of the
// function that handles it.
enum EItemAction : int32_t {
    DOWNLOADSTART = 101,
    DOWNLOADCANCEL = 102,
    SEARCHRELATEDPRODUCT = 108,
    DOWNLOADIMAGEPREVIEW = 109,
    DOWNLOADPAUSE = 110,
    CANCELRELATEDPRODUCT = 118,
    GETAFFECTEDMAPS = 121,
    LastOfStore = 200,  // further ones are about installed content
    EXTRAS_DELETECONTENT = 201,
    EXTRAS_GETITEM = 203,
    EXTRAS_DELETECONTENTNOCALLBACK = 204,
};

// Used for the log alone. An unlisted type gives an empty string rather than null, because the
// result is printed with %s.
const char* GetActionName(int32_t type) {
    switch (type) {
        case DOWNLOADSTART:
            return "DOWNLOADSTART";
        case DOWNLOADCANCEL:
            return "DOWNLOADCANCEL";
        case SEARCHRELATEDPRODUCT:
            return "SEARCHRELATEDPRODUCT";
        case DOWNLOADIMAGEPREVIEW:
            return "DOWNLOADIMAGEPREVIEW";
        case DOWNLOADPAUSE:
            return "DOWNLOADPAUSE";
        case CANCELRELATEDPRODUCT:
            return "CANCELRELATEDPRODUCT";
        case GETAFFECTEDMAPS:
            return "GETAFFECTEDMAPS";
        default:
            return "";
    }
}

}  // namespace

// m_traffic is declared before m_trafficService in the class, so it is already set when it is
// passed on; that order must stay. m_session stays empty without services, which is what the
// commands test for.
StoreManager::StoreManager(JNIEngine& engine, IOnlineServicesManager* services)
    : m_engine(engine),
      m_traffic(services ? services->GetTrafficService() : nullptr),
      m_trafficService(engine, m_traffic) {
    BRIDGE_LOG("StoreManager constructor");
    if (services) m_session.emplace(engine, *services);
    BRIDGE_LOG("StoreManager constructor finish");
}

StoreManager::~StoreManager() = default;

// Callers must have checked m_session, which is dereferenced here. The listener has to be owned by
// a shared_ptr, since it calls shared_from_this. That pointer ends with this function, so the weak
// one returned may already have expired if nothing else holds the request.
template <class Kind, class... Arguments>
std::weak_ptr<Kind> StoreManager::Run(Arguments&&... arguments) {
    const auto request = std::make_shared<Kind>(*m_session, std::forward<Arguments>(arguments)...);
    // Comes before Start: a listener that has given way no longer reports its errors to the UI, so
    // they cannot be taken for those of the new request.
    m_session->GiveWayTo(request.get());
    request->Start();
    return request;
}

// --- Commands

void StoreManager::OpenCatalog(int32_t type, jobject task) {
    const LogBracket bracket("OpenCatalog");
    if (!BRIDGE_ASSERT(m_session, "contentmanager")) return;
    StoreTasks& tasks = m_session->GetTasks();
    // Set before the type is looked at, because every branch below may answer through the current
    // task.
    tasks.SetCurrentDataTask(task);
    if (type == OpenStoreRequest) {
        const bool isOpen = m_session->GetContentStore().IsOpen();
        BRIDGE_LOG("%s", isOpen ? "content store already inited" : "init content store");
        // A store that is already open is reported as complete at once, without a new request.
        isOpen ? tasks.NotifyUiComplete() : OpenStore();
    } else if (type == CancelOpeningRequest) {
        BRIDGE_LOG("cancel init content store");
        if (const int32_t result = CancelOpening()) {
            BRIDGE_LOG("cancel init content store, error:%d", result);
            tasks.NotifyUiError(result);
        }
    } else if (type == CancelCatalogRequest) {
        BRIDGE_LOG("CancelOpenCatalog");
        const auto browse = m_browse.lock();
        // Browsing that has ended or has given way to a later request cannot be cancelled, and
        // Java gets KNotFound.
        browse && !browse->HasGivenWay() ? browse->Cancel() : tasks.NotifyUiError(KNotFound);
    } else {
        BRIDGE_LOG("StoreManager OpenCatalog %d", type);
        // The start is announced first, because Run calls Start itself and a refusal there may be
        // reported before Run returns.
        tasks.CallbackStart();
        m_browse = Run<OpenCatalogTypeProgressListener>(type);
    }
}

void StoreManager::OpenStore() {
    m_opening = Run<OpenContentStoreProgressListener>();
}

// An opening still waiting for its turn is just taken out of the queue, and that is a success.
// Otherwise the store is asked to cancel, with a null listener if the opening is already gone, and
// its result is passed on.
int32_t StoreManager::CancelOpening() {
    const auto opening = m_opening.lock();
    if (opening && m_session->EndWaiting(*opening)) return KNoError;
    return m_session->GetContentStore().CancelOpenContentStore(opening.get());
}

void StoreManager::DoCommand(jobject bundle, jobject task) {
    if (!BRIDGE_ASSERT(m_session, "contentmanager")) return;
    m_session->GetTasks().SetCurrentDataTask(task);
    const JNIBundle command(bundle);
    const int32_t type = command.GetInt(TString(u"ContentStoreContentTypeParam"));
    // Declared ahead of the switch because a case label may not jump past its initialisation; two
    // of the commands fill it.
    TString country;
    BRIDGE_LOG("StoreManager::DoCommand %d", type);
    switch (type) {
        case OPENCONTENTSTORE:
            BRIDGE_LOG("OPENCONTENTSTORE");
            return OpenStore();
        case CANCELOPENCONTENTSTORE:
            BRIDGE_LOG("CANCELOPENCONTENTSTORE");
            // The call among the arguments does the cancelling, so this line is more than a log
            // message. The result is logged here, whereas OpenCatalog also reports it to the task.
            BRIDGE_LOG("CancelOpenContentStore %d", CancelOpening());
            return;
        case CLOSECONTENTSTORE:
            BRIDGE_LOG("CLOSECONTENTSTORE");
            // There is no successor, hence null. Requests under way give way before the store
            // closes, so that failures caused by closing do not reach the task of this command.
            m_session->GiveWayTo(nullptr);
            m_session->CloseContentStore();
            return m_session->GetTasks().NotifyUiComplete();
        case SEARCHCOUNTRYITEM:
            BRIDGE_LOG("SEARCHCOUNTRYITEM");
            command.GetString(TString(u"country"), country);
            Run<OpenSearchCatalogProgressListener>(country);
            return;
        case DOWNLOADMAPFROMCOUNTRYCODE:
            BRIDGE_LOG("DOWNLOADMAPFROMCOUNTRYCODE");
            command.GetString(TString(u"country"), country);
            Run<DownloadCountryMapProgressListener>(country);
            return;
        case GETSTOREITEMBYID:
            Run<GetStoreItemByIdProgressListener>(command.GetLong(TString(u"ContentStoreItemId")));
            return;
        default:
            BRIDGE_LOG("unhandled store command %d", type);
    }
}

void StoreManager::GetItemList(int32_t kind, int32_t detail, jobject task) {
    const LogBracket bracket("GetItemList");
    BRIDGE_LOG("StoreManager GetItemList %d %d", kind, detail);
    if (BRIDGE_ASSERT(m_session, "contentmanager")) InstalledContent(*m_session).GetItemList(kind, task);
}

// --- Actions on an item

bool StoreManager::ItemAction(jobject bundle, jobject task) {
    if (!BRIDGE_ASSERT(m_session, "contentmanager")) return false;
    m_session->SetAction(bundle);
    const JNIBundle action(bundle);
    const int32_t type = action.GetInt(TString(u"ContentStoreCommandType"));
    BRIDGE_LOG("StoreManager::ItemAction catalog %d, index %d, type: %d", action.GetInt(TString(u"catalogid")),
               action.GetInt(TString(u"index")), type);
    // 109 is at most 200 and goes to the store's actions; 203 is above it and goes to those on
    // installed content.
    return type <= LastOfStore ? DoItemAction(action, type, task) : DoExtrasItemAction(action, type, task);
}

bool StoreManager::DoItemAction(const JNIBundle& action, int32_t type, jobject task) {
    const int64_t id = action.GetLong(TString(u"id"));
    StoreTasks& tasks = m_session->GetTasks();
    BRIDGE_LOG("StoreManager::DoItemAction %d id:%lld", type, static_cast<long long>(id));
    BRIDGE_LOG("%s", GetActionName(type));
    switch (type) {
        case DOWNLOADSTART:
            BRIDGE_LOG("== start download item %lld", static_cast<long long>(id));
            tasks.SetCurrentDataTask(task);
            // Drops downloads that have ended, so the list does not grow with each start. The rest
            // keep their order, which FindDownload needs to tell the latest.
            std::erase_if(m_downloads, [](const auto& download) { return download.expired(); });
            m_downloads.push_back(Run<DownloadProgressListener>(id));
            return true;
        case DOWNLOADCANCEL:
        case DOWNLOADPAUSE:
            // The task is not made the current one here; StopDownload decides where it goes.
            StopDownload(type, id, task);
            return true;
        case SEARCHRELATEDPRODUCT:
            tasks.SetCurrentDataTask(task);
            Run<SearchRelatedProductsProgressListener>(id);
            return true;
        case CANCELRELATEDPRODUCT:
            tasks.SetExtraDataTask(task);
            Run<SearchRelatedProductsProgressListener>(id);
            return true;
        case DOWNLOADIMAGEPREVIEW:
            tasks.SetCurrentDataTask(task);
            Run<DownloadImagePreviewProgressListener>(id);
            return true;
        case GETAFFECTEDMAPS:
            BRIDGE_LOG("MapUprade:: cmd type=GETAFFECTEDMAPS");
            tasks.SetCurrentDataTask(task);
            Run<GetAffectedMapsProgressListener>(id);
            return true;
        default:
            BRIDGE_LOG("invalid cmd %d", type);
            BRIDGE_LOG("got false when DoItemAction");
            // Addressed to the given task directly, because it was not made current, and the
            // current one may belong to another request.
            tasks.NotifyUiComplete(task);
            return false;
    }
}

// Without an id it is the latest one.
std::shared_ptr<DownloadProgressListener> StoreManager::FindDownload(int64_t id) const {
    for (auto entry = m_downloads.rbegin(); entry != m_downloads.rend(); ++entry) {
        auto download = entry->lock();
        if (download && (id == 0 || download->GetItemId() == id)) return download;
    }
    return nullptr;
}

void StoreManager::StopDownload(int32_t type, int64_t id, jobject task) {
    const auto download = FindDownload(id);
    // Nothing to stop is not an error: the given task is completed and the current one is left
    // alone.
    if (!download) {
        BRIDGE_LOG("ignore %s command, no content store item", type == DOWNLOADPAUSE ? "pause" : "cancel");
        return m_session->GetTasks().NotifyUiComplete(task);
    }
    // Registered as the extra task, beside the current one, and before Pause or Stop so that it is
    // in place when they act.
    m_session->GetTasks().SetExtraDataTask(task);
    type == DOWNLOADPAUSE ? download->Pause() : download->Stop();
}

bool StoreManager::DoExtrasItemAction(const JNIBundle& action, int32_t type, jobject task) {
    const int32_t catalogId = action.GetInt(TString(u"catalogid"));
    const int64_t id = action.GetLong(TString(u"id"));
    StoreTasks& tasks = m_session->GetTasks();
    const InstalledContent content(*m_session);
    IExtrasItem* const item = content.GetExtrasItem(catalogId, id);
    // Applies to all actions here, since the item is looked up before the type. The given task
    // gets a bundle with an error code, and the current task stays as it was.
    if (!item) {
        BRIDGE_LOG("invalid catalolg %d id %lld", catalogId, static_cast<long long>(id));
        JNIBundle result;
        result.SetInt(TString(u"errorcode"), KFailed);
        tasks.Answer(result, task);
        return false;
    }
    switch (type) {
        case EXTRAS_DELETECONTENT: {
            tasks.SetCurrentDataTask(task);
            const int32_t result = content.DeleteContent(*item);
            BRIDGE_LOG("delete content of catalog %d id %lld, ret:%d", catalogId, static_cast<long long>(id), result);
            // The deletion has its result by now, so the task is answered before the return.
            result < KNoError ? tasks.NotifyUiError(result) : tasks.NotifyUiComplete();
            return true;
        }
        case EXTRAS_GETITEM:
            tasks.SetCurrentDataTask(task);
            Run<GetContentStoreItemProgressListener>(id);
            return true;
        case EXTRAS_DELETECONTENTNOCALLBACK:
            // DeleteContent is called among the arguments, so this line does the deleting as well
            // as the logging. The task is neither stored nor answered.
            BRIDGE_LOG("EXTRAS_DELETECONTENTNOCALLBACK of catalog %d id %lld, ret:%d", catalogId,
                       static_cast<long long>(id), item->DeleteContent());
            return true;
        default:
            BRIDGE_LOG("Should never get here %s:%d", __FILE__, __LINE__);
            return true;
    }
}

// --- Traffic

const ILandmarkList* StoreManager::GetTrafficEvents() const {
    return m_traffic ? m_traffic->GetTrafficEvents() : nullptr;
}

// Without a traffic service or a list the count is 0, so Java needs no separate test.
int32_t StoreManager::getNumTrafficEventList() const {
    BRIDGE_LOG("#####StoreManager::getNumTrafficEventList()");
    const ILandmarkList* const events = GetTrafficEvents();
    return events ? events->GetCount() : 0;
}

bool StoreManager::getTrafficEvent(int32_t index) const {
    BRIDGE_LOG("#####StoreManager::getTrafficEvent(%d)", index);
    const ILandmarkList* const events = GetTrafficEvents();
    // The list is fetched anew on each call, so an index that fitted an earlier count is checked
    // again. A bad index, a missing list and a null entry all end as false.
    const ILandmark* const event = events && index >= 0 && index < events->GetCount() ? events->Get(index) : nullptr;
    if (!event) return false;
    const ITime& time = event->GetTimestamp();
    // The numbers are not padded: the seventh day of the third month ends in /3/7, not /03/07.
    const std::string date =
        std::to_string(time.GetYear()) + '/' + std::to_string(time.GetMonth()) + '/' + std::to_string(time.GetDay());
    m_engine.updateTrafficEvent(0, TString(event->GetName()), TString(date), TString(event->GetDescription()));
    return true;
}
