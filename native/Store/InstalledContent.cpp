/*
 * Walks the engine's lists of extras to send them to Java as bundles, to find a single one, or to
 * delete it. All these walks go through VisitItems, which takes the services in the order of a
 * table row. Two numberings are in use: GetItemList takes the kinds of GetServicesOfList, while
 * the headed list and both lookups use the catalogue ids, which are rows of GetExtrasCatalog. The
 * place that GetContentList gives an item is the one that the lookup by index counts to, as long
 * as the lists have not changed in between.
 */
#include "native/Store/InstalledContent.h"

#include <vector>

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Search/DisplayTexts.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingManager.h"
#include "native/Store/StoreItems.h"

using namespace z48Api;

namespace {

using TServices = std::vector<EExtrasType>;

struct TExtrasCatalog {
    const char* name;
    TServices services;
};

// The id is a row of the table and is not checked here, so callers keep it from 0 to
// kExtrasCatalogCount - 1.
const TExtrasCatalog& GetExtrasCatalog(size_t id) {
    static const TExtrasCatalog catalogs[] = {{"Navigation", {EDriveAndWalk}},
                                              {"Maps", {ERoadMap}},
                                              {"Traffic", {ETraffic}},
                                              {"SafetyCameras", {ESafetyCamera}},
                                              {"Voices", {EHumanVoice, EComputerVoice}}};
    return catalogs[id];
}
// Has to equal the number of rows above, since it bounds both the check in FindItem and the loop
// in GetContentList.
constexpr int32_t kExtrasCatalogCount = 5;

// These kinds are not catalogue ids: voices are kind 7 here but row 4 above. A kind without a row
// gives no services, so GetItemList then adds no item to its answer.
TServices GetServicesOfList(int32_t kind) {
    static const struct {
        int32_t kind;
        const char* name;
        TServices services;
    } kLists[] = {{1, "EContentMaps", {ERoadMap}},
                  {2, "EContentNavigation", {EDriveAndWalk}},
                  {3, "EContentSafetyCameras", {ESafetyCamera}},
                  {5, "EContentTraffic", {ETraffic}},
                  {7, "EContentVoices", {EHumanVoice, EComputerVoice}},
                  {8, "EContentWeather", {EWeather}}};
    for (const auto& list : kLists) {
        if (list.kind != kind) continue;
        BRIDGE_LOG("%s", list.name);
        return list.services;
    }
    BRIDGE_LOG("Should never get here %s:%d", __FILE__, __LINE__);
    return {};
}

// Any items may go meanwhile. Stops when the visitor answers true.
template <class Visitor>
void VisitItems(IOnlineServicesManager& manager, const TServices& services, Visitor visit) {
    for (const EExtrasType service : services) {
        const IExtrasList* const list = manager.GetService(service, true);
        if (!list) BRIDGE_LOG("NULL == list");
        // A missing list skips its service and the walk goes on with the next. The count is asked
        // for again in each round, so a list that shrinks ends the loop in time.
        for (int32_t i = 0; list && i < list->GetCount(); ++i) {
            IExtrasItem* const item = list->GetAt(i);
            if (item && visit(*item)) return;
        }
    }
}

// Null, with a line in the log, when there is no such catalogue.
template <class Matches>
IExtrasItem* FindItem(IOnlineServicesManager& manager, int32_t catalogId, Matches matches) {
    if (catalogId < 0 || catalogId >= kExtrasCatalogCount) {
        BRIDGE_LOG("invalid extras item type %d", catalogId);
        return nullptr;
    }
    IExtrasItem* found = nullptr;
    VisitItems(manager, GetExtrasCatalog(static_cast<size_t>(catalogId)).services, [&](IExtrasItem& item) {
        if (matches(item)) found = &item;
        // Ends the walk at the first match, so a later one can't replace it.
        return found != nullptr;
    });
    return found;
}

}  // namespace

// --- Lists

void InstalledContent::GetItemList(int32_t kind, jobject task) const {
    // Kind 0 has no row in the table and is answered before the lookup.
    if (kind == 0) return GetContentList(task);
    const TServices services = GetServicesOfList(kind);
    const StoreAnswer answer = m_session.GetTasks().BeginAnswer(task);
    VisitItems(m_session.GetServices(), services, [&](const IExtrasItem& item) {
        JNIExtrasItem bundle;
        bundle.Init(&item);
        answer.Add(bundle);
        return false;
    });
}

void InstalledContent::GetContentList(jobject task) const {
    BRIDGE_LOG("EContentAll");
    const StoreAnswer answer = m_session.GetTasks().BeginAnswer(task);
    JNIExtrasItem heading;
    heading.SetCatalog(TString(u"Category"));
    for (int32_t id = 0; id < kExtrasCatalogCount; ++id) {
        const TExtrasCatalog& catalog = GetExtrasCatalog(static_cast<size_t>(id));
        // The heading goes out before the items are counted, so a catalogue with nothing installed
        // still has one.
        answer.Add(heading);
        int32_t count = 0;
        VisitItems(m_session.GetServices(), catalog.services, [&](const IExtrasItem& item) {
            JNIExtrasItem bundle;
            bundle.Init(&item);
            // The place runs on through all services of the catalogue. With two human voices and
            // three computer voices, the latter get 2, 3 and 4.
            bundle.SetInfo(id, count++, 0);
            answer.Add(bundle);
            return false;
        });
        BRIDGE_LOG("StoreManager::GetContentList %s %d data", catalog.name, count);
    }
}

// --- One item

IExtrasItem* InstalledContent::GetExtrasItem(int32_t catalogId, int64_t id) const {
    IExtrasItem* const found =
        FindItem(m_session.GetServices(), catalogId, [=](const IExtrasItem& item) { return item.GetId() == id; });
    if (found) {
        BRIDGE_LOG("item %lld match id", static_cast<long long>(id));
        PrintIString(found->GetName());
    }
    return found;
}

// The counter lives in the lambda and goes up once for each item visited, across the services of
// the catalogue. A negative index, or one past the end, matches nothing and gives null.
IExtrasItem* InstalledContent::GetExtrasItem(int32_t catalogId, int32_t index) const {
    IExtrasItem* const found =
        FindItem(m_session.GetServices(), catalogId, [=, at = 0](const IExtrasItem&) mutable { return at++ == index; });
    if (!found) BRIDGE_LOG("invalid index");
    return found;
}

EApiResult InstalledContent::DeleteContent(IExtrasItem& item) const {
    SettingManager& settings = m_session.GetEngine().GetSettingManager();
    // The name is taken and compared before the deletion, because the item can't be relied on
    // afterwards.
    const TString name(item.GetName());
    const bool isVoiceInUse = settings.GetString(kVoiceKey) == name;
    const EApiResult result = item.DeleteContent();
    if (result != KNoError) {
        BRIDGE_LOG("delete content failed. error:%d", result);
    } else if (isVoiceInUse) {
        BRIDGE_LOG("delete selected voice guidance file");
        // The settings still name the deleted voice here, so FindVoice falls back to the first one
        // left, or answers false when there is none.
        if (settings.FindVoice()) {
            BRIDGE_LOG("set voice to");
            PrintIString(settings.GetString(kVoiceKey));
        } else {
            BRIDGE_LOG("no more voice guidance since voice list is empty");
        }
    }
    return result;
}
