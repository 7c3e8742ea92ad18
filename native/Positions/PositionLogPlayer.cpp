/*
 * Reads a recorded drive into a queue and hands its fixes one by one to a callback. Start fills
 * the queue and sets off the timer; each Update takes the front record, starts the timer for the
 * gap to the next one and then passes the fix on. Once the queue is empty the timer isn't started
 * again.
 */
#include "native/Positions/PositionLogPlayer.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <fstream>

#include "native/JNIEngine.h"
#include "native/Util.h"

namespace {

constexpr size_t kShortLine = 8, kLongLine = 15;
using TFields = std::array<double, kLongLine>;

// How many there are; 0 when one of them is no number, or there are too many.
size_t ReadFields(std::string_view line, TFields& fields) {
    size_t count = 0;
    // The comparison includes the end, so a tab at the end of a line leaves an empty field, which
    // is no number and makes the line count as 0.
    for (size_t begin = 0; begin <= line.size(); ++count) {
        const size_t end = std::min(line.find('\t', begin), line.size());
        if (count == fields.size()) return 0;
        const std::from_chars_result result = std::from_chars(line.data() + begin, line.data() + end, fields[count]);
        // from_chars also accepts "inf" and "nan", which are refused here.
        if (result.ec != std::errc() || !std::isfinite(fields[count])) return 0;
        begin = end + 1;
    }
    return count;
}

}  // namespace

PositionLogPlayer::PositionLogPlayer(JNIEngine& engine, std::function<void(const TGpsFix&)> take)
    : m_take(std::move(take)), m_timer(engine) {
    m_timer.AddObserver(this);
    engine.AddTimer(m_timer);
}

bool PositionLogPlayer::ParsePositionData(std::string_view line, TRecord& record) {
    TFields fields;
    const size_t count = ReadFields(line, fields);
    if (count != kShortLine && count != kLongLine) return false;
    if (count == kLongLine) record.kind = fields[0];
    // In a long line the eight values begin at the third field, so value[1] is fields[3].
    const double* value = fields.data() + (count == kLongLine ? 2 : 0);
    record.time = value[0];
    record.fix.accuracy = value[1];
    record.fix.latitude = value[2];
    record.fix.longitude = value[3];
    record.fix.altitude = value[5];
    record.fix.bearing = value[6];
    record.fix.hasBearing = value[6] >= 0;
    record.fix.speed = value[7];
    record.fix.hasSpeed = value[7] >= 0;
    return true;
}

bool PositionLogPlayer::FillPositionDataSet() {
    constexpr size_t kLongestLine = 255;
    std::ifstream file(Util::GetStoragePath(Util::TStoragePathType::Engine, "gps_record_r.txt"));
    if (!file) return false;
    m_records.clear();
    TRecord record;
    for (std::array<char, kLongestLine + 1> line; file.getline(line.data(), line.size());) {
        if (!ParsePositionData(line.data(), record)) return false;
        const bool isLeftOut = record.kind == -1 || record.kind == 3 || record.kind == 4;
        if (!isLeftOut) m_records.push_back(record);
    }
    // A line of more than 255 characters makes getline fail before the end of the file, which
    // gives false here.
    return file.eof();
}

bool PositionLogPlayer::Start() {
    const bool isWhole = FillPositionDataSet();
    if (IsPlaying()) m_timer.Start(0);
    return isWhole;
}

void PositionLogPlayer::Update() {
    constexpr double kLongestPause = 3600;  // seconds
    if (m_records.empty()) return;
    TRecord record = m_records.front();
    m_records.pop_front();
    record.fix.satelliteTime = record.fix.fixTime = Util::GetLocalTime();
    // A clock that was set back doesn't end the drive.
    if (IsPlaying()) {
        // Times of 12.0 and 12.5 give 500 ms; a step back from 12.0 to 3.0 gives 0.
        const double pause = std::clamp(m_records.front().time - record.time, 0.0, kLongestPause);
        m_timer.Start(static_cast<int64_t>(pause * 1000));
    }
    // Comes last, so that a callback that calls Start finds its new queue and timer untouched
    // afterwards.
    m_take(record.fix);
}
