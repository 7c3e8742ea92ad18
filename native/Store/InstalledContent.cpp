#include "native/Store/InstalledContent.h"

#include <vector>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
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

const TExtrasCatalog& GetExtrasCatalog(size_t id) {
    static const TExtrasCatalog catalogs[] = {{"Navigation", {EDriveAndWalk}},
                                              {"Maps", {ERoadMap}},
                                              {"Traffic", {ETraffic}},
                                              {"SafetyCameras", {ESafetyCamera}},
                                              {"Voices", {EHumanVoice, EComputerVoice}}};
    return catalogs[id];
}
constexpr int32_t kExtrasCatalogCount = 5;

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

std::vector<IExtrasItem*> ListItems(IOnlineServicesManager& manager, const TServices& services) {
    std::vector<IExtrasItem*> items;
    for (const EExtrasType service : services) {
        const IExtrasList* const list = manager.GetService(service, true);
        for (int32_t i = 0; list && i < list->GetCount(); ++i) {
            if (IExtrasItem* const item = list->GetAt(i)) items.push_back(item);
        }
    }
    return items;
}

}  // namespace

// --- Lists, which are read before Java is called: it may delete what is in them

void InstalledContent::GetItemList(int32_t kind, jobject task) const {
    if (kind == 0) return GetContentList(task);
    std::vector<JNIBundle> bundles;
    for (const IExtrasItem* const item : ListItems(m_session.GetServices(), GetServicesOfList(kind))) {
        JNIExtrasItem bundle;
        bundle.Init(item);
        bundles.push_back(std::move(bundle));
    }
    m_session.GetTasks().Answer(bundles, task);
}

void InstalledContent::GetContentList(jobject task) const {
    BRIDGE_LOG("EContentAll");
    std::vector<JNIBundle> bundles;
    for (int32_t id = 0; id < kExtrasCatalogCount; ++id) {
        const TExtrasCatalog& catalog = GetExtrasCatalog(static_cast<size_t>(id));
        const std::vector<IExtrasItem*> items = ListItems(m_session.GetServices(), catalog.services);
        BRIDGE_LOG("StoreManager::GetContentList %s %d data", catalog.name, static_cast<int>(items.size()));
        JNIExtrasItem heading;
        heading.SetCatalog(TString(u"Category"));
        bundles.push_back(std::move(heading));
        int32_t index = 0;
        for (const IExtrasItem* const item : items) {
            JNIExtrasItem bundle;
            bundle.Init(item);
            bundle.SetInfo(id, index++, 0);
            bundles.push_back(std::move(bundle));
        }
    }
    m_session.GetTasks().Answer(bundles, task);
}

// --- One item

IExtrasItem* InstalledContent::GetExtrasItem(int32_t catalogId, int64_t id) const {
    if (catalogId < 0 || catalogId >= kExtrasCatalogCount) {
        BRIDGE_LOG("invalid extras item type %d", catalogId);
        return nullptr;
    }
    const TServices& services = GetExtrasCatalog(static_cast<size_t>(catalogId)).services;
    for (IExtrasItem* const item : ListItems(m_session.GetServices(), services)) {
        if (item->GetId() != id) continue;
        BRIDGE_LOG("item %lld match id", static_cast<long long>(id));
        PrintIString(item->GetName());
        return item;
    }
    return nullptr;
}

EApiResult InstalledContent::DeleteContent(IExtrasItem& item) const {
    const JNIEngine& engine = m_session.GetEngine();
    const TString name(item.GetName());
    const bool isVoiceInUse = engine.GetSettingManager().GetString(kVoiceKey) == name;
    const EApiResult result = item.DeleteContent();
    if (result != KNoError) {
        BRIDGE_LOG("delete content failed. error:%d", result);
    } else if (isVoiceInUse) {
        BRIDGE_LOG("delete selected voice guidance file");
        ICommonSettings& settings = *engine.GetServicesManager().GetCommonSettings();
        const SettingManager::TVoices voices = engine.GetSettingManager().GetVoices();
        TString next;
        if (voices && voices->GetCount() > 0) {
            next = TString(voices->Get(0)->GetName());
            BRIDGE_LOG("set voice to");
            PrintIString(next);
        } else {
            BRIDGE_LOG("no more voice guidance since voice list is empty");
        }
        settings.SetVoice(next);
    }
    return result;
}
