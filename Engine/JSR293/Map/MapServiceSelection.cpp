// What lies under the cursor of a map service, and the warnings that it shows over the map.
#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Core/Unbuilt.h"

using namespace z48Api;

EApiResult CMapService::GetCursorLandmarks(ILandmarkList&) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::CreateCursorLandmarkList(ILandmarkList*& landmarks) {
    landmarks = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::CreateCursorRouteList(IRouteList*& routes) {
    routes = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::GetCursorRouteInstruction(IRouteInstruction*& instruction, const IRoute&) {
    instruction = nullptr;
    Z48_UNBUILT(KNotSupported);
}
int32_t CMapService::GetCursorSelectionRect(TRect&) {
    Z48_UNBUILT(-1);
}
void CMapService::SetMarkedLandmarks(const ILandmarkList&, bool) {
    Z48_UNBUILT();
}
void CMapService::ClearMarkedLandmarks() {
    Z48_UNBUILT();
}
void CMapService::HighlightLandmark(const ILandmark*) {
    Z48_UNBUILT();
}
void CMapService::ClearHighlightedLandmark() {
    Z48_UNBUILT();
}
bool CMapService::IsLandmarkHighlighted() const {
    Z48_UNBUILT(false);
}
EApiResult CMapService::GetPlacesAt(ILandmarkList*& places, const ICoordinates&) {
    places = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::ShowCustomAlarm(const IIcon*, const IString&, TRgba) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::ShowCustomAlarmAt(const TRect&, const IIcon*, const IString&, TRgba) {
    Z48_UNBUILT(KNotSupported);
}
void CMapService::HideCustomAlarm() {
    Z48_UNBUILT();
}
EApiResult CMapService::ShowSpeedAlarm(int32_t, TRgba) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::ShowSpeedAlarmAt(const TRect&, int32_t, TRgba) {
    Z48_UNBUILT(KNotSupported);
}
void CMapService::HideSpeedAlarm() {
    Z48_UNBUILT();
}
