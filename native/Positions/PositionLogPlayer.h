// Plays a recorded drive again: the fixes of the file "gps_record_r.txt" in the engine's folder, each when its time has
// come.
//
// A line has 15 fields with tabs between them. The first is the kind, of which some are left out; the third to the
// tenth are the time in seconds, accuracy, latitude, longitude, accuracy again, altitude, bearing and speed. Lines of
// these eight alone will do, too. Whatever else a line holds ends the file there.
#pragma once

#include <deque>
#include <functional>
#include <string_view>

#include "native/Positions/ExternalPosition.h"
#include "native/Timer.h"

class PositionLogPlayer : private Observer {
public:
    struct TRecord {
        double kind = 0;
        double time = 0;  // seconds
        TGpsFix fix;      // without its times
    };

    PositionLogPlayer(JNIEngine& engine, std::function<void(const TGpsFix&)> take);

    // From the beginning. False when the file isn't there or doesn't end well; the fixes before that are played.
    bool Start();
    bool IsPlaying() const { return !m_records.empty(); }

    // False when the line is none. A short one keeps the kind of the last.
    static bool ParsePositionData(std::string_view line, TRecord& record);

private:
    bool FillPositionDataSet();
    void Update() override;

    std::function<void(const TGpsFix&)> m_take;
    std::deque<TRecord> m_records;
    Timer m_timer;
};
