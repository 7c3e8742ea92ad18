/*
 * Carries changes of places into a landmark store and into the table that ties landmark ids to
 * wendmark ids. Apply() takes one change, works on the store before it writes or drops the row
 * that belongs to it, and answers whether the change is done, was passed over or has to come
 * again. It compares a count of refusals before and after the work, since the store's own answers
 * don't tell what may succeed later. Two flags last from call to call: one for an addition that
 * may have been cut short, one for a refusal that has already been waited for.
 */
#include "native/Landmarks/WendmarkPlaces.h"

#include <cmath>
#include <utility>

#include "Engine/Api/Icon.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Util.h"

using namespace z48Api;

namespace {

TString GetPicture(const IString& path) {
    return path.GetLength() > 0 ? TString(path) : GetDefaultIconPath("wendmark.png");
}

// The description of the landmark holds the path of its picture. That is how the constructor finds
// the picture again when the icon is gone, so the field must not be used for any other text.
void DescribeWendmark(ILandmark& landmark, const TWendmarkChange& place, const TString& picture) {
    DescribePin(landmark, place.latitude, place.longitude, place.name.c_str(), picture);
}

}  // namespace

WendmarkPlaces::WendmarkPlaces(JNIEngine& engine) : m_store(engine, "KVOWendmark", "WendmarkCategory") {
    // RestoreIcons() takes a plain function pointer, so the lambda can't capture anything.
    m_store.RestoreIcons([](const ILandmark& place) { return GetPicture(place.GetDescription()); });
}

// --- Store and table together

// What the storage or memory has refused may be had later: then the change waits, and the table stays as it is.
auto WendmarkPlaces::Apply(const TWendmarkChange& change, WendmarkTable& table) -> TOutcome {
    // Comes before the flag is cleared, so a missing card doesn't use up the one wait that a
    // refused place has.
    if (!CanChange()) return TOutcome::Postponed;
    const bool hasWaited = std::exchange(m_wasRefused, false);
    const uint32_t refusals = z48PRetry::CountRefusals();
    // Any refusal since the start of this call counts, whichever step has met it.
    const auto isRefused = [refusals] { return z48PRetry::CountRefusals() != refusals; };
    switch (change.operation) {
        case TWendmarkChange::Add: {
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (add wenmdrak)");
            const bool isThere = HasLandmark(table.GetLandmarkID(change.wendmarkId));
            // Has to come before isThere is used. A read that was refused looks like a missing
            // landmark, and going on would put the place on the map twice.
            if (isRefused()) return TOutcome::Postponed;
            if (isThere) return TOutcome::PassedOver;
            table.DeleteWendMarkTable(change.wendmarkId);  // its landmark has gone with an older store
            break;
        }
        case TWendmarkChange::Update:
        case TWendmarkChange::Delete: {
            const bool isUpdate = change.operation == TWendmarkChange::Update;
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (%s wenmdrak)", isUpdate ? "update" : "delete");
            // The answer is not looked at. It is false also for a landmark that has gone already,
            // and then only the row is left to delete.
            removeWendmark(table.GetLandmarkID(change.wendmarkId));
            if (isRefused()) return TOutcome::Postponed;
            table.DeleteWendMarkTable(change.wendmarkId);
            // An update goes on to Add() as if the place were new: the old landmark and its row
            // are gone by now. A place that the table didn't know is simply added.
            if (!isUpdate) return TOutcome::Applied;
            break;
        }
        case TWendmarkChange::DeleteAll:
            BRIDGE_LOG("checkPendingWendmark: tempDB.op = (delete all wenmdrak)");
            removeAllWendmark();
            // When some have been refused, the table stays whole and the change comes again. The
            // next try reads the store anew and meets only those that are left.
            if (isRefused()) return TOutcome::Postponed;
            table.DeleteAllWendMarkTable();
            m_store.Redraw();  // last: what the map is refused doesn't concern the places
            return TOutcome::Applied;
        case TWendmarkChange::Done:
            return TOutcome::PassedOver;
    }
    // A picture that can't be opened is refused for good. What else is refused may be so, too, and must not hold up the
    // others: only the first such place waits, and once.
    const TOutcome outcome = Add(change, table);
    // The same path that addWendmark() uses, so the test below is about the file that was really
    // tried.
    const TString picture = GetPicture(TString(change.imagePath.c_str()));
    m_wasRefused = isRefused() && z48PFileUtils::CanOpen(picture.GetData(), z48PBinFile::ReadOnly);
    // The first refusal sets the flag and gives Postponed. On the next call hasWaited is true, so
    // the outcome of Add() stands and the queue moves on. If that try was refused as well, the
    // flag is set again, and the place after it isn't waited for either.
    return m_wasRefused && !hasWaited ? TOutcome::Postponed : outcome;
}

// With the card away or full the change waits. What fails in spite of that would fail again.
bool WendmarkPlaces::CanChange() {
    constexpr int64_t kRoom = 1 << 20;  // for the largest picture, too
    const z48PWString root{z48PATextRef(Util::GetStorageRoot())};
    // HasLandmark() and FindUnlisted() use the store without a check and rely on this test. The
    // room asked for is 1,048,576 bytes.
    return m_store.Open() && z48PSystem::GetDiskFreeSpace(root) >= kRoom;
}

bool WendmarkPlaces::HasLandmark(int32_t landmarkId) {
    // The table answers -1 for a place that it doesn't know, and the store isn't asked about that.
    return landmarkId >= 0 && m_store.Open()->GetLandmark(*ProduceValue<ILandmark>(), landmarkId) == KNoError;
}

auto WendmarkPlaces::Add(const TWendmarkChange& place, WendmarkTable& table) -> TOutcome {
    // The flag is true while a landmark may be in the store without its row. It is set before the
    // work and cleared only after the row is in the table, so if a call breaks off between the
    // two, the next one searches first. After an addition that went through, the search through
    // the whole store is spared.
    int32_t landmarkId = std::exchange(m_mayBeHalfDone, true) ? FindUnlisted(place, table) : -1;
    if (landmarkId < 0) landmarkId = addWendmark(place);
    // Without store or icons nothing was tried. The flag stays set, which costs the next call a
    // search and no more.
    if (landmarkId == 0) return TOutcome::Postponed;
    // A refused place, with -1, gets no row but still counts as applied, so that it doesn't block
    // the queue. Apply() may yet decide to let it wait.
    if (landmarkId > 0) table.AddWendMarkTable({landmarkId, place.wendmarkId, place.sourceId});
    m_mayBeHalfDone = false;
    return TOutcome::Applied;
}

// A landmark of that place that the table does not know, or -1.
int32_t WendmarkPlaces::FindUnlisted(const TWendmarkChange& place, const WendmarkTable& table) const {
    constexpr double kExact = 2e-5;  // degrees, as a store keeps them
    for (const CApiPtr<ILandmark>& landmark : m_store.ReadAll()) {
        const ICoordinates& position = landmark->GetQualifiedCoordinates().GetCoordinates();
        // Position and name must both fit, and the table must not know the landmark. At 52.0
        // degrees one kept as 52.00001 fits, and one at 52.00003 doesn't. Without the look into
        // the table, a second place of the same name and position would take over the landmark of
        // the first.
        if (std::abs(position.GetLatitude() - place.latitude) < kExact &&
            std::abs(position.GetLongitude() - place.longitude) < kExact &&
            landmark->GetName().GetData() == place.name && table.GetWendmarID(landmark->GetId()) == -1) {
            return landmark->GetId();
        }
    }
    return -1;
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
    const TString picture = GetPicture(TString(place.imagePath.c_str()));
    // The picture is on trial from here on, so each return before Keep() takes it out of the
    // database again.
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
    // The id decides, and not the code: a landmark that has got one is in the store even if a
    // later step failed, and it needs its picture.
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
    // The stored landmark is read first and then changed, so what isn't described anew, such as
    // its icon, goes back as it was.
    if (store->GetLandmark(*landmark, landmarkId)) {
        BRIDGE_LOG("LandmarkManager::setWendmark() GetLandmark() fail, landmarkid=(%d)", landmarkId);
        return false;
    }
    // An empty path is kept empty here. GetPicture() puts the default in its place when icons are
    // restored.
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
    // The icon is reached through the landmark that was just read. If it can't be removed, that is
    // logged and the landmark goes all the same.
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
    IIconDatabase* const icons = m_store.GetEngine().GetServicesManager().GetIconDatabase();
    // ReadAll() gives copies, so deleting from the store doesn't disturb the loop.
    for (const CApiPtr<ILandmark>& landmark : m_store.ReadAll()) {
        const EApiResult code = store->DeleteLandmark(landmark->GetId());
        // The copy still names its icon after the landmark has gone. A landmark that couldn't be
        // deleted keeps its picture.
        if (icons && code == KNoError) icons->RemoveIcon(landmark->GetIcon());
        if (code == KIoError) {
            BRIDGE_LOG("LandmarkManager::removeAllWendmark() RemoveLandmark() fail, errorcode == z48Api::error::KIo");
        }
        if (code) BRIDGE_LOG("LandmarkManager::removeAllWendmark() RemoveLandmark() fail!");
    }
    BRIDGE_LOG("LandmarkManager::removeAllWendmark(): Wendmark Count (%d)", m_store.GetCount());
    // True says that the store could be opened and all were tried. Whether some were refused is
    // for Apply() to find out from the count.
    return true;
}
