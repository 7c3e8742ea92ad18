/*
 * Makes the alarm services and hands what guidance notices to those in the list. Create enters a
 * new service in m_services; the events, the speed check and the look-ahead query walk that list
 * with ForEach, whose cursor bears it when services come or go meanwhile. DeleteAll asks them to
 * release themselves, as one of them may be in the middle of a call to its listener.
 */
#include "Engine/JSR293/Alarms/AlarmServices.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Alarms/AlarmService.h"
#include "Platform/Core/Numbers.h"

using z48Api::IAlarmListener;

CAlarmService* CAlarmServices::Create() {
    std::unique_ptr<CAlarmService> service;
    const z48Api::EApiResult code = z48ApiImpl::CatchOutOfMemory([&] {
        service.reset(new CAlarmService(*this, m_scene, m_stores));
        // If the list cannot take the service, the unique_ptr still owns it and deletes it at the
        // return.
        return m_services.Add(service.get()) ? z48Api::KNoError : z48Api::KOutOfMemory;
    });
    return code == z48Api::KNoError ? service.release() : nullptr;
}

void CAlarmServices::DeleteAll() {
    ForEach([](CAlarmService& service) { service.Release(); });
}

int32_t CAlarmServices::GetLookAhead() const {
    // Also the answer without services. Look-aheads of 100 and 250 give 250.
    int32_t farthest = 0;
    ForEach([&](const CAlarmService& service) {
        farthest = std::max(farthest, z48Saturate<int32_t>(service.GetLookAheadDistance()));
    });
    return farthest;
}

void CAlarmServices::NotifyTunnelEntered() {
    ForEach([](CAlarmService& service) { service.Notify(&IAlarmListener::TunnelEntered); });
}
void CAlarmServices::NotifyTunnelLeft() {
    ForEach([](CAlarmService& service) { service.Notify(&IAlarmListener::TunnelLeft); });
}
void CAlarmServices::NotifySunrise() {
    ForEach([](CAlarmService& service) { service.Notify(&IAlarmListener::Sunrise); });
}
void CAlarmServices::NotifySunset() {
    ForEach([](CAlarmService& service) { service.Notify(&IAlarmListener::Sunset); });
}
void CAlarmServices::NotifyMonitoringState(bool isOn) {
    ForEach([isOn](CAlarmService& service) { service.NotifyMonitoringState(isOn); });
}
void CAlarmServices::CheckSpeedAlarms(double speed, std::optional<int32_t> limit) {
    ForEach([&](CAlarmService& service) { service.CheckSpeed(speed, limit); });
}
