#include "Engine/ApiImpl/SearchPreferencesImpl.h"

#include "Platform/Sockets/SockManager.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

bool ReadSwitch(z48PSockManager& socket, bool& on) {
    uint8_t value;
    if (!socket.ReadU8(value)) return false;
    on = value != 0;
    return true;
}

}  // namespace

EApiResult CSearchPreferencesImpl::Take(const ISearchPreferences& other) {
    m_maxResults = other.GetNumberA();
    m_maxSeconds = other.GetNumberB();
    SetNumberC(other.GetNumberC());
    m_priority = other.GetNumberD();
    m_onlyWholeWords = other.GetSwitchA();
    m_findsAddresses = other.GetSwitchB();
    m_findsContacts = other.GetSwitchC();
    m_findsWorldCities = other.GetSwitchD();
    m_isNearestFirst = other.GetSwitchE();
    m_findsPlaces = other.GetSwitchG();
    m_onlyOnDevice = other.GetSwitchI();
    m_position.Assign(other.GetPosition());
    other.GetName(m_country);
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
    return ReadSwitch(socket, m_onlyWholeWords) && socket.ReadI32(m_maxResults) && socket.ReadI32(m_maxSeconds) &&
           ReadSwitch(socket, m_findsAddresses) && ReadSwitch(socket, m_findsContacts);
}

bool CSearchPreferencesImpl::WriteToSocket(z48PSockManager& socket) const {
    return socket.WriteU8(m_onlyWholeWords) && socket.WriteI32(m_maxResults) && socket.WriteI32(m_maxSeconds) &&
           socket.WriteU8(m_findsAddresses) && socket.WriteU8(m_findsContacts);
}

}  // namespace z48ApiImpl
