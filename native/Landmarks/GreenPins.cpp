/*
 * Adds, deletes and re-addresses pins in one landmark store, and mirrors their ids in m_ids with
 * the oldest first. createGreenPinArray fills that list from the store, so it has to run before
 * addGreenPin if pins from an earlier run are to count towards the limit. addGreenPin appends the
 * new id and then pushes out the oldest through removeGreenPin. Both ways of removing go through
 * Delete, which keeps list and store in step.
 */
#include "native/Landmarks/GreenPins.h"

#include "Engine/Api/AddressInfo.h"
#include "native/ApiValues.h"
#include "native/Log.h"

using namespace z48Api;

int32_t GreenPins::createGreenPinArray() {
    m_ids.clear();
    // One more than the limit, because addGreenPin appends before it trims.
    m_ids.reserve(kMostPins + 1);
    if (m_store.Open()) {
        for (const CApiPtr<ILandmark>& pin : m_store.ReadAll()) m_ids.push_back(pin->GetId());
    }
    const auto count = static_cast<int32_t>(m_ids.size());
    BRIDGE_LOG("LandmarkManager::createGreenPinArray() count=(%d)", count);
    return count;
}

int32_t GreenPins::addGreenPin(double latitude, double longitude) {
    BRIDGE_LOG("LandmarkManager::addGreenPin()");
    ILandmarkStore* store = m_store.Open("addGreenPin");
    if (!store) return -1;
    int32_t categoryId = -1;
    if (const EApiResult code = m_store.FindOrAddCategory(categoryId)) {
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::addGreenPin() Can't add category, errorcode=(%d)", code);
        return -1;
    }

    const auto pin = ProduceValue<ILandmark>();
    DescribePin(*pin, latitude, longitude, u"Green Pin", u"Green Pin");
    if (const EApiResult code = store->AddLandmark(*pin, categoryId)) {
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::addGreenPin() Can't add landmark, errorcode=(%d)", code);
    }
    m_store.Show();
    // The id decides here, not the error code: a pin that has got one is listed and counts towards
    // the limit.
    if (pin->GetId() >= 0) m_ids.push_back(pin->GetId());
    // A copy, since removeGreenPin erases from m_ids while the loop runs.
    const std::vector<int32_t> ids = m_ids;
    // With 12 ids, i = 0 and i = 1 pass the test, so the two oldest go. The sum on the left avoids
    // size() - kMostPins, which would wrap around for fewer than ten pins.
    for (size_t i = 0; i + kMostPins < ids.size(); ++i) removeGreenPin(ids[i]);
    BRIDGE_LOG("LandmarkManager::addGreenPin() Green Pin Count (%d)", m_store.GetCount());
    return pin->GetId();
}

int32_t GreenPins::removeGreenPin(int32_t landmarkId) {
    BRIDGE_LOG("LandmarkManager::removeGreenPin() id=(%d)", landmarkId);
    ILandmarkStore* store = m_store.Open("removeGreenPin");
    if (!store) return -1;
    Delete(*store, landmarkId);  // the count tells how it went
    m_store.Redraw();
    const int32_t count = m_store.GetCount();
    BRIDGE_LOG("LandmarkManager::removeGreenPin() Green Pin Count (%d)", count);
    return count;
}

// One that the storage keeps is still ours.
EApiResult GreenPins::Delete(ILandmarkStore& store, int32_t landmarkId) {
    const EApiResult code = store.DeleteLandmark(landmarkId);
    // KBadArgument counts as gone too, so an id that the store refuses doesn't hold a place in the
    // list. After another error the id stays, and the next addGreenPin over the limit tries it
    // again.
    const bool isGone = code == KNoError || code == KBadArgument;
    if (isGone) std::erase(m_ids, landmarkId);
    return isGone ? KNoError : code;
}

bool GreenPins::removeAllGreenPin() {
    BRIDGE_LOG("LandmarkManager::removeAllGreenPin()");
    ILandmarkStore* store = m_store.Open("removeAllGreenPin");
    if (!store) return false;
    for (const CApiPtr<ILandmark>& pin : m_store.ReadAll()) {
        const EApiResult code = Delete(*store, pin->GetId());
        // A pin that can't be deleted is reported, and the loop goes on with the others.
        if (code == KNoError) continue;
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::removeAllGreenPin() RemoveLandmark() fail, landmarkid=(%d), errorcode=(%d)",
                   pin->GetId(), code);
    }
    m_store.Redraw();
    const int32_t count = m_store.GetCount();
    BRIDGE_LOG("LandmarkManager::removeAllGreenPin() Green Pin Count (%d)", count);
    return count == 0 && m_ids.empty();
}

bool GreenPins::updateGreenPinAddress(int32_t landmarkId, const TAddress& address) {
    // In the order of TAddress, since the loop below pairs the two by index: address[4] is the
    // street and goes to kFields[4].
    constexpr IAddressInfo::EField kFields[] = {
        IAddressInfo::Country, IAddressInfo::State,       IAddressInfo::County,     IAddressInfo::City,
        IAddressInfo::Street,  IAddressInfo::HouseNumber, IAddressInfo::CountryCode};
    BRIDGE_LOG("LandmarkManager::updateGreenPinAddress()");
    ILandmarkStore* store = m_store.Open("updateGreenPinAddress");
    if (!store) return false;
    const auto pin = ProduceValue<ILandmark>();
    if (const EApiResult code = store->GetLandmark(*pin, landmarkId)) {
        BRIDGE_LOG("LandmarkManager::updateGreenPinAddress(): GetLandmark() error (%d)", code);
        return false;
    }
    // Fields other than these seven would otherwise survive from the old address.
    pin->GetAddressInfo().Clear();
    for (size_t i = 0; i < address.size(); ++i) pin->GetAddressInfo().SetField(address[i], kFields[i]);
    if (const EApiResult code = store->UpdateLandmark(*pin)) {
        m_store.Report(code);
        BRIDGE_LOG("LandmarkManager::updateGreenPinAddress(): UpdateLandmark() error (%d)", code);
        return false;
    }
    return true;
}
