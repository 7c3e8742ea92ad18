// The signs of motorways: the names of exits, and numbers on a plate.
#pragma once

#include "Engine/Managers/Labels/Points/TwoLineName.h"

class CRoadSigns {
public:
    EPlacement DrawExitName(CLabelFrame& frame, const CLabel& label);
    EPlacement DrawFreewaySign(CLabelFrame& frame, const CLabel& label);

private:
    // These begin the label when the name has room below the symbol.
    static bool DrawShortExitName(CLabelFrame& frame, const CLabel& label, const vec2i& top, int32_t spacing);
    bool DrawLongExitName(CLabelFrame& frame, const CLabel& label, const vec2i& top);

    CTwoLineName m_twoLines;
    z48std::vector<char16_t> m_number;
};
