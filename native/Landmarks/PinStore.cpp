/*
 * Makes or finds a named landmark store, keeps it open from its first use until the end of its
 * holder, and reads, shows and mends what is in it. The constructor settles the id. Open() must
 * have succeeded before categories, counts or lists are asked for, since those use the store
 * without looking whether it is there. Pictures for landmarks enter the icon database on trial,
 * and leave it again unless the landmark that needs them has been written.
 */
#include "native/Landmarks/PinStore.h"

#include <algorithm>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/List.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/MapService.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/OpenStore.h"
#include "native/Log.h"
#include "native/Util.h"

using namespace z48Api;

namespace {

constexpr int32_t kDefaultOwner = -1;
constexpr int32_t kWholeStore = -1;

// Names can be read only from an open store, so each is opened for one turn and goes back at its
// end. One that can't be opened is passed over, and the id stays good after the store has been
// given back.
int32_t FindStoreByName(ILandmarkStoreManager& stores, const TString& name) {
    const ILandmarkStoreIdList& ids = stores.GetLandmarkStores(kDefaultOwner);
    for (int32_t i = 0; i < ids.GetCount(); ++i) {
        const int32_t id = ids.GetAt(i);
        const TOpenStore store = OpenStore(stores, id);
        if (store && name == store->GetName()) return id;
    }
    BRIDGE_LOG("LandmarkManager::createLandmarkStore() Invalid landmark store");
    return -1;
}

}  // namespace

int32_t createLandmarkStore(ILandmarkStoreManager& stores, const char* name) {
    BRIDGE_LOG("LandmarkManager::createLandmarkStore()");
    const int32_t id = stores.CreateLandmarkStore(TString(name), false, kDefaultOwner, nullptr);
    // Ids and error codes share one number, and the sign tells them apart.
    if (id >= 0) return id;
    // A store lasts longer than the process that made it, so a later start finds its name taken
    // and has to look up the id.
    if (id == KAlreadyExists) return FindStoreByName(stores, TString(name));
    BRIDGE_LOG("LandmarkManager::createLandmarkStore() %s",
               id == KIoError ? "z48Api::error::KIo" : "Can't add landmark store");
    // An error of the storage keeps its own code so that a caller can report it. Both answers are
    // negative, so a test for id >= 0 covers them.
    return id == KIoError ? id : -1;
}

void DescribePin(ILandmark& pin, double latitude, double longitude, const TString& name, const TString& description) {
    const auto place = ProduceValue<IQualifiedCoordinates>();
    place->GetCoordinates().Set(latitude, longitude, 0);
    pin.SetQualifiedCoordinates(*place);
    ThrowIfOutOfMemory(pin.SetName(name));
    ThrowIfOutOfMemory(pin.SetDescription(description));
}

TString GetDefaultIconPath(const char* fileName) {
    return TString(Util::GetStoragePath(Util::TStoragePathType::Icons, fileName));
}

// --- The store

PinStore::PinStore(JNIEngine& engine, const char* name, const char* category)
    : m_engine(engine), m_category(category), m_id(createLandmarkStore(GetStores(), name)) {}

// Gives back the one handle that Open() has taken. The manager is reached through the engine, so
// the engine's services have to outlive this object.
PinStore::~PinStore() {
    GetStores().ReleaseLandmarkStore(m_store);
}

ILandmarkStoreManager& PinStore::GetStores() const {
    return *m_engine.GetServicesManager().GetLandmarkStoreManager();
}

// A failure leaves m_store null, so the next call tries again, and a store that can't be had now
// may be had later.
ILandmarkStore* PinStore::Open() {
    if (!m_store) m_store = GetStores().GetLandmarkStore(m_id);
    return m_store;
}

ILandmarkStore* PinStore::Open(const char* operation) {
    if (!Open()) {
        BRIDGE_LOG("LandmarkManager::%s() LandmarkStoreManager() is NULL, or GetLandmarkStore(%d) is NULL", operation,
                   m_id);
    }
    return m_store;
}

void PinStore::Show() const {
    if (m_id >= 0) m_engine.GetMapService().GetPreferences().GetCategoryFilter().AddStore(m_id);
}

void PinStore::Redraw() const {
    m_engine.GetMapService().RenderFrame();
}

void PinStore::Report(EApiResult code) const {
    if (code == KIoError) m_engine.notifyStorageIOError(code);
}

// The id is written for every category that is looked at, so it counts only when the answer is
// KNoError.
EApiResult PinStore::FindOrAddCategory(int32_t& categoryId) {
    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    ThrowIfOutOfMemory(m_store->EnumerateCategories(*categories));
    for (const ILandmarkCategory& category : *categories) {
        categoryId = category.GetId();
        if (m_category == category.GetName()) return KNoError;
    }
    const auto added = ProduceValue<ILandmarkCategory>();
    added->SetName(m_category);
    if (const EApiResult code = m_store->AddCategory(*added)) return code;
    categoryId = added->GetId();
    // A map shows the categories that a store had when it was chosen.
    ICategoryFilter& shown = m_engine.GetMapService().GetPreferences().GetCategoryFilter();
    // When the map doesn't show the store yet, nothing is to be done: Show() will take it with the
    // categories that it has by then.
    if (shown.HasStore(m_id)) shown.Add(m_id, categoryId);
    return KNoError;
}

// A refusal isn't passed on; the count starts from 0.
int32_t PinStore::GetCount() const {
    int32_t count = 0;
    m_store->GetCount(count, kWholeStore);
    return count;
}

// Copies each landmark, because the list is filled anew for the next category.
std::vector<CApiPtr<ILandmark>> PinStore::ReadAll() const {
    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    const auto members = ProduceValue<ILandmarkList>();
    ThrowIfOutOfMemory(m_store->EnumerateCategories(*categories));
    std::vector<CApiPtr<ILandmark>> landmarks;
    for (const ILandmarkCategory& category : *categories) {
        ThrowIfOutOfMemory(m_store->FillLandmarks(*members, category.GetId()));
        for (const ILandmark& member : *members) landmarks.emplace_back(ProduceValue<ILandmark>())->Assign(member);
    }
    // Each landmark should have come with its category. With five in the store and four found, the
    // whole store is read and the fifth is added by its id. One that is in two categories comes
    // twice, so the sum may also be larger than the count.
    if (std::ssize(landmarks) >= GetCount()) return landmarks;
    // One that a refused step has left without its category is on the map, too.
    ThrowIfOutOfMemory(m_store->FillLandmarks(*members, kWholeStore));
    for (const ILandmark& member : *members) {
        const auto isIt = [&](const CApiPtr<ILandmark>& known) { return known->GetId() == member.GetId(); };
        if (std::ranges::none_of(landmarks, isIt)) landmarks.emplace_back(ProduceValue<ILandmark>())->Assign(member);
    }
    return landmarks;
}

void PinStore::EnumerateAllLandmark() const {
    const LogBracket bracket("LandmarkManager::_EnumerateAllLandmark()");
    for (const CApiPtr<ILandmark>& landmark : ReadAll()) {
        BRIDGE_LOG("LandmarkManager::_EnumerateAllLandmark() Name=(%s), ID=(%d)", ToUtf8(landmark->GetName()).c_str(),
                   landmark->GetId());
    }
}

void PinStore::RestoreIcons(TString (*getPicture)(const ILandmark& pin)) {
    IIconDatabase* icons = m_engine.GetServicesManager().GetIconDatabase();
    if (!icons || !Open()) return;
    for (const CApiPtr<ILandmark>& pin : ReadAll()) {
        const int32_t id = pin->GetIcon().GetId();
        // Pins without an icon have nothing to restore. Of the others, only those whose icon is
        // surely missing go on; any other answer of the database leaves the pin as it is.
        if (id == IIcon::kNoId || icons->IsIconIdValid(id) != KNotFound) continue;
        PinIcon icon(*icons, getPicture(*pin));
        if (!icon.Get()) continue;
        pin->SetIcon(*icon.Get());
        // The picture stays only once the pin that refers to it has been written. Otherwise the
        // destructor takes it out again, and the database doesn't fill with pictures that no pin
        // uses.
        if (m_store->UpdateLandmark(*pin) == KNoError) icon.Keep();
    }
}

// --- Its icons

PinIcon::PinIcon(IIconDatabase& icons, int32_t id)
    : m_icons(icons), m_id(id), m_error(id < 0 ? KBadArgument : icons.CreateIcon(m_icon.Out(), id)) {}

// AddUserIcon() gives an id or a negative code. The other constructor turns a negative one into
// KBadArgument without asking for an icon, while GetId() still has the code for the log.
PinIcon::PinIcon(IIconDatabase& icons, const IString& path) : PinIcon(icons, icons.AddUserIcon(path)) {
    m_isOnTrial = true;
}

PinIcon::~PinIcon() {
    // Without an icon object there is nothing to hand to the database, so a refused file needs no
    // removal.
    if (m_isOnTrial && m_icon) m_icons.RemoveIcon(*m_icon);
}
