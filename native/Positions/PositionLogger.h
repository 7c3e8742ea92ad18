// Writes the phone's fixes down, so that a drive can be played again by PositionLogPlayer: a line for each, for as long
// as there is a file "gps_record_w.txt" in the engine's folder.
#pragma once

#include <optional>

#include "native/Positions/ExternalPosition.h"

class PositionLogger {
public:
    void LogGpsPosition(const TGpsFix& fix);

private:
    std::optional<int64_t> m_start;  // the time of the first fix
};
