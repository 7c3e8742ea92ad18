/*
 * Copies what the engine knows about an item into a bundle under fixed keys, which are the
 * contract with Java. JNIContentStoreItem::Init first lets JNIExtrasItem::Init write the common
 * fields, then adds those of the store, among them whether an installed map differs from the
 * offered version. The setters for level, position and heading are separate calls, because those
 * values do not come from the item.
 */
#include "native/Store/StoreItems.h"

#include "Engine/Api/Language.h"
#include "native/Jni/TString.h"
#include "native/Log.h"
#include "native/LogTick.h"

using namespace z48Api;

namespace {

// Whether an installed map that goes with the item has another version than the store.
bool HasUpgrade(IContentStoreItem& item, int32_t& mapCount) {
    IExtrasList* const maps = item.GetAffectedMaps();
    if (!maps) return false;
    const TVersion offered = item.GetStoreVersion();
    bool hasUpgrade = false;
    mapCount = maps->GetCount();
    for (int32_t i = 0; i < mapCount; ++i) {
        const IExtrasItem* const map = maps->GetAt(i);
        if (!map) continue;
        const TVersion installed = map->GetClientVersion();
        BRIDGE_LOG("MapUprade:: GetAffectedMaps Name=(%s), ClientVersion==(%d.%d), StoreVersion==(%d.%d)",
                   ToUtf8(map->GetName()).c_str(), installed.major, installed.minor, offered.major, offered.minor);
        // Any difference counts, also an installed version above the offered one. With 3.2 offered
        // and maps at 3.1 and 3.2, the first sets the flag and the second leaves it set. The loop
        // runs on after a hit so that the remaining maps are logged too.
        hasUpgrade |= installed != offered;
    }
    // The list is released here, and its entries are not used after that.
    maps->Release();
    return hasUpgrade;
}

}  // namespace

bool JNIExtrasItem::Init(const IExtrasItem* item) {
    // Returns before any key is set. JNIContentStoreItem::Init relies on this false before it
    // dereferences the same pointer.
    if (!BRIDGE_ASSERT(item, "item")) return false;
    const TVersion installed = item->GetClientVersion();
    // Java gets the low half of a size.
    const auto totalSize = static_cast<int32_t>(item->GetTotalSize());
    // Cut in the same way: a size of 5,000,000,000 arrives as 705,032,704, and 3,000,000,000 as
    // -1,294,967,296.
    const auto availableSize = static_cast<int32_t>(item->GetAvailableSize());
    SetLong(TString(u"id"), item->GetId());
    SetString(TString(u"name"), item->GetName());
    SetString(TString(u"info"), item->GetInfo());
    SetString(TString(u"coverage"), item->GetCoverage());
    SetInt(TString(u"totalsize"), totalSize);
    SetInt(TString(u"availablesize"), availableSize);
    SetInt(TString(u"type"), item->GetType());
    SetBoolean(TString(u"isimageavailable"), item->IsImagePreviewAvailable());
    SetBoolean(TString(u"isaudiopreviewavailable"), item->IsAudioPreviewAvailable());
    SetBoolean(TString(u"iscontentavailable"), item->IsContentAvailable());
    SetString(TString(u"countrycode"), item->GetCountryCode());
    SetInt(TString(u"clientversionmajor"), installed.major);
    SetInt(TString(u"clientversionminor"), installed.minor);
    // An item whose content is not available carries the bundle of its complete counterpart. This
    // Init calls itself for that one, and the nesting ends at an item that has its content or
    // names no counterpart.
    if (const IExtrasItem* const complete = item->IsContentAvailable() ? nullptr : item->GetCompleteContent()) {
        JNIExtrasItem bundle;
        bundle.Init(complete);
        SetBundle(TString(u"completecontent"), bundle);
    }
    BRIDGE_LOG("name: %s", ToUtf8(item->GetName()).c_str());
    BRIDGE_LOG("isCompleted=%d", item->IsContentAvailable());
    BRIDGE_LOG("totalsize=%d", totalSize);
    BRIDGE_LOG("availablesize=%d", availableSize);
    BRIDGE_LOG("clientversion:%d.%d", installed.major, installed.minor);
    return true;
}

void JNIExtrasItem::SetLevel(int32_t catalogId, int32_t level) {
    SetInt(TString(u"catalogid"), catalogId);
    SetInt(TString(u"level"), level);
}

void JNIExtrasItem::SetInfo(int32_t catalogId, int32_t index, int32_t index2) {
    SetInt(TString(u"catalogid"), catalogId);
    SetInt(TString(u"index"), index);
    SetInt(TString(u"index2"), index2);
}

// Sets just these two keys, so a reader must not expect an id or sizes in the bundle of a heading.
void JNIExtrasItem::SetCatalog(const IString& name) {
    SetString(TString(u"name"), name);
    SetBoolean(TString(u"iscatalog"), true);
}

bool JNIContentStoreItem::Init(IContentStoreItem* item) {
    // The base has to come first: it rejects null, and everything below dereferences item.
    if (!JNIExtrasItem::Init(item)) return false;
    int32_t mapCount = 0;
    const bool isUpgradable = HasUpgrade(*item, mapCount);
    const TVersion installed = item->GetClientVersion(), offered = item->GetStoreVersion();
    SetBoolean(TString(u"haspreview"), item->HasPreview());
    SetBoolean(TString(u"iscatalog"), item->IsCatalog());
    SetBoolean(TString(u"isimagepreviewavailable"), item->IsImagePreviewAvailable());
    SetBoolean(TString(u"isservice"), item->IsService());
    SetInt(TString(u"storeversionmajor"), offered.major);
    SetInt(TString(u"storeversionminor"), offered.minor);
    SetBoolean(TString(u"upgradable"), isUpgradable);

    const Velmor::CLogTick log("JNIContentStoreItem::Init");
    log.LogD("MapUprade:: Name=(%s), bUpgradable=(%d), bHasContent=(%d), ExtraListAffectedMapCount=(%d)",
             ToUtf8(item->GetName()).c_str(), isUpgradable, item->GetAvailableSize() == item->GetTotalSize(), mapCount);
    log.LogD("MapUprade::   ClientVersion==(%d.%d), StoreVersion==(%d.%d)", installed.major, installed.minor,
             offered.major, offered.minor);
    return true;
}
