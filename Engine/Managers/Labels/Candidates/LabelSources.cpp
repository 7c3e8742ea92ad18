/*
 * Answers from the layers, the camera and the route whether a street's name or number may be
 * collected.
 */
#include "Engine/Managers/Labels/Candidates/LabelSources.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"

bool TLabelSources::IsStreetNameVisible(ELabelKind kind) const {
    uint32_t layer = GetKindInfo(kind).layer;
    if (IsRoadClassKind(kind) || kind == ELabelKind::Ferry) {
        CLayerMgr::GetRoadNameLayer(layer, layer);
    } else if (!IsRoadNumberKind(kind)) {
        return false;
    }
    // European and national numbers remain when streetNames is off, provided that their layer is
    // visible.
    const bool isMainNumber = IsKindIn(kind, ELabelKind::EuropeanNumber, ELabelKind::NationalNumber);
    return (streetNames || isMainNumber) && layers.GetLayerVisibility(ELayerGroup::eSymbols, layer);
}

bool TLabelSources::IsOnFollowedRoute(TTileId tile, const CLink& link) const {
    // Without a route from guidance the answer is no.
    return route && controller.IsFollowingPosition() && route->IsRoadLinkOnRoute(tile, link);
}
