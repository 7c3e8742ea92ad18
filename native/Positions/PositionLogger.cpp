/*
 * Appends each fix as a line of 15 fields in the layout that PositionLogPlayer reads, with times
 * in seconds since the first fix logged.
 */
#include "native/Positions/PositionLogger.h"

#include <array>
#include <charconv>
#include <fstream>

#include "native/Util.h"

namespace {

// Java may have set a locale whose numbers look otherwise.
void Add(std::string& line, double value, int digits) {
    // The largest double has 309 digits before the point, so sign, point and decimals fit as well.
    std::array<char, 400> text;
    const auto end = std::to_chars(text.begin(), text.end(), value, std::chars_format::fixed, digits).ptr;
    line.append(text.data(), end).push_back('\t');
}

}  // namespace

void PositionLogger::LogGpsPosition(const TGpsFix& fix) {
    // Opening with ios::in doesn't create the file, so fixes are logged only if it already exists.
    std::fstream file(Util::GetStoragePath(Util::TStoragePathType::Engine, "gps_record_w.txt"),
                      std::ios::in | std::ios::out | std::ios::ate);
    if (!file) return;
    if (!m_start) m_start = fix.fixTime;
    std::string line = "0\t0.000000\t";
    Add(line, static_cast<double>(fix.fixTime) / 1000 - static_cast<double>(*m_start) / 1000, 6);
    Add(line, fix.accuracy, 4);
    Add(line, fix.latitude, 6);
    Add(line, fix.longitude, 6);
    for (const double value : {fix.accuracy, fix.altitude, fix.bearing, fix.speed}) Add(line, value, 4);
    file << line << "-1\t-1\t-1\t-1\t-1\n";
}
