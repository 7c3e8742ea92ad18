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
    m_numberA = other.GetNumberA();
    m_numberB = other.GetNumberB();
    SetNumberC(other.GetNumberC());
    m_numberD = other.GetNumberD();
    m_switchA = other.GetSwitchA();
    m_switchB = other.GetSwitchB();
    m_switchC = other.GetSwitchC();
    m_switchD = other.GetSwitchD();
    m_switchE = other.GetSwitchE();
    m_switchG = other.GetSwitchG();
    m_switchI = other.GetSwitchI();
    m_position.Assign(other.GetPosition());
    other.GetName(m_name);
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
    return ReadSwitch(socket, m_switchA) && socket.ReadI32(m_numberA) && socket.ReadI32(m_numberB) &&
           ReadSwitch(socket, m_switchB) && ReadSwitch(socket, m_switchC);
}

bool CSearchPreferencesImpl::WriteToSocket(z48PSockManager& socket) const {
    return socket.WriteU8(m_switchA) && socket.WriteI32(m_numberA) && socket.WriteI32(m_numberB) &&
           socket.WriteU8(m_switchB) && socket.WriteU8(m_switchC);
}

}  // namespace z48ApiImpl
