/*
 * Takes over search settings from another object, sets or blanks the position, and passes five of
 * the values through a socket. Reading and writing use the same values in the same order and
 * widths, so a change to one side needs the same change on the other.
 */
#include "Engine/ApiImpl/SearchPreferencesImpl.h"

#include "Platform/Sockets/SockManager.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

bool ReadSwitch(z48PSockManager& socket, bool& on) {
    uint8_t value;
    if (!socket.ReadU8(value)) return false;
    // Any value but 0 means on. If nothing can be read, the switch keeps its old state.
    on = value != 0;
    return true;
}

}  // namespace

EApiResult CSearchPreferencesImpl::Take(const ISearchPreferences& other) {
    maxResults = other.GetNumberA();
    maxSeconds = other.GetNumberB();
    // Goes through the setter, so a negative distance leaves the present one in place.
    SetNumberC(other.GetNumberC());
    priority = other.GetNumberD();
    onlyWholeWords = other.GetSwitchA();
    findsAddresses = other.GetSwitchB();
    findsContacts = other.GetSwitchC();
    findsWorldCities = other.GetSwitchD();
    isNearestFirst = other.GetSwitchE();
    findsPlaces = other.GetSwitchG();
    onlyOnDevice = other.GetSwitchI();
    m_position.Assign(other.GetPosition());
    other.GetName(m_country);
    // The stores come last, so a failure here leaves the other settings already taken over.
    return m_selection.TakeStores(other.GetStoreSelection());
}

void CSearchPreferencesImpl::SetPosition(const ICoordinates* position) {
    if (position) {
        m_position.Assign(*position);
    } else {
        m_position.Set(INT32_MAX, INT32_MAX, INT32_MAX);
    }
}

bool CSearchPreferencesImpl::ReadFromSocket(z48PSockManager& socket) {
    // Values read before a failure stay changed.
    return ReadSwitch(socket, onlyWholeWords) && socket.ReadI32(maxResults) && socket.ReadI32(maxSeconds) &&
           ReadSwitch(socket, findsAddresses) && ReadSwitch(socket, findsContacts);
}

bool CSearchPreferencesImpl::WriteToSocket(z48PSockManager& socket) const {
    return socket.WriteU8(onlyWholeWords) && socket.WriteI32(maxResults) && socket.WriteI32(maxSeconds) &&
           socket.WriteU8(findsAddresses) && socket.WriteU8(findsContacts);
}

}  // namespace z48ApiImpl
