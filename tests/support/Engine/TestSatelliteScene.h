// The scene around satellite squares, with a map server that writes down what it is asked for. It has no view until a
// test lends it a controller, a renderer and a folder.
#pragma once

#include <vector>

#include "Engine/MapRes/WorldMap/Satellite/SatelliteScene.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteView.h"

class TestSatelliteScene final : public ISatelliteScene {
public:
    TSatelliteView* GetSatelliteView() const override { return controller ? &view : nullptr; }
    int32_t GetSatelliteMode() const override { return mode; }
    const CMapController& GetController() const override { return *controller; }
    CRenderer& GetRenderer() const override { return *renderer; }
    CTempTilesFolder& GetTilesFolder() const override { return *folder; }
    bool IsOnline() const override { return isOnline; }
    bool CanRequestSquares() const override { return isOnline; }
    bool SendSatelliteRequest(std::span<const TSatSquareId> squares) override {
        requests.emplace_back(squares.begin(), squares.end());
        return canSend;
    }
    void EndSatelliteReply() override { ++endedReplies; }

    const CMapController* controller = nullptr;
    CRenderer* renderer = nullptr;
    CTempTilesFolder* folder = nullptr;
    mutable TSatelliteView view;
    int32_t mode = SM_IMAGERY;
    bool isOnline = false;
    bool canSend = true;
    std::vector<std::vector<TSatSquareId>> requests;
    int32_t endedReplies = 0;
};
