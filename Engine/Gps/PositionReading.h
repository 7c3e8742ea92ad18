// What a position of the host tells the engine.
#pragma once

#include "Engine/Api/Forward.h"

namespace Z48 {
struct TAdvancedLocation;
}

// Sets all but compass and acceleration. A fix is valid when it lies on the earth and either its accuracy is known or
// enough satellites were used; numbers that are none count as unknown.
void SetFromPosition(Z48::TAdvancedLocation& location, const z48Api::IPosition& position);
