#include "native/Landmarks/WendmarkPlaces.h"

#include "Engine/Api/Icon.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"

using namespace z48Api;

namespace {

void DescribeWendmark(ILandmark& landmark, const TWendmarkChange& place, const TString& picture) {
    SetPlace(landmark, place.latitude, place.longitude);
    landmark.SetName(TString(place.name.c_str()));
    landmark.SetDescription(picture);
}

}  // namespace

// --- Store and table together

bool WendmarkPlaces::Apply(const TWendmarkChange& change, WendmarkTable& table) {
    switch (change.operation) {
        case TWendmarkChange::Add:
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (add wenmdrak)");
            if (table.GetLandmarkID(change.wendmarkId) != -1) return false;
            Add(change, table);
            return true;
        case TWendmarkChange::Update:
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (update wenmdrak)");
            Remove(change.wendmarkId, table);
            Add(change, table);
            return true;
        case TWendmarkChange::Delete:
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (delete wenmdrak)");
            Remove(change.wendmarkId, table);
            return true;
        case TWendmarkChange::DeleteAll:
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (delete all wenmdrak)");
            removeAllWendmark();
            table.DeleteAllWendMarkTable();
            return true;
        case TWendmarkChange::Done:
            break;
    }
    return false;
}

void WendmarkPlaces::Add(const TWendmarkChange& place, WendmarkTable& table) {
    const int32_t landmarkId = addWendmark(place);
    if (landmarkId > 0) table.AddWendMarkTable({landmarkId, place.wendmarkId, place.sourceId});
}

void WendmarkPlaces::Remove(int32_t wendmarkId, WendmarkTable& table) {
    removeWendmark(table.GetLandmarkID(wendmarkId));
    table.DeleteWendMarkTable(wendmarkId);
}

// --- The store

int32_t WendmarkPlaces::addWendmark(const TWendmarkChange& place) {
    BRIDGE_LOG("LandmarkManager::addWendmark()");
    IIconDatabase* icons = m_store.GetEngine().GetServicesManager().GetIconDatabase();
    ILandmarkStore* store = m_store.Open();
    if (!icons || !store) {
        BRIDGE_LOG(
            "LandmarkManager::addWendmark() GetIconDatabase() is NULL, LandmarkStoreManager() is NULL, or "
            "GetLandmarkStore(%d) is NULL",
            m_store.GetId());
        return 0;
    }
    const TString picture =
        place.imagePath.empty() ? GetDefaultIconPath("wendmark.png") : TString(place.imagePath.c_str());
    PinIcon icon(*icons, picture);
    if (!icon.Get()) {
        BRIDGE_LOG("LandmarkManager::addWendmark() Invalid icon idx, wendmarkIconIdx=(%d),error=(%d)", icon.GetId(),
                   icon.GetError());
        return -1;
    }
    BRIDGE_LOG("LandmarkManager::addWendmark() Icon idx=(%d)", icon.GetId());
    int32_t categoryId = -1;
    if (m_store.FindOrAddCategory(categoryId)) {
        BRIDGE_LOG("LandmarkManager::addWendmark(): Can't add category");
        return -1;
    }

    const auto landmark = ProduceValue<ILandmark>();
    DescribeWendmark(*landmark, place, picture);
    landmark->SetIcon(*icon.Get());
    const EApiResult code = store->AddLandmark(*landmark, categoryId);
    if (landmark->GetId() >= 0) icon.Keep();
    if (code == KIoError) BRIDGE_LOG("LandmarkManager::addWendmark(): errorcode == z48Api::error::KIo");
    if (code) BRIDGE_LOG("LandmarkManager::addWendmark(): Can't add landmark");
    BRIDGE_LOG("LandmarkManager::addWendmark(): Wendmark Count (%d)", m_store.GetCount());
    return landmark->GetId();
}

bool WendmarkPlaces::setWendmark(int32_t landmarkId, const TWendmarkChange& place) {
    BRIDGE_LOG("LandmarkManager::setWendmark() (%d)", landmarkId);
    ILandmarkStore* store = m_store.Open("setWendmark");
    if (!store) return false;
    const auto landmark = ProduceValue<ILandmark>();
    if (store->GetLandmark(*landmark, landmarkId)) {
        BRIDGE_LOG("LandmarkManager::setWendmark() GetLandmark() fail, landmarkid=(%d)", landmarkId);
        return false;
    }
    DescribeWendmark(*landmark, place, TString(place.imagePath.c_str()));
    const EApiResult code = store->UpdateLandmark(*landmark);
    if (code == KIoError) {
        BRIDGE_LOG("LandmarkManager::setWendmark() UpdateLandmark() fail, errorcode == z48Api::error::KIo");
    }
    if (code) BRIDGE_LOG("LandmarkManager::setWendmark() UpdateLandmark() fail, landmarkid=(%d)", landmarkId);
    return code == KNoError;
}

bool WendmarkPlaces::removeWendmark(int32_t landmarkId) {
    BRIDGE_LOG("LandmarkManager::removeWendmark() id=(%d)", landmarkId);
    ILandmarkStore* store = m_store.Open("removeWendmark");
    if (!store) return false;
    const auto landmark = ProduceValue<ILandmark>();
    if (const EApiResult code = store->GetLandmark(*landmark, landmarkId)) {
        BRIDGE_LOG("LandmarkManager::removeWendmark() GetLandmark() fail, errorcode == (%d)", code);
        return false;
    }
    IIconDatabase* icons = m_store.GetEngine().GetServicesManager().GetIconDatabase();
    if (const EApiResult code = icons ? icons->RemoveIcon(landmark->GetIcon()) : KNotFound) {
        BRIDGE_LOG("LandmarkManager::removeWendmark() IconDatabase::Remove() fail, errorcode == (%d)", code);
    }
    if (const EApiResult code = store->DeleteLandmark(landmarkId)) {
        if (code == KIoError) {
            BRIDGE_LOG("LandmarkManager::removeWendmark() RemoveLandmark() fail, errorcode == z48Api::error::KIo");
        }
        BRIDGE_LOG("LandmarkManager::removeWendmark() RemoveLandmark() fail, landmarkid=(%d)", landmarkId);
        return false;
    }
    BRIDGE_LOG("LandmarkManager::removeWendmark(): Wendmark Count (%d)", m_store.GetCount());
    return true;
}

bool WendmarkPlaces::removeAllWendmark() {
    BRIDGE_LOG("LandmarkManager::removeAllWendmark()");
    ILandmarkStore* store = m_store.Open("removeAllWendmark");
    if (!store) return false;
    for (const CApiPtr<ILandmark>& landmark : m_store.ReadAll()) {
        const EApiResult code = store->DeleteLandmark(landmark->GetId());
        if (code == KIoError) {
            BRIDGE_LOG("LandmarkManager::removeAllWendmark() RemoveLandmark() fail, errorcode == z48Api::error::KIo");
        }
        if (code) BRIDGE_LOG("LandmarkManager::removeAllWendmark() RemoveLandmark() fail!");
    }
    m_store.Redraw();
    BRIDGE_LOG("LandmarkManager::removeAllWendmark(): Wendmark Count (%d)", m_store.GetCount());
    return true;
}
