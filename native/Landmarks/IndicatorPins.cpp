/*
 * Puts pins with icons into a landmark store, and remembers in m_mappings which landmark and icon
 * belong to which id of the application. Places in bulk go into m_pending; AddNextPending takes
 * the oldest and hands it to addIndicatorPinFromLandmarkInfo, which stores it and records the
 * mapping. Both ways of adding meet in Add, which opens the store, finds the category and settles
 * who keeps the icon. Removing takes the icon out of the icon database as well as the landmark out
 * of the store. Queue and mappings live in memory only, so the icon's path is also written into
 * the landmark, where GetPicture finds it again.
 */
#include "native/Landmarks/IndicatorPins.h"

#include <algorithm>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/List.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"

using namespace z48Api;

namespace {

// The picture for pins without a usable path of their own.
constexpr char kIndicatorIcon[] = "indicator.png";

// By the ids of their icons, and spelled as the application spells them.
// clang-format off
constexpr std::u16string_view kIconFileMappingTable[] = {
    u"airport.png", u"tourist_information.png", u"gas_station.png", u"train_station.png",
    u"commuter_train_station.png", u"subway_station.png", u"restaurat.png", u"coffee_shop.png", u"bar.png",
    u"hotel.png", u"guest_house.png", u"motorway_restaurant.png", u"restarea.png", u"parking_lot.png",
    u"parking_garage.png", u"park_and_ride.png", u"auto_service.png", u"automibile_club.png", u"rental_car_agency.png",
    u"public_sport_airport.png", u"marina.png", u"police_station.png", u"hospital.png", u"medical_service.png",
    u"county_council.png", u"city_hall.png", u"civic_centre.png", u"convention_centre.png", u"court_house.png",
    u"post_office.png", u"embassy.png", u"bus_station.png", u"ferry_terminal.png", u"atm.png", u"bank.png",
    u"tourist_attraction.png", u"historical_monument.png", u"performing_arts.png", u"museum.png", u"library.png",
    u"cinema.png", u"casino.png", u"amusement_park.png", u"bowling_centre.png", u"nightlife.png", u"karaoke.png",
    u"holiday_place.png", u"recreation_area.png", u"sport_complex.png", u"sport_centre.png", u"ski_resort.png",
    u"golf_course.png", u"ice_skating.png", u"winery.png", u"grocery.png", u"shopping.png", u"hairdresser.png",
    u"bookstore.png", u"pharmacy.png", u"automobil_dealership.png", u"used_cars_dealership.png",
    u"motorcycle_dealship.png", u"business_facility.png", u"high-rise_buliding.png", u"insurance.png", u"telecom.png",
    u"media_centre.png", u"data_archive.png", u"science_and_technology.png", u"science_and_research.png",
    u"church.png", u"mosque.png", u"temple.png", u"synagogue.png", u"cemetery.png", u"high_education.png",
    u"school.png", u"name_place.png", u"residential_area.png", u"border_crossing.png", u"toll_station.png",
    u"entrance.png", u"semaphore.png", u"camping.png", u"chalet.png", u"pension.png", u"hostel.png", u"motel.png"};
// clang-format on

void Describe(ILandmark& pin, const TIndicatorInfo& info, const TString& iconPath) {
    // Altitude, category, type, rating, promotion and coupon are not written to the landmark.
    DescribePin(pin, info.latitude, info.longitude, info.name.c_str(), info.description.c_str());
    IContactInfo& contact = pin.GetContactInfo();
    ThrowIfOutOfMemory(contact.Add(IContactInfo::Telephone, TString(info.telephone.c_str()), TString(u"telephone")));
    ThrowIfOutOfMemory(contact.Add(IContactInfo::Web, TString(info.url.c_str()), TString(u"URL")));
    // The address is one text here, and goes undivided into a single field.
    pin.GetAddressInfo().SetField(TString(info.address.c_str()), IAddressInfo::Country);
    const auto texts = ProduceValue<IList<IString>>();
    // The order matters: number 7 becomes "##7" at index 0, and the path follows at index 1, where
    // GetPicture looks for it. An empty path is added too, and GetPicture answers it with the
    // default picture.
    ThrowIfOutOfMemory(texts->Add(TString("##" + std::to_string(info.number))));
    ThrowIfOutOfMemory(texts->Add(iconPath));
    pin.SetTexts(*texts);
}

// As Describe has put it there. Pins that came singly have none.
TString GetPicture(const ILandmark& pin) {
    // Null has to be reckoned with, as addIndicatorPin sets no texts.
    const IString* const path = pin.GetTextList().Get(1);
    return path && path->GetLength() > 0 ? TString(*path) : GetDefaultIconPath(kIndicatorIcon);
}

}  // namespace

IndicatorPins::IndicatorPins(JNIEngine& engine) : m_store(engine, "KVOIndicatorPin", "IndicatorPinCategory") {
    // Stored pins have no mapping after a restart, so their pictures are found through the path in
    // their texts.
    m_store.RestoreIcons(GetPicture);
}

int32_t IndicatorPins::GetIndexFromPOICache(const IString& path) {
    std::u16string_view name = path.GetData();
    // Without a slash rfind gives npos, and adding 1 wraps it to 0, so a bare file name stays
    // whole.
    name.remove_prefix(name.rfind(u'/') + 1);
    // The whole name must match, in the same case. A path that ends in "/bar.png" gives 8, the
    // ninth row; an empty path matches no row and gives -1.
    const auto row = std::ranges::find(kIconFileMappingTable, name);
    return row == std::end(kIconFileMappingTable) ? -1 : static_cast<int32_t>(row - kIconFileMappingTable);
}

IIconDatabase* IndicatorPins::GetIcons() const {
    return m_store.GetEngine().GetServicesManager().GetIconDatabase();
}

// --- Adding

int32_t IndicatorPins::addIndicatorPin(double latitude, double longitude, const IString& iconPath) {
    BRIDGE_LOG("LandmarkManager::addIndicatorPin()");
    IIconDatabase* icons = GetIcons();
    if (!icons) {
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() GetIconDatabase() is NULL");
        return -1;
    }
    BRIDGE_LOG("####(%s), (%d)", ToUtf8(iconPath).c_str(), iconPath.GetLength());
    BRIDGE_LOG("LandmarkManager::addIndicatorPin() _GetIndexFromPOICache() start");
    const int32_t poiIcon = GetIndexFromPOICache(iconPath);
    BRIDGE_LOG("LandmarkManager::addIndicatorPin() _GetIndexFromPOICache() end, indicatorIconIdx=(%d)", poiIcon);
    const TString file = iconPath.GetLength() > 0 ? TString(iconPath) : GetDefaultIconPath(kIndicatorIcon);
    // A name from the table selects an icon by its number, and the file is then not used. Other
    // names are taken as a picture file.
    PinIcon icon = poiIcon >= 0 ? PinIcon(*icons, poiIcon) : PinIcon(*icons, file);
    if (!icon.Get()) {
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() Invalid icon idx");
        return -1;
    }

    const auto pin = ProduceValue<ILandmark>();
    DescribePin(*pin, latitude, longitude, u"Indicator", u"Indicator Pin");
    Add(*pin, icon);
    // Add's own answer isn't needed here, because the landmark's id tells the caller whether there
    // is a pin.
    return pin->GetId();
}

int32_t IndicatorPins::addIndicatorPinFromLandmarkInfo(const TIndicatorInfo& info) {
    BRIDGE_LOG("LandmarkManager::addIndicatorPinFromLandmarkInfo()");
    IIconDatabase* icons = GetIcons();
    if (!icons) {
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() GetIconDatabase() is NULL");
        return -1;
    }
    // Negative ids are refused, since -1 is what getExternalID answers for an unknown pin.
    if (info.id < 0) {
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() PendingIndicatoritem->ID(%d) < 0", info.id);
        return -1;
    }
    // A path that fills its field has been cut.
    const TString path(info.iconPath.size() < TIndicatorInfo::kLongestText ? info.iconPath.c_str() : u"");
    BRIDGE_LOG("NL_CopyLandmarkInfoString() : (%d)(%s)", path.GetLength(), ToUtf8(path).c_str());
    std::optional<PinIcon> icon;
    // The path is empty here also when it was 256 units long, the length at which texts are cut;
    // one of 255 units is still used. Unlike addIndicatorPin, this never looks in the table of
    // icon names.
    if (path.GetLength() > 0) icon.emplace(*icons, path);
    // Falls back to the default picture when there was no path or its file gave no icon. emplace
    // destroys the first PinIcon before it makes the second.
    if (!icon || icon->GetId() < 0) icon.emplace(*icons, GetDefaultIconPath(kIndicatorIcon));
    if (!icon->Get()) {
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() Invalid icon idx (%d)", icon->GetId());
        return -1;
    }

    const auto pin = ProduceValue<ILandmark>();
    // The landmark gets the path as it was given, even when the default picture stands in for it.
    Describe(*pin, info, path);
    // Only a pin that was added without an error gets a mapping. The coordinates are copied
    // unchanged, because FindAt compares them exactly.
    if (Add(*pin, *icon)) m_mappings.push_back({pin->GetId(), info.id, info.latitude, info.longitude, icon->GetId()});
    return pin->GetId();
}

bool IndicatorPins::Add(ILandmark& pin, PinIcon& icon) {
    BRIDGE_LOG("LandmarkManager::addIndicatorPin() Icon idx=(%d)", icon.GetId());
    // Has to come before AddLandmark, so that the landmark goes into the store with its icon.
    pin.SetIcon(*icon.Get());
    ILandmarkStore* store = m_store.Open("addIndicatorPin");
    if (!store) return false;
    int32_t categoryId = -1;
    if (const EApiResult code = m_store.FindOrAddCategory(categoryId)) {
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() Can't add category");
        return false;
    }
    const EApiResult code = store->AddLandmark(pin, categoryId);
    // A landmark with an id uses the icon, even if the store reported an error along with it. On
    // the earlier returns the icon is not kept, as no landmark refers to it.
    if (pin.GetId() >= 0) icon.Keep();
    if (code) {
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::addIndicatorPin() Can't add landmark");
    }
    m_store.Show();
    BRIDGE_LOG("LandmarkManager::addIndicatorPin() Indicator Pin Count (%d)", m_store.GetCount());
    return code == KNoError;
}

// --- The queue

int32_t IndicatorPins::addIndicatorPinOffline(TIndicatorInfo info) {
    m_pending.push_back(std::move(info));
    const auto count = static_cast<int32_t>(m_pending.size());
    BRIDGE_LOG("LandmarkManager::addIndicatorPinOffline() Indicator Pin Count (%d)", count);
    return count;
}

std::optional<TIndicatorInfo> IndicatorPins::getIndicatorPinOffline() {
    if (m_pending.empty()) {
        BRIDGE_LOG("LandmarkManager::getIndicatorPinOffline() m_vPendingIndicatorTable size is 0");
        return std::nullopt;
    }
    // Moved out first, since pop_front destroys the element.
    TIndicatorInfo oldest = std::move(m_pending.front());
    m_pending.pop_front();
    return oldest;
}

void IndicatorPins::AddNextPending() {
    // One pin for each call. It has left the queue before it is added, so a pin that fails is not
    // tried again.
    if (!m_pending.empty()) addIndicatorPinFromLandmarkInfo(*getIndicatorPinOffline());
}

// --- Removing

EApiResult IndicatorPins::RemoveIcon(const ILandmark& pin) const {
    // Without an icon database this is an error like others: the callers log it and still delete
    // the landmark.
    return GetIcons() ? GetIcons()->RemoveIcon(pin.GetIcon()) : KNotFound;
}

bool IndicatorPins::removeIndicatorPin() {
    BRIDGE_LOG("LandmarkManager::removeIndicatorPin()");
    ILandmarkStore* store = m_store.Open("removeIndicatorPin");
    if (!store) return false;
    for (const CApiPtr<ILandmark>& pin : m_store.ReadAll()) {
        // Failures are logged and passed over, so that one bad icon or landmark doesn't keep the
        // rest on the map.
        if (const EApiResult code = RemoveIcon(*pin)) {
            BRIDGE_LOG("LandmarkManager::removeIndicatorPin() IconDatabase::Remove() fail, errorcode == (%d)", code);
        }
        if (const EApiResult code = store->DeleteLandmark(pin->GetId())) {
            BRIDGE_LOG("LandmarkManager::removeIndicatorPin() RemoveLandmark() fail, landmarkid=(%d), errorcode=(%d)",
                       pin->GetId(), code);
        }
    }
    // Emptied even when some landmarks could not be deleted; those can then no longer be found by
    // the application's id.
    m_pending.clear();
    m_mappings.clear();
    m_store.Redraw();
    BRIDGE_LOG("LandmarkManager::removeIndicatorPin() Indicator Pin Count (%d)", m_store.GetCount());
    // Says that the store could be opened, not that each pin is gone.
    return true;
}

bool IndicatorPins::removeIndicatorPinbyID(int32_t externalId) {
    BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID(%d)", externalId);
    // Pins on the map come before those that wait. If an id is in both, the first call removes the
    // shown pin and the next one the waiting entry.
    if (const auto shown = std::ranges::find(m_mappings, externalId, &TMapping::externalId);
        shown != m_mappings.end()) {
        // The mapping goes only after the landmark, so after a failure the same id can be tried
        // again. Remove doesn't touch m_mappings, which keeps the iterator good for the erase.
        if (!Remove(shown->landmarkId)) return false;
        m_mappings.erase(shown);
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID(%d) success", externalId);
        return true;
    }
    if (const auto waiting = std::ranges::find(m_pending, externalId, &TIndicatorInfo::id);
        waiting != m_pending.end()) {
        m_pending.erase(waiting);
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID(%d) in pending list success", externalId);
        return true;
    }
    BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID() UserID(%d) error", externalId);
    return false;
}

bool IndicatorPins::Remove(int32_t landmarkId) {
    ILandmarkStore* store = m_store.Open("removeIndicatorPinbyID");
    if (!store) return false;
    const auto pin = ProduceValue<ILandmark>();
    // The landmark has to be read before it is deleted, because it alone tells here which icon to
    // remove. If it can't be read, or its icon stays, the deletion is still tried, and only that
    // result counts.
    if (const EApiResult unread = store->GetLandmark(*pin, landmarkId)) {
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID() GetLandmark() fail, errorcode == (%d)", unread);
    } else if (const EApiResult kept = RemoveIcon(*pin)) {
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID() IconDatabase::Remove() fail, errorcode == (%d)", kept);
    }
    const EApiResult code = store->DeleteLandmark(landmarkId);
    if (code == KIoError) {
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID() RemoveLandmark() fail, errorcode == z48Api::error::KIo");
    }
    if (code)
        BRIDGE_LOG("LandmarkManager::removeIndicatorPinbyID() RemoveLandmark() fail, landmarkid=(%d)", landmarkId);
    return code == KNoError;
}

// --- Which is which

int32_t IndicatorPins::getLandmarkID(int32_t externalId) const {
    // Stops at the first match, so if an id was added twice, the earlier pin answers until it is
    // removed.
    const auto found = std::ranges::find(m_mappings, externalId, &TMapping::externalId);
    return found == m_mappings.end() ? -1 : found->landmarkId;
}

int32_t IndicatorPins::getExternalID(int32_t landmarkId) const {
    const auto found = std::ranges::find(m_mappings, landmarkId, &TMapping::landmarkId);
    return found == m_mappings.end() ? -1 : found->externalId;
}

auto IndicatorPins::FindAt(double latitude, double longitude) const -> const TMapping* {
    // Compares without tolerance: a pin added at 25.5 is not found at 25.5000001. Of two pins at
    // one place the earlier is found. The pointer is good only until m_mappings next changes.
    const auto found = std::ranges::find_if(
        m_mappings, [&](const TMapping& pin) { return pin.latitude == latitude && pin.longitude == longitude; });
    return found == m_mappings.end() ? nullptr : &*found;
}

int32_t IndicatorPins::getLandmarkIDByCoord(double latitude, double longitude) const {
    const TMapping* pin = FindAt(latitude, longitude);
    return pin ? pin->landmarkId : -1;
}

int32_t IndicatorPins::getIconIDByCoord(double latitude, double longitude) const {
    const TMapping* pin = FindAt(latitude, longitude);
    // The icon's id as it was when the pin was added; the store isn't asked.
    return pin ? pin->iconId : -1;
}
