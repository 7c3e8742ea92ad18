// How the host moves the view of a map service.
#include "Engine/JSR293/MapService.h"
#include "Platform/Unbuilt.h"

using namespace z48Api;

EApiResult CMapService::SaveScreenshot(const IString&, const TRect&, IMapServiceListener::TTilesInViewStatus*) {
    Z48_UNBUILT(KNotSupported);
}
void CMapService::StopAnimation() {
    Z48_UNBUILT();
}
bool CMapService::IsAnimating() const {
    Z48_UNBUILT(false);
}
const IByteBuffer& CMapService::GetViewState() {
    Z48_UNBUILT(m_viewState);
}
EApiResult CMapService::SetViewState(const IByteBuffer&) {
    Z48_UNBUILT(KNotSupported);
}
void CMapService::StartPanning(bool) {
    Z48_UNBUILT();
}
void CMapService::Pan(int32_t, int32_t) {
    Z48_UNBUILT();
}
void CMapService::PanFromTo(const TScreenPoint&, const TScreenPoint&) {
    Z48_UNBUILT();
}
void CMapService::StopPanning() {
    Z48_UNBUILT();
}
void CMapService::FitPoints(const TScreenPoint&, const TScreenPoint&, const TScreenPoint&, const TScreenPoint&, bool) {
    Z48_UNBUILT();
}
void CMapService::StartTimedRedraw() {
    Z48_UNBUILT();
}
bool CMapService::IsTimedRedrawActive() const {
    Z48_UNBUILT(false);
}
void CMapService::StopTimedRedraw() {
    Z48_UNBUILT();
}
void CMapService::StartZoom(EZoomMotion) {
    Z48_UNBUILT();
}
bool CMapService::IsZooming() const {
    Z48_UNBUILT(false);
}
void CMapService::StopZoom() {
    Z48_UNBUILT();
}
void CMapService::StartMove(int32_t) {
    Z48_UNBUILT();
}
bool CMapService::IsMoving() const {
    Z48_UNBUILT(false);
}
void CMapService::StopMove() {
    Z48_UNBUILT();
}
void CMapService::StartCameraMove(int32_t) {
    Z48_UNBUILT();
}
bool CMapService::IsCameraMoving() const {
    Z48_UNBUILT(false);
}
void CMapService::StopCameraMove() {
    Z48_UNBUILT();
}
void CMapService::SetZoomLevel(int32_t, bool) {
    Z48_UNBUILT();
}
void CMapService::SetZoomLevelAt(const TScreenPoint&, int32_t, bool) {
    Z48_UNBUILT();
}
int32_t CMapService::GetZoomLevel() const {
    Z48_UNBUILT(0);
}
int32_t CMapService::GetMaxZoomLevel() const {
    Z48_UNBUILT(0);
}
EApiResult CMapService::Rotate(const TScreenPoint&, int32_t, bool) {
    Z48_UNBUILT(KNotSupported);
}
int32_t CMapService::GetRotation() const {
    Z48_UNBUILT(0);
}
void CMapService::SetPitch(double) {
    Z48_UNBUILT();
}
double CMapService::GetPitch() const {
    Z48_UNBUILT(0);
}
int32_t CMapService::GetMinPitch() const {
    Z48_UNBUILT(0);
}
void CMapService::StartFollowingPosition(bool, IProgressListener*, int32_t) {
    Z48_UNBUILT();
}
void CMapService::StopFollowingPosition() {
    Z48_UNBUILT();
}
bool CMapService::IsFollowingPosition() const {
    Z48_UNBUILT(false);
}
const ICoordinates& CMapService::GetFollowedPosition() const {
    Z48_UNBUILT(m_followedPosition);
}
void CMapService::SetPositionIconMode(int32_t) {
    Z48_UNBUILT();
}
int32_t CMapService::GetPositionIconMode() const {
    Z48_UNBUILT(0);
}
EApiResult CMapService::SetCursorPosition(const TScreenPoint&, bool) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::GetCursorPosition(TScreenPoint&) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::GetCursorCoordinates(ICoordinates&) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::ScreenToCoordinates(ICoordinates&, const TScreenPoint&) {
    Z48_UNBUILT(KNotSupported);
}
EApiResult CMapService::CoordinatesToScreen(TScreenPoint&, const ICoordinates&) {
    Z48_UNBUILT(KNotSupported);
}
bool CMapService::IsNight(const ICoordinates&, const ITime*) {
    Z48_UNBUILT(false);
}
