// What Java is told of the way ahead, with every fix.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Api/Instruction.h"
#include "Engine/Api/Lane.h"
#include "native/Jni/TString.h"

struct TGuidanceValues {
    double speed = 0;  // metres a second
    int32_t leg = -1;
    int32_t instruction = -1;  // of the leg
    bool hasPosition = false;
    z48Api::TString nextRoad;
    z48Api::TString turnText;
    int32_t turnFamily = 0;
    int32_t turnIcon = -1;
    double toTurn = 0;  // metres, as the next two
    double toDestination = 0;
    double travelled = 0;
    int32_t secondsToDestination = 0;
    z48Api::TString currentStreet;
    std::vector<z48Api::Lane::TDirection> lanes;  // of one lane after another, with a mark behind each

    // Takes no memory where the last values have left enough: this happens in every frame.
    void Read(const z48Api::INavigationInstruction& from);

    bool operator==(const TGuidanceValues&) const = default;
};
