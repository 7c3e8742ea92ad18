/*
 * Packs areas, landmarks and saved places into bundles and sends them to Java's callbacks. Areas
 * are named by their index in the pool, from which the report reads the area and its parents. Once
 * the report is closed nothing more is sent, so a search may go on reporting after its end without
 * harm to Java's order of events. The report does not remember which groups are open: callers must
 * send the start, the items and the end in that order.
 */
#include "native/Search/SearchReport.h"

#include <unistd.h>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Platform/Core/Numbers.h"
#include "native/ApiValues.h"
#include "native/Jni/JNIBundle.h"
#include "native/Jni/JavaCallbacks.h"
#include "native/Log.h"
#include "native/Search/AdminCacheManager.h"
#include "native/Search/DisplayTexts.h"
#include "native/Search/PoiCategories.h"

using namespace z48Api;

namespace {

using TAreaLevel = IAdminArea::TAdminLevel;

void PutPosition(JNIBundle& bundle, const IQualifiedCoordinates& position) {
    bundle.SetDouble(TString(u"latitude"), position.GetCoordinates().GetLatitude());
    bundle.SetDouble(TString(u"longitude"), position.GetCoordinates().GetLongitude());
}

// What lies below a city is shown as a city, with the name of its parent.
TString GetDisplayName(std::span<const IAdminArea* const> chain) {
    // The chain begins with the area itself, followed by its parents, and must not be empty.
    // CallBackOneAdmin sees to that.
    const IAdminArea& area = *chain.front();
    if (area.GetLevel() == TAreaLevel::Country)
        return mergeCountryCode(area.GetCountryCode().GetText(), area.GetName());
    // A settlement "Mitte" in the city "Berlin" is merged from both names. Without a parent in the
    // chain it keeps its own name alone.
    if (area.GetLevel() > TAreaLevel::City && chain.size() > 1) return merge2IStr(area.GetName(), chain[1]->GetName());
    return TString(area.GetName());
}

// Runs for the country in an area's chain, so a city whose chain reaches its country also carries
// the country and continent codes.
void PutCountry(JNIBundle& bundle, const IAdminArea& country) {
    const IString& code = country.GetCountryCode().GetText();
    bundle.SetString(TString(u"country"), country.GetName());
    BRIDGE_LOG("country name (%s)", ToUtf8(country.GetName()).c_str());
    bundle.SetString(TString(u"country_code"), code);
    BRIDGE_LOG("country code (%s)", ToUtf8(code).c_str());
    bundle.SetString(TString(u"continent_code"), GetContinentCode(code.GetData()));
}

void PutLevelName(JNIBundle& bundle, const IAdminArea& area) {
    switch (area.GetLevel()) {
        case TAreaLevel::Country:
            return PutCountry(bundle, area);
        case TAreaLevel::State:
            return bundle.SetString(TString(u"state"), area.GetName());
        case TAreaLevel::County:
            return bundle.SetString(TString(u"county"), area.GetName());
        case TAreaLevel::City:
            return bundle.SetString(TString(u"city"), area.GetName());
        case TAreaLevel::Settlement:
            // A settlement has no key of its own. Its name goes out under "name", through
            // GetDisplayName.
            return;
    }
}

void PutAddress(JNIBundle& bundle, const IAddressInfo& address) {
    // The city is not in this table because it is merged from two fields below.
    constexpr std::pair<const char16_t*, IAddressInfo::EField> kFields[] = {
        {u"country_code", IAddressInfo::CountryCode},
        {u"county", IAddressInfo::County},
        {u"state", IAddressInfo::State},
        {u"country", IAddressInfo::Country},
        {u"street", IAddressInfo::Street},
        {u"house_number", IAddressInfo::HouseNumber},
        {u"zip_code", IAddressInfo::PostalCode},
    };
    for (const auto& [key, field] : kFields) bundle.SetString(TString(key), address.GetField(field));
    bundle.SetString(TString(u"city"),
                     merge2IStrHK(address.GetField(IAddressInfo::Settlement), address.GetField(IAddressInfo::City)));

    // Each call makes a temporary string that lives to the end of the log statement, so the
    // pointers from c_str() hold that long.
    const auto narrow = [&](IAddressInfo::EField field) { return ToUtf8(address.GetField(field)); };
    BRIDGE_LOG("SEARCH_DEBUG POI info countryCode=(%s), country=(%s), street = (%s),houseNO= (%s), zipCode = %s",
               narrow(IAddressInfo::CountryCode).c_str(), narrow(IAddressInfo::Country).c_str(),
               narrow(IAddressInfo::Street).c_str(), narrow(IAddressInfo::HouseNumber).c_str(),
               narrow(IAddressInfo::PostalCode).c_str());
}

// With the types Web, Telephone, Telephone, a search for Telephone sends the value at index 1.
// When no contact has the type, the key is left out of the bundle.
void PutFirstContact(JNIBundle& bundle, const char16_t* key, const IContactInfo& contacts, IContactInfo::EType type) {
    for (int32_t i = 0; i < contacts.GetCount(); ++i) {
        if (contacts.GetType(i) == type) return bundle.SetString(TString(key), contacts.GetValue(i));
    }
}

}  // namespace

void SearchReport::CallBackStart(int32_t count) const {
    if (!m_isClosed) m_java.Call("callbackStart", count);
}

void SearchReport::CallBackContinue() const {
    if (!m_isClosed) m_java.Call("callbackContinue");
}

void SearchReport::CallBackFinal() {
    // Marked as closed before Java is called. A command that Java begins inside the callback thus
    // finds this one over, and a second call sends nothing.
    if (std::exchange(m_isClosed, true)) return;
    BRIDGE_LOG("JNIEngine::CallBackFinal called method - %i", gettid());
    m_java.Call("callbackFinal");
}

// --- Items

void SearchReport::CallBackOneAdmin(int32_t index) const {
    const std::vector<const IAdminArea*> chain = m_pool.GetChain(index);
    // An index for which the pool has no chain is passed over without a callback.
    if (m_isClosed || chain.empty()) return;
    const IAdminArea& area = *chain.front();

    JNIBundle bundle;
    PutPosition(bundle, area.GetCoordinates());
    // The id is the index in the pool, the same kind of number that SearchCommand::PrepareStep
    // looks up to search inside an area.
    bundle.SetInt(TString(u"id"), index);
    bundle.SetBoolean(TString(u"leaf_node"), area.IsLeaf());
    bundle.SetString(TString(u"name"), GetDisplayName(chain));
    // The level stops at City, so a settlement is sent with the number of a city, in line with its
    // display name.
    bundle.SetInt(TString(u"adminarea_level"), static_cast<int32_t>(std::min(area.GetLevel(), TAreaLevel::City)));
    // Each link fills the key of its own level. A city under a state and a country gives "city",
    // "state" and the country's keys.
    for (const IAdminArea* link : chain) PutLevelName(bundle, *link);
    m_java.Call("callbackAdmin", bundle.GetBundle());
}

int32_t SearchReport::GetDistance(const ILandmark& place) const {
    const auto reference = ProduceCoordinates(m_reference.latitude, m_reference.longitude);
    // A distance too large for 32 bits stays at the limit instead of wrapping round to a wrong or
    // negative number.
    return z48Saturate<int32_t>(place.GetQualifiedCoordinates().GetCoordinates().Distance(*reference));
}

void SearchReport::CallBackOnePOI(const ILandmark& place, EPlaceKind kind, int32_t id) const {
    constexpr int32_t kAnyAddress = TCategoryCode::Make(TCategoryCode::Address, TCategoryCode::kAllGroups);
    // Tested before the bundle is built, which spares the work for a search that is over.
    if (m_isClosed) return;

    JNIBundle bundle;
    bundle.SetInt(TString(u"id"), id);
    bundle.SetString(TString(u"name"), place.GetName());
    PutAddress(bundle, place.GetAddressInfo());
    PutFirstContact(bundle, u"phone_number", place.GetContactInfo(), IContactInfo::Telephone);
    PutFirstContact(bundle, u"url", place.GetContactInfo(), IContactInfo::Web);

    const ICoordinates& position = place.GetQualifiedCoordinates().GetCoordinates();
    const int32_t distance = GetDistance(place);
    PutPosition(bundle, place.GetQualifiedCoordinates());
    bundle.SetInt(TString(u"distance"), distance);
    BRIDGE_LOG("Landmark info : geo-code:(%f,%f), distance %d", position.GetLatitude(), position.GetLongitude(),
               distance);
    // Only a point of interest has its category looked up. Other kinds of place get the address
    // source with all groups.
    bundle.SetInt(TString(u"category"),
                  kind == EPlaceKind::Poi ? m_categories.GetPOICategory(place).code : kAnyAddress);
    SendPlace(bundle);
}

void SearchReport::CallBackPOIs(const ILandmarkList& places) const {
    // The ids follow the order of the list and begin at 0 in each call, so the third place has id
    // 2. If a callback ends the search halfway, the remaining places send nothing.
    int32_t id = 0;
    for (const ILandmark& place : places) {
        BRIDGE_LOG("processing landmark #%d", id);
        CallBackOnePOI(place, EPlaceKind::Poi, id++);
    }
}

// The distance comes from the caller, as there is no landmark here to measure from. SendItem is
// what tests whether the report is closed.
void SearchReport::CallBackOneWendmark(const IString& name, int32_t externalId, int32_t distance) const {
    JNIBundle bundle;
    bundle.SetInt(TString(u"root_category"), TCategoryCode::Make(TCategoryCode::Wendmark, TCategoryCode::kAllGroups));
    bundle.SetString(TString(u"name"), name);
    bundle.SetInt(TString(u"id"), externalId);
    bundle.SetInt(TString(u"distance"), distance);
    bundle.SetInt(TString(u"data_source"), 0);
    SendItem(bundle);
}

void SearchReport::SendPlace(const JNIBundle& place) const {
    if (!m_isClosed) m_java.Call("callbackPOIStreet", place.GetBundle());
}

void SearchReport::SendItem(const JNIBundle& item) const {
    if (!m_isClosed) m_java.Call("callbackItem", item.GetBundle());
}

// --- Groups

void SearchReport::StartCategoryGroup(int32_t count, int32_t groupId) const {
    if (!m_isClosed) m_java.Call("callbackCategoryGroupStart", count, groupId);
}

// The group id must be the one given to StartCategoryGroup, as nothing here matches the two.
void SearchReport::EndCategoryGroup(int32_t groupId) const {
    if (!m_isClosed) m_java.Call("callbackCategoryGroupFinal", groupId);
}

void SearchReport::StartAdminGroup(int32_t count, int32_t index) const {
    const IAdminArea* head = m_pool.GetPoolAdmin(index);
    if (!head) BRIDGE_LOG("!!! Admin Queue Error");
    // An area missing from the pool sends no start, and EndAdminGroup makes the same test, so no
    // end goes out for it either.
    if (!head || m_isClosed) return;
    // The Java string belongs to a temporary that lives until the call has returned, so its
    // reference is valid throughout the callback.
    m_java.Call("callbackAdminGroupStart", count, static_cast<jint>(head->GetLevel()), index,
                NewJavaString(m_java.GetEnv(), head->GetName()).Get());
}

void SearchReport::EndAdminGroup(int32_t count, int32_t index) const {
    // The head is looked up again by its index, so it must still be in the pool when the group
    // ends, or Java never hears of that end.
    const IAdminArea* head = m_pool.GetPoolAdmin(index);
    if (!head || m_isClosed) return;
    m_java.Call("callbackAdminGroupFinal", count, static_cast<jint>(head->GetLevel()), index,
                NewJavaString(m_java.GetEnv(), head->GetName()).Get());
}
