#include "Engine/ApiImpl/CompassService.h"

#include <new>

#include "Platform/Core/Numbers.h"

using namespace z48Api;

namespace z48ApiImpl {

CCompassService::~CCompassService() {
    m_state = TCompassState::Inactive;
    TellState();
    if (m_source) m_source->UnregisterListener(this);
}

EApiResult CCompassService::SetCompassSource(ICompassSource* source) {
    if (!source) return KBadArgument;
    if (m_source) return KInUse;
    m_source = source;
    source->RegisterListener(this);
    return KNoError;
}

EApiResult CCompassService::ResetCompassSource(ICompassSource* source) {
    if (!source) return KBadArgument;
    if (source != m_source) return KNotFound;
    m_source = nullptr;
    source->UnregisterListener(this);
    OnState(TCompassState::Inactive);
    return KNoError;
}

void CCompassService::AddListener(ICompassListener* listener) {
    if (listener && !m_listeners.Contains(listener) && !m_listeners.Add(listener)) throw std::bad_alloc();
}

void CCompassService::OnData(const TCompassData& data) {
    if (data == m_received) return;
    m_received = m_data = data;
    if (data.accuracy == TCompassData::kUnknown) m_data.accuracy = 5;

    if (m_state != TCompassState::Active) m_smoother.Reset();
    if (!m_smoother.SetHeading(z48Saturate<int16_t>(data.heading))) OnHeading(m_smoother.GetHeading());
}

void CCompassService::OnHeading(int32_t heading) {
    m_data.heading = heading;
    TellData();
}

void CCompassService::OnState(TCompassState state) {
    if (state == m_state) return;
    m_state = state;
    if (state == TCompassState::Active) TellData();
    TellState();
}

void CCompassService::TellData() {
    z48PWalkList<ICompassListener>::CCursor cursor(m_listeners);
    while (ICompassListener* listener = cursor.Next()) listener->OnData(m_data);
}

void CCompassService::TellState() {
    z48PWalkList<ICompassListener>::CCursor cursor(m_listeners);
    while (ICompassListener* listener = cursor.Next()) listener->OnState(m_state);
}

}  // namespace z48ApiImpl
