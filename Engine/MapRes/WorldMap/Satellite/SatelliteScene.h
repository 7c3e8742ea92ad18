// What the satellite squares ask of the scene that they belong to.
#pragma once

#include <span>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"

class CMapController;
class CRenderer;
class CTempTilesFolder;
struct TSatelliteView;

enum ESatelliteMode : int32_t { SM_TERRAIN = 1, SM_IMAGERY = 2, SM_ANY = SM_TERRAIN | SM_IMAGERY };

class ISatelliteScene {
public:
    // Their share of the active view; null without one. The next two are not asked then.
    virtual TSatelliteView* GetSatelliteView() const = 0;
    virtual int32_t GetSatelliteMode() const = 0;  // bits of ESatelliteMode
    virtual const CMapController& GetController() const = 0;

    virtual CRenderer& GetRenderer() const = 0;
    virtual CTempTilesFolder& GetTilesFolder() const = 0;

    // --- The map server

    virtual bool IsOnline() const = 0;
    virtual bool CanRequestSquares() const = 0;
    // False when the request was not sent.
    virtual bool SendSatelliteRequest(std::span<const TSatSquareId> squares) = 0;
    // Nobody wants the rest of the reply that is arriving.
    virtual void EndSatelliteReply() = 0;

protected:
    ~ISatelliteScene() = default;
};
