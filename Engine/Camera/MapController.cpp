#include "Engine/Camera/MapController.h"

#include "Platform/Unbuilt.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

CMapController::CMapController(IMapControllerScene& scene, bool scaledCamera)
    : m_scene(scene), m_kvoEdition(false), m_globeAltitude(6000000), m_camera(scaledCamera) {}
void CMapController::Init(bool withMap) {
    Z48_UNBUILT();
}
void CMapController::SetScreenSize(int32_t width, int32_t height, const std::optional<TViewAngles>& angles) {
    Z48_UNBUILT();
}
void CMapController::SetPerspective(bool perspective, bool apply) {
    Z48_UNBUILT();
}
void CMapController::SetForcedFovAngle(float degrees) {
    Z48_UNBUILT();
}
void CMapController::SetHorizontalViewAngle(float degrees) {
    Z48_UNBUILT();
}
float CMapController::GetFieldOfView() const {
    Z48_UNBUILT({});
}
vec2i CMapController::GetCursorPoint() const {
    Z48_UNBUILT({});
}
void CMapController::SetHorizonLimit(int32_t row) {
    Z48_UNBUILT();
}
float CMapController::GetPitch() const {
    Z48_UNBUILT({});
}
TCameraAngles CMapController::GetCameraAngles() const {
    Z48_UNBUILT({});
}
void CMapController::SetViewpoint(const vec3d& position, float pitch, float heading) {
    Z48_UNBUILT();
}
void CMapController::SetCameraPosition(const vec3d& position) {
    Z48_UNBUILT();
}
void CMapController::GetCameraState(std::span<char, 64> text) const {
    Z48_UNBUILT();
}
void CMapController::SetCameraState(std::string_view text) {
    Z48_UNBUILT();
}
int32_t CMapController::GetZoomLevelForAltitude(float altitude) const {
    Z48_UNBUILT({});
}
float CMapController::GetMaxAltitude() const {
    Z48_UNBUILT({});
}
float CMapController::GetMinAltitude() const {
    Z48_UNBUILT({});
}
bool CMapController::IsAtMaxAltitude() const {
    Z48_UNBUILT({});
}
bool CMapController::IsAtMinAltitude() const {
    Z48_UNBUILT({});
}
bool CMapController::IsAbove3DDetailAltitude() const {
    Z48_UNBUILT({});
}
void CMapController::UpdateView() {
    Z48_UNBUILT();
}
void CMapController::UpdateGlobeMode(EGlobeMode whenHigh) {
    Z48_UNBUILT();
}
vec2i CMapController::GetScreenCentreGround() const {
    Z48_UNBUILT({});
}
float CMapController::GetHorizonAngle() const {
    Z48_UNBUILT({});
}
int32_t CMapController::GetAreaDistance() const {
    Z48_UNBUILT({});
}
float CMapController::GetScreenUnitsPerMetre() const {
    Z48_UNBUILT({});
}
int32_t CMapController::GetGroundDistance(const vec2i& a, const vec2i& b) const {
    Z48_UNBUILT({});
}
bool CMapController::IsBoxInFrustum(const vec3i& corner, const vec3i& opposite) const {
    Z48_UNBUILT({});
}
bool CMapController::IsSphereInFrustum(const vec3i& centre, int32_t radius) const {
    Z48_UNBUILT({});
}
void CMapController::SetTileSelectionMode(bool fullDetail) {
    Z48_UNBUILT();
}
void CMapController::ZoomIn(float step) {
    Z48_UNBUILT();
}
void CMapController::ZoomOut(float step) {
    Z48_UNBUILT();
}
void CMapController::SetAltitude(float altitude, bool viaZoom) {
    Z48_UNBUILT();
}
void CMapController::SetZoomLevel(int32_t level, bool animate) {
    Z48_UNBUILT();
}
void CMapController::SetZoomLevelAt(const vec2i& pixel, int32_t level, int32_t duration) {
    Z48_UNBUILT();
}
void CMapController::PinchZoom(const vec2i& placeA, const vec2i& placeB, const vec2i& toA, const vec2i& toB,
                               bool rotate) {
    Z48_UNBUILT();
}
void CMapController::PinchZoomScreen(const vec2i& fromA, const vec2i& fromB, const vec2i& toA, const vec2i& toB,
                                     bool rotate) {
    Z48_UNBUILT();
}
vec2i CMapController::GetGroundPoint(const vec2i& pixel) const {
    Z48_UNBUILT({});
}
bool CMapController::CentreOn(const vec3i& point, const vec2i& pixel, EMoveMode mode, const TCameraAngles& angles,
                              bool follows) {
    Z48_UNBUILT({});
}
bool CMapController::CentreOnMapPoint(const vec2i& place, const vec2i& pixel, EMoveMode mode,
                                      std::optional<float> altitude, const std::optional<TCameraAngles>& angles,
                                      bool follows) {
    Z48_UNBUILT({});
}
bool CMapController::CentreOnMapPointAtCursor(const vec2i& place, EMoveMode mode, std::optional<float> altitude,
                                              const std::optional<TCameraAngles>& angles) {
    Z48_UNBUILT({});
}
void CMapController::PutWorldPointUnderScreenPoint(const vec2i& place, const vec2i& pixel) {
    Z48_UNBUILT();
}
void CMapController::PanStep(int32_t direction) {
    Z48_UNBUILT();
}
void CMapController::MoveAlongDirection(const vec3d& direction, int32_t steps) {
    Z48_UNBUILT();
}
bool CMapController::StartFlick(int32_t dx, int32_t dy) {
    Z48_UNBUILT({});
}
bool CMapController::ZoomToRect(const recti& rect, EMoveMode mode, float maxAltitude,
                                const std::optional<vec2i>& pixel) {
    Z48_UNBUILT({});
}
bool CMapController::ZoomToRectInScreenRect(const recti& rect, const recti& screen, EMoveMode mode, float maxAltitude) {
    Z48_UNBUILT({});
}
bool CMapController::ZoomToMap(EMoveMode mode) {
    Z48_UNBUILT({});
}
float CMapController::GetAltitudeForRotatedRect(const recti& rect, float angle,
                                                const std::optional<recti>& screen) const {
    Z48_UNBUILT({});
}
void CMapController::RotationAround(C3DCamera::TAxe axis, float angle) {
    Z48_UNBUILT();
}
bool CMapController::SetCameraAngles(const TCameraAngles& angles, bool animate) {
    Z48_UNBUILT({});
}
bool CMapController::SetHeading(float degrees, bool animate, bool keepAnchor) {
    Z48_UNBUILT({});
}
bool CMapController::RotateToNorth(bool animate) {
    Z48_UNBUILT({});
}
void CMapController::RotateAroundScreenPoint(const vec2i& pixel, float degrees, int32_t duration) {
    Z48_UNBUILT();
}
bool CMapController::SetPitch(float degrees, bool animate, bool keepAnchor) {
    Z48_UNBUILT({});
}
void CMapController::TiltTo(float degrees) {
    Z48_UNBUILT();
}
void CMapController::TiltUpStep() {
    Z48_UNBUILT();
}
void CMapController::TiltDownStep() {
    Z48_UNBUILT();
}
void CMapController::PitchBy(float angle) {
    Z48_UNBUILT();
}
bool CMapController::SwitchView(bool to3D, bool animate, bool keepAnchor) {
    Z48_UNBUILT({});
}
void CMapController::ForceOrtho() {
    Z48_UNBUILT();
}
void CMapController::SyncProjectionWithPitch() {
    Z48_UNBUILT();
}
void CMapController::SetDefault3DPitch(float degrees, bool force) {
    Z48_UNBUILT();
}
void CMapController::SetDefault3DPitch(float degrees, bool animate, bool apply, bool force) {
    Z48_UNBUILT();
}
void CMapController::SetMinimum3DPitch(float degrees) {
    Z48_UNBUILT();
}
double CMapController::GetAutoPitch(float altitude) const {
    Z48_UNBUILT({});
}
void CMapController::ApplyAutoPitch() {
    Z48_UNBUILT();
}
void CMapController::FollowGpsUpdate(const vec2d& position, float heading, float speed) {
    Z48_UNBUILT();
}
void CMapController::FollowPosition(const vec2i& place, float altitude, float heading, bool animate, bool keepFollow) {
    Z48_UNBUILT();
}
float CMapController::GetAltitudeForSpeed(float speed) const {
    Z48_UNBUILT({});
}
void CMapController::ResetInteractionTime() {
    Z48_UNBUILT();
}
void CMapController::ClearAutoZoom() {
    Z48_UNBUILT();
}
void CMapController::SetFirstPersonView(float pitch, float headingOffset) {
    Z48_UNBUILT();
}
bool CMapController::FlyTo(const TCameraPose& to, bool follows, bool curve) {
    Z48_UNBUILT({});
}
bool CMapController::StartUpFlight(const vec3d& from, const vec3d& to) {
    Z48_UNBUILT({});
}
bool CMapController::StartRouteFlyOver(std::span<const vec2d> points, int32_t length, float endAltitude,
                                       const TCameraAngles& endAngles) {
    Z48_UNBUILT({});
}
bool CMapController::StartRouteAnimation(int32_t id, int32_t duration, int32_t minFrames) {
    Z48_UNBUILT({});
}
void CMapController::SetRectFlight(bool on, const recti& rect, const vec2i& pixel) {
    Z48_UNBUILT();
}
bool CMapController::UpdateAnimation(bool finishNow) {
    Z48_UNBUILT({});
}
void CMapController::AbortAnimation() {
    Z48_UNBUILT();
}
void CMapController::StepHeading(int32_t sign) {
    Z48_UNBUILT();
}
void CMapController::StepTurn(int32_t sign) {
    Z48_UNBUILT();
}
void CMapController::StepPitch(int32_t sign) {
    Z48_UNBUILT();
}
void CMapController::EndAnimation(bool completed) {
    Z48_UNBUILT();
}
bool CVisibleArea::Compute(const C3DCamera& camera, int32_t horizonLimit) {
    Z48_UNBUILT({});
}
recti CVisibleArea::GetClippedBox() const {
    Z48_UNBUILT({});
}
std::span<const vec2i> CVisibleArea::GetActivePolygon() const {
    Z48_UNBUILT({});
}
bool CVisibleArea::IsRectVisible(recti rect) const {
    Z48_UNBUILT({});
}
bool CVisibleArea::IsPointVisible(const vec2i& point) const {
    Z48_UNBUILT({});
}
bool CVisibleArea::IsRectInside(const recti& rect) const {
    Z48_UNBUILT({});
}
bool CVisibleArea::IsSegmentVisible(const vec2i& a, const vec2i& b) const {
    Z48_UNBUILT({});
}
bool CVisibleArea::IsRectTouchingArea(const recti& rect) const {
    Z48_UNBUILT({});
}
int32_t CVisibleArea::ShiftRectForWrap(recti& rect, const recti& range) {
    Z48_UNBUILT({});
}
uint32_t CTileDisplayController::GetTileLevel(const C3DCamera& camera, const CMapBaseValues* map) {
    Z48_UNBUILT({});
}
bool CTileDisplayController::SetFullDetail(bool full) {
    Z48_UNBUILT({});
}
void CTileDisplayController::Compute(const C3DCamera& camera, const CVisibleArea& area, const CMapBaseValues* map) {
    Z48_UNBUILT();
}
void CCameraAnimation::Prepare(const TAnimationSettings& settings, double longitudeScale) {
    Z48_UNBUILT();
}
void CCameraAnimation::BuildFlight(const TCameraPose& from, const vec3d& leaving, const TCameraPose& to,
                                   const vec3d& arriving) {
    Z48_UNBUILT();
}
void CCameraAnimation::FlyTo(const TCameraPose& from, const TCameraPose& to) {
    Z48_UNBUILT();
}
void CCameraAnimation::FlyFromAbove(const TCameraPose& from, const TCameraPose& to) {
    Z48_UNBUILT();
}
void CCameraAnimation::MoveTo(const TCameraPose& from, const TCameraPose& to) {
    Z48_UNBUILT();
}
void CCameraAnimation::ZoomTo(const TCameraPose& from, const TCameraPose& to) {
    Z48_UNBUILT();
}
void CCameraAnimation::Orbit(const TCameraPose& from, double angle, bool ease) {
    Z48_UNBUILT();
}
void CCameraAnimation::RotateAroundTarget(const TCameraPose& from, const TCameraAngles& to) {
    Z48_UNBUILT();
}
bool CCameraAnimation::FlyOverRoute(const TRouteFlyOver& route) {
    Z48_UNBUILT({});
}
void CCameraAnimation::BuildTimer() {
    Z48_UNBUILT();
}
void CCameraAnimation::Start() {
    Z48_UNBUILT();
}
void CCameraAnimation::Reset() {
    Z48_UNBUILT();
}
float CCameraAnimation::GetProgress() const {
    Z48_UNBUILT({});
}
float ZoomLevels::GetAltitude(int32_t) {
    Z48_UNBUILT(0);
}
