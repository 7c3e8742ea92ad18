#include "SearchSys/src/Navigation/Matching/Smoother.h"

#include "Platform/Core/Unbuilt.h"

bool CSmoother::Init(const TPartners&) {
    Z48_UNBUILT(true);
}
bool CSmoother::Process(TGpsPositionEx& out, TGpsPositionEx& in) {
    out = in;
    Z48_UNBUILT(true);
}
void CSmoother::UpdateFixRate() {
    Z48_UNBUILT();
}
void CSmoother::Reset() {
    Z48_UNBUILT();
}
void CSmoother::ResetMatching() {
    Z48_UNBUILT();
}
void CSmoother::RestartFromLastOutput(bool) {
    Z48_UNBUILT();
}
bool CSmoother::IsExtrapolating() const {
    Z48_UNBUILT(false);
}
bool CSmoother::IsMotionReliable() const {
    Z48_UNBUILT(false);
}
bool CSmoother::IsMatchDoubtful() const {
    Z48_UNBUILT(false);
}
bool CSmoother::TakeJumpFlag() {
    Z48_UNBUILT(false);
}
bool CSmoother::HasRouteSpline() const {
    Z48_UNBUILT(false);
}
bool CSmoother::TakeSplineUpdated() {
    Z48_UNBUILT(false);
}
bool CSmoother::IsRouteStraightAhead(uint32_t) const {
    Z48_UNBUILT(false);
}
bool CSmoother::StoreSplinePosition() {
    Z48_UNBUILT(false);
}
void CSmoother::ComputeFollowCarInfo(TFollowCar&) {
    Z48_UNBUILT();
}
void CSmoother::SetLookAheadTime(int32_t) {
    Z48_UNBUILT();
}
bool CSmoother::HasDisplayedHeadingChanged() {
    Z48_UNBUILT(false);
}
void CSmoother::StartViewDistanceRamp(float, float) {
    Z48_UNBUILT();
}
float CSmoother::StepViewDistanceRamp() {
    Z48_UNBUILT(0);
}
bool CSmoother::IsViewDistanceRampRunning() const {
    Z48_UNBUILT(false);
}
uint32_t CSmoother::GetChainCount(TChainType) const {
    Z48_UNBUILT(0);
}
std::optional<CSmoother::TBuffPoints> CSmoother::GetChainPts(TChainType, uint32_t) {
    Z48_UNBUILT({});
}
std::optional<CSmoother::TBuffPoints> CSmoother::GetSplinePts(uint32_t, const TReach&) {
    Z48_UNBUILT({});
}
bool CSmoother::IsPathLinkInSplineChain(uint32_t) const {
    Z48_UNBUILT(false);
}
uint32_t CSmoother::GetSplineState() const {
    Z48_UNBUILT(0);
}
