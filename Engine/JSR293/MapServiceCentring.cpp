// How a map service brings a place or a route into view.
#include "Engine/JSR293/MapService.h"
#include "Platform/Unbuilt.h"

using namespace z48Api;

void CMapService::CenterOnCoordinates(const ICoordinates&, int32_t, const TScreenPoint&, TAnimation,
                                      IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::CenterOnCoordinatesOriented(const ICoordinates&, const double*, const double*, int32_t,
                                              const TScreenPoint&, TAnimation, IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::CenterOnArea(const IGeographicArea&, int32_t, const TScreenPoint&, TAnimation, IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::CenterOnAreaInRect(const IGeographicArea&, int32_t, const TRect&, TAnimation, IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::CenterOnRoute(const IRoute&, const TRect&, TAnimation, IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::ShowRouteInstruction(const IRouteInstruction*, int32_t, const TScreenPoint&, TAnimation,
                                       IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::StartRouteAnimation(const IRoute&, int32_t, IProgressListener*) {
    Z48_UNBUILT();
}
void CMapService::StopRouteAnimation() {
    Z48_UNBUILT();
}
bool CMapService::SetMapId(const vec2i&, int32_t) {
    Z48_UNBUILT(true);
}
