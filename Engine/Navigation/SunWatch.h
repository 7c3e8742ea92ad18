// Notices when day and night change where the vehicle is. It looks once a minute. Engine thread only.
#pragma once

#include "Engine/ApiImpl/Values/AdvancedLocation.h"

class CSunWatch {
public:
    enum class EChange { None, Sunrise, Sunset };
    EChange Update(const Z48::TAdvancedLocation& fix);

private:
    bool m_isNight = false;
    int64_t m_lastLook = 0;  // of the steady clock; 0 before the first
};
