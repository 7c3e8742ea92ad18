#include "Engine/Utils/Server/OffboardComm.h"

#include "Platform/Core/Unbuilt.h"

bool COffboardComm::Search_Command(const TSearchInput&, IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
bool COffboardComm::Route_Command(const TRouteParam&, IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
bool COffboardComm::Tmc_Command(const TTmcParam&, IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
bool COffboardComm::SearchCancel_Command(const IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
bool COffboardComm::RouteCancel_Command(uint32_t, const IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
bool COffboardComm::TmcCancel_Command(int32_t, const IOffboardRequester&, COffboardCommObserver&) {
    Z48_UNBUILT(false);
}
void COffboardComm::Forget(const IOffboardRequester&) {
    Z48_UNBUILT();
}
