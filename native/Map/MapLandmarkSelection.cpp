#include "native/Map/MapLandmarkSelection.h"

#include <vector>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Jni/JNIBundle.h"
#include "native/Jni/JavaArrays.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Landmarks/OpenStore.h"
#include "native/Landmarks/WendmarkTable.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Search/DisplayTexts.h"
#include "native/Util.h"

using namespace z48Api;

struct MapLandmarkSelection::TEntry {
    using TText = std::optional<TString>;  // null in Java where a type has no such text

    TText name, description, telephone, url, promotion, coupon, iconPath;
    TText postCode, country, state, county, city, street, streetNumber, countryCode;
    jint category = 0, type = 0, rating = 0, id = 0;
    jdouble latitude = 0, longitude = 0, altitude = 0;

    // What all types but the own position have.
    void SetPlace(const ILandmark& landmark) {
        name = TString(landmark.GetName());
        SetContact(landmark.GetContactInfo());
        SetAddress(landmark.GetAddressInfo());
        const ICoordinates& position = landmark.GetQualifiedCoordinates().GetCoordinates();
        latitude = position.GetLatitude();
        longitude = position.GetLongitude();
        altitude = position.GetAltitude();
    }

    void SetContact(const IContactInfo& contact) {
        for (int32_t i = 0; i < contact.GetCount(); ++i) {
            if (contact.GetType(i) == IContactInfo::Telephone) telephone = TString(contact.GetValue(i));
            if (contact.GetType(i) == IContactInfo::Web) url = TString(contact.GetValue(i));
        }
    }

    void SetAddress(const IAddressInfo& address) {
        postCode = TString(address.GetField(IAddressInfo::PostalCode));
        country = TString(address.GetField(IAddressInfo::Country));
        state = TString(address.GetField(IAddressInfo::State));
        county = TString(address.GetField(IAddressInfo::County));
        city = mergeCitySettlement(address.GetField(IAddressInfo::Settlement), address.GetField(IAddressInfo::City));
        street = TString(address.GetField(IAddressInfo::Street));
        streetNumber = TString(address.GetField(IAddressInfo::HouseNumber));
        countryCode = TString(address.GetField(IAddressInfo::CountryCode));
    }
};

namespace {

// Puts one member of all entries into a bundle, as an array.
template <class Entry>
class TColumns {
public:
    TColumns(JNIEnv* env, std::span<const Entry> entries, JNIBundle& bundle)
        : m_env(env), m_entries(entries), m_bundle(bundle) {}

    // False when Java had no memory for one of them.
    bool HasAll() const { return m_hasAll; }

    template <class Value>
    void Put(const char* key, Value Entry::*member) {
        const auto array = NewJavaArray(m_env, m_entries, member, [this](const char*) { m_hasAll = false; });
        if (array) Set(TString(key), array.Get());
    }

private:
    void Set(const TString& key, jobjectArray texts) { m_bundle.SetStringArray(key, texts); }
    void Set(const TString& key, jintArray numbers) { m_bundle.SetIntArray(key, numbers); }
    void Set(const TString& key, jdoubleArray numbers) { m_bundle.SetDoubleArray(key, numbers); }

    JNIEnv* m_env;
    std::span<const Entry> m_entries;
    JNIBundle& m_bundle;
    bool m_hasAll = true;
};

}  // namespace

MapLandmarkSelection::MapLandmarkSelection(JNIEngine& engine) : m_engine(engine) {
    UpdateCapturePath();
}

bool MapLandmarkSelection::UpdateCapturePath() const {
    const JavaClass& java = m_engine.GetJava();
    const jfieldID field = java.FindField("GreenPinCapturePath", "Ljava/lang/String;");
    if (!field) {
        BRIDGE_LOG("MapLandmarkSelection::_UpdateCapturePath failed: %s == null",
                   java.Get() ? "capturePathFieldID" : "javaNativeClass");
        return false;
    }
    const TString path(Util::GetStoragePath(Util::TStoragePathType::Icons, "greenpin.png"));
    java.GetEnv()->SetStaticObjectField(java.Get(), field, NewJavaString(java.GetEnv(), path).Get());
    return true;
}

int32_t MapLandmarkSelection::Pick(const TScreenPoint& point) {
    IMapService& map = m_engine.GetMapService();
    const auto landmarks = ProduceValue<ILandmarkList>();
    if (SelectAt(point)) map.GetCursorLandmarks(*landmarks);
    BRIDGE_LOG("MapRenderManager::MapCursorSelectionUpdated() NumLandmark=(%d)", landmarks->GetCount());

    std::vector<TEntry> entries;
    for (const ILandmark& landmark : *landmarks) {
        map.ClearHighlightedLandmark();
        if (std::optional<TEntry> entry = Describe(landmark)) entries.push_back(std::move(*entry));
    }
    const auto count = static_cast<int32_t>(entries.size());
    BRIDGE_LOG("MapRenderManager::MapCursorSelectionUpdated() nPOICount=(%d)", count);
    if (!Update(entries)) BRIDGE_LOG("MapRenderManager::MapCursorSelectionUpdated() m_pLandmarkSelection->Init() fail");
    return count;
}

// The service selects only when the cursor moves, but the map under it may be another one since the last tap.
bool MapLandmarkSelection::SelectAt(const TScreenPoint& point) const {
    IMapService& map = m_engine.GetMapService();
    if (TScreenPoint cursor; map.GetCursorPosition(cursor) == KNoError && cursor == point) {
        if (map.SetCursorPosition({point.x - 1, point.y}, false)) map.SetCursorPosition({point.x + 1, point.y}, false);
    }
    return map.SetCursorPosition(point, false) == KNoError;
}

MapLandmarkSelection::TLandmarkSelectionType MapLandmarkSelection::getPOITypeByStoreID(
    const ILandmark& landmark) const {
    if (TString(u"[GPS]") == landmark.GetName()) return ETypeMePin;
    const ILandmarkStoreManager* const stores = m_engine.GetServicesManager().GetLandmarkStoreManager();
    if (!stores) {
        BRIDGE_LOG("MapRenderManager::MapLandmarkSelection::_GetPOITypeByStoreID() engine fail");
        return ETypeUnknown;
    }
    const int32_t store = landmark.GetStoreId();
    if (store < 0) return ETypeUnknown;  // as the manager's ids are for stores that it lacks
    const LandmarkManager& pins = m_engine.GetLandmarkManager();
    if (stores->GetLandmarkStoreType(store) == ILandmarkStoreManager::EMapPoi) return ETypePOI;
    if (store == pins.GetGreenPinStoreId()) return ETypeGreenPin;
    if (store == pins.GetWendmarkStoreId()) return ETypeWendmark;
    return store == pins.GetIndicatorPinStoreId() ? ETypeIndicator : ETypeUnknown;
}

std::optional<MapLandmarkSelection::TEntry> MapLandmarkSelection::Describe(const ILandmark& landmark) const {
    const auto log = [](const char* type) { BRIDGE_LOG("****MaplandmarkSelection::()addLandmark : %s", type); };
    const TLandmarkSelectionType type = getPOITypeByStoreID(landmark);
    BRIDGE_LOG("MapRenderManager::MapCursorSelectionUpdated() eType=(%d)", type);
    TEntry entry;
    entry.type = type;
    switch (type) {
        case ETypeUnknown:
            log("store id error");
            return std::nullopt;
        case ETypeMePin:
            log("ETypeMePin");
            entry.latitude = m_engine.GetMapService().GetFollowedPosition().GetLatitude();
            entry.longitude = m_engine.GetMapService().GetFollowedPosition().GetLongitude();
            return entry;
        case ETypePOI:
            log("ETypePOI");
            entry.category = GetPoiCategory(landmark);
            break;
        case ETypeWendmark:
            log("ETypeWendmark");
            entry.description = TString(landmark.GetDescription());
            entry.category = m_engine.GetWendmarkTable().GetWendmarID(landmark.GetId());
            entry.rating = m_engine.GetWendmarkTable().GetWendmarSourceID(landmark.GetId());
            break;
        case ETypeGreenPin:
            log("ETypeGreenPin");
            entry.category = landmark.GetId();
            break;
        case ETypeIndicator:
            log("ETypeIndicator");
            if (const IList<IString>& paths = landmark.GetTextList(); paths.GetCount() > 0) {
                entry.iconPath = TString(*paths.Get(paths.GetCount() - 1));
            }
            entry.id = m_engine.GetLandmarkManager().GetIndicatorPins().getExternalID(landmark.GetId());
            break;
    }
    entry.SetPlace(landmark);
    return entry;
}

// From the highest bits down: the category of the map, the switch that it follows, and a 3.
int32_t MapLandmarkSelection::GetPoiCategory(const ILandmark& landmark) const {
    constexpr int32_t kOfMap = 3;
    ILandmarkStoreManager& stores = *m_engine.GetServicesManager().GetLandmarkStoreManager();
    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    const TOpenStore store = OpenStore(stores, landmark.GetStoreId());
    if (store) store->GetCategories(*categories, landmark.GetId());
    if (categories->GetCount() == 0) return 0;
    const int32_t index = categories->Get(0)->GetId() - MapPoi::kFirst;
    return index << 16 | m_engine.GetMapRenderManager().GetFilters().GetSwitchOfCategory(index) << 8 | kOfMap;
}

bool MapLandmarkSelection::Update(std::span<const TEntry> entries) const {
    const auto fail = [](const char* cause) {
        BRIDGE_LOG("MapLandmarkSelection()::%s", cause);
        return false;
    };
    const JavaClass& java = m_engine.GetJava();
    JNIBundle bundle;
    if (!bundle.GetBundle()) return fail("Init() m_Result is NULL");

    TColumns<TEntry> columns(java.GetEnv(), entries, bundle);
    columns.Put("LandmarkName", &TEntry::name);
    columns.Put("LandmarkDescription", &TEntry::description);
    columns.Put("LandmarkTelephone", &TEntry::telephone);
    columns.Put("LandmarkURL", &TEntry::url);
    columns.Put("LandmarkPromotion", &TEntry::promotion);
    columns.Put("LandmarkCoupon", &TEntry::coupon);
    columns.Put("LandmarkIconPath", &TEntry::iconPath);
    columns.Put("LandmarkCategory", &TEntry::category);
    columns.Put("LandmarkType", &TEntry::type);
    columns.Put("LandmarkRating", &TEntry::rating);
    columns.Put("LandmarkAddressPostCode", &TEntry::postCode);
    columns.Put("LandmarkAddressCountry", &TEntry::country);
    columns.Put("LandmarkAddressState", &TEntry::state);
    columns.Put("LandmarkAddressCounty", &TEntry::county);
    columns.Put("LandmarkAddressCity", &TEntry::city);
    columns.Put("LandmarkAddressStreetName", &TEntry::street);
    columns.Put("LandmarkAddressStreetNumber", &TEntry::streetNumber);
    columns.Put("LandmarkAddressCountryCode", &TEntry::countryCode);
    columns.Put("LandmarkLatitude", &TEntry::latitude);
    columns.Put("LandmarkLongitude", &TEntry::longitude);
    columns.Put("LandmarkAltitude", &TEntry::altitude);
    columns.Put("LandmarkID", &TEntry::id);
    if (!columns.HasAll()) return fail("_CheckJavaArrayValid() landmark array init fail");

    const jfieldID field = java.FindField("LandmarkPack", "Landroid/os/Bundle;");
    if (!field) return fail("Update() GetStaticFieldID \"LandmarkPack\" fail");
    java.GetEnv()->SetStaticObjectField(java.Get(), field, bundle.GetBundle());
    return true;
}
