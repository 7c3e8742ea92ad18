/*
 * Turns locations, sensor readings and marks into text sentences and appends them to one file in
 * batches. The Add methods build a body, mostly with TSentence, and pass it to AddSentence, which
 * frames it and collects it in m_text. AddFix alone advances m_fixes; once that reaches the batch
 * size, the sentence in hand makes AddSentence call FlushData. Init creates the file, FlushData
 * opens it anew by its path for each batch, and the destructor writes what is left.
 */
#include "Engine/Navigation/GPSLogGenerator.h"

#include <array>
#include <cmath>
#include <cstdarg>

#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Text/SString.h"

using Z48::TAdvancedLocation;

namespace {

// Counted by AddFix alone: other sentences can pile up without limit until fixes, an explicit
// FlushData or the destructor write them.
constexpr int32_t kFixesInBatch = 300;
// Tested only when the file can't be opened, so the text may grow past it between two attempts.
constexpr int32_t kMostText = 1 << 20;  // about ten batches

// What stands between "$" and "*".
class TSentence {
public:
    // The hidden this is argument 1 for the attribute, hence 2 for the format and 3 for the
    // values. Strings of open length go through AddText, not through this fixed buffer.
    __attribute__((format(printf, 2, 3))) TSentence& Add(const char* format, ...) {
        z48PAText<128> part;
        va_list args;
        va_start(args, format);
        part.FormatV(format, args);
        va_end(args);
        m_text.Append(part);
        return *this;
    }
    TSentence& AddText(z48PATextRef text) {
        m_text.Append(text);
        return *this;
    }
    // Without a comma at the end, unlike AddDate and the angles: 13:05:09 and 42 ms give
    // "130509.042".
    TSentence& AddTime(z48PTime time) {
        const z48PSystemTime fields = time.GetSystemTime();
        return Add("%.2d%.2d%.2d.%.3d", fields.hour, fields.minute, fields.second, fields.millisecond);
    }
    TSentence& AddDate(z48PTime time) {
        const z48PSystemTime fields = time.GetSystemTime();
        return Add("%.2d%.2d%.2d,", fields.day, fields.month, fields.year % 100);
    }
    // The sign goes into the letter alone; 0 counts as north, and as east below.
    TSentence& AddLatitude(double degrees) { return AddAngle(degrees, 2, degrees < 0 ? 'S' : 'N'); }
    TSentence& AddLongitude(double degrees) { return AddAngle(degrees, 3, degrees < 0 ? 'W' : 'E'); }
    TSentence& AddPlace(const TAdvancedLocation& location) {
        return AddLatitude(location.latitude).AddLongitude(location.longitude);
    }

    const z48PAString& GetText() const { return m_text; }

private:
    // Whole degrees and minutes.
    TSentence& AddAngle(double degrees, int32_t digits, char side) {
        // Cut, not rounded, so that the minutes stay below 60 and the fraction within four digits.
        // A longitude of -13.2578125 has 15.46875 minutes and becomes "01315.4687,W,".
        const double size = std::abs(degrees), minutes = (size - std::trunc(size)) * 60;
        return Add("%.*d%.2d.%.4d,%c,", digits, static_cast<int32_t>(size), static_cast<int32_t>(minutes),
                   static_cast<int32_t>((minutes - std::trunc(minutes)) * 10000), side);
    }

    z48PAString m_text;
};

}  // namespace

// The limits lie a little above 90 and 180, so that a pole or the date line passes in spite of
// rounding. NaN fails both comparisons.
bool IsLoggable(const TAdvancedLocation& location) {
    return location.isValid && std::abs(location.latitude) < 90.000001 && std::abs(location.longitude) < 180.000001;
}

z48PWString GPSLogGenerator::MakePath(z48PWTextRef prefix) {
    // The name is exact to the second: two calls within one second give the same path.
    const z48PSystemTime now = z48PTime::GetCurrentLocalTime().GetSystemTime();
    z48PAText<40> name;
    name.Format("%.4d.%.2d.%.2d_%.2d.%.2d.%.2d.txt", now.year, now.month, now.day, now.hour, now.minute, now.second);
    z48PWString path;
    z48PSystem::GetAppResBasePath(path, z48PSystem::Secondary);
    return path + prefix + z48PWString(name);
}

GPSLogGenerator::GPSLogGenerator(z48PWTextRef path) : m_path(path) {}

GPSLogGenerator::~GPSLogGenerator() {
    // Writes what has come since the last batch. Nobody is left to hear the result.
    z48PTryStep([this] {
        if (!m_text.IsEmpty()) FlushData();
    });
}

bool GPSLogGenerator::Init() {
    return Z48_LOG_UNLESS(z48PBinFile(m_path, z48PBinFile::Create).IsOpen(), "Failed to create GPSLog file!");
}

bool GPSLogGenerator::AddSentence(z48PATextRef body) {
    uint8_t checksum = 0;
    // The checksum covers the body without "$" and "*". For "AB" it is 0x41 ^ 0x42 = 0x03, and the
    // line reads "$AB*03".
    for (const char unit : body.View()) checksum ^= static_cast<uint8_t>(unit);
    z48PAText<8> end;
    end.Format("*%.2x\r\n", checksum);
    m_text.Append("$").Append(body).Append(end);
    // The sentence is already in m_text here, so false need not mean that it is lost: if the file
    // could not be opened it usually waits for the next attempt.
    return m_fixes < kFixesInBatch || FlushData();
}

bool GPSLogGenerator::FlushData() {
    // Reset before the attempt, so that after a failure the next one comes a whole batch later and
    // not with every sentence.
    m_fixes = 0;
    z48PBinFile file(m_path, z48PBinFile::Append);
    if (!Z48_LOG_UNLESS(file.IsOpen(), "Failed to open GPSLogFile!")) {
        // Text up to the limit is kept and goes out with a later batch; beyond it, all of it is
        // dropped at once.
        if (m_text.GetLength() > kMostText) m_text.Clear();
        return false;
    }
    const bool isWritten = file.WriteText(m_text);
    m_text.Clear();  // a part of it may be there
    // Close stands first so that it is called after a failed write too.
    return Z48_LOG_UNLESS(file.Close() && isWritten, "Failed to write to GPSLogFile!");
}

// --- The sentences

bool GPSLogGenerator::AddFix(z48PTime time, const TAdvancedLocation& location) {
    constexpr float kMetresPerSecond = 0.514444f;  // a knot
    // Counted before the place is tested, so that fixes without a place move the batch on as well.
    ++m_fixes;
    if (!IsLoggable(location)) return AddSentence("GPRMC,,V,,,,,,,,,,N");
    TSentence sentence;
    sentence.AddText("GPRMC,").AddTime(time).AddText(",A,").AddPlace(location);
    // Metres per second become knots: 10 gives "19.4". The comma follows even without a speed, so
    // that later fields keep their position.
    if (location.hasSpeed) sentence.Add("%.1f", static_cast<double>(location.speed / kMetresPerSecond));
    sentence.AddText(",");
    // Padded to five characters: 7.5 becomes "007.5".
    if (location.hasCourse) sentence.Add("%05.1f", static_cast<double>(location.course));
    return AddSentence(sentence.AddText(",").AddDate(time).AddText(",").GetText());
}

bool GPSLogGenerator::AddFixQuality(z48PTime time, const TAdvancedLocation& location) {
    constexpr float kMetresPerDilution = 3.8f;
    if (!IsLoggable(location)) return AddSentence("GPGGA,,,,,,0,,,,,,,,");
    const float accuracy = location.horizontalAccuracy;
    TSentence sentence;
    sentence.AddText("GPGGA,").AddTime(time).AddText(",").AddPlace(location);
    // The accuracy in metres is turned into a dilution: 7.6 gives "2.0". A negative accuracy is
    // written as "-1.0".
    sentence.Add("1,%.2d,%.1f,%.1f,M,,,,0000", location.satellitesUsed,
                 static_cast<double>(accuracy >= 0 ? accuracy / kMetresPerDilution : -1),
                 static_cast<double>(location.altitude));
    return AddSentence(sentence.GetText());
}

bool GPSLogGenerator::AddPositionKind(const TAdvancedLocation& location) {
    static constexpr std::array kNames = {"Satellite", "NetworkCellId", "NetworkWifi", "Emulator", "Turn"};
    if (!IsLoggable(location)) return true;
    const auto kind = static_cast<size_t>(location.kind);
    // The names are picked by the number of the kind, so their order must follow it. The cast
    // makes a negative number huge, which ends up here too.
    if (kind >= kNames.size()) return AddSentence("TYPE Unknown");
    TSentence sentence;
    sentence.Add("TYPE New %s,", kNames[kind]).AddTime(z48PTime::GetCurrentTime()).AddText("================");
    return AddSentence(sentence.GetText());
}

bool GPSLogGenerator::AddDrawingMark(const TAdvancedLocation& location, bool withPosition) {
    if (!IsLoggable(location)) return true;
    TSentence sentence;
    sentence.AddText(withPosition ? "TYPE LOCATION PROCESSED - " : "TYPE DRAWING OPERATION - ");
    sentence.AddTime(z48PTime::GetCurrentTime()).AddText(",");
    if (withPosition) {
        sentence.AddText("Lat ").AddLatitude(location.latitude).AddText("Long ").AddLongitude(location.longitude);
        // As it comes, in metres per second, while AddFix writes knots.
        sentence.Add("Speed %.1f,", static_cast<double>(location.speed));
    }
    return AddSentence(sentence.GetText());
}

bool GPSLogGenerator::AddAcceleration(const TAdvancedLocation& location) {
    const auto [x, y, z] = location.acceleration;
    TSentence sentence;
    // The reading has a time of its own and needs no place, so IsLoggable is not asked.
    sentence.AddText("ACC,").AddTime(location.accelerationTime).AddText(",").AddDate(location.accelerationTime);
    return AddSentence(sentence.Add("%.4f,%.4f,%.4f", x, y, z).GetText());
}

bool GPSLogGenerator::AddCompass(z48PTime time, int32_t x, int32_t y, int16_t z) {
    TSentence sentence;
    sentence.AddText("COMPASS,").AddTime(time).AddText(",");
    return AddSentence(sentence.Add("%d,%d,%d", x, y, z).GetText());
}

bool GPSLogGenerator::AddHeader(z48PTime time, z48PATextRef map, z48PWTextRef from, z48PWTextRef to) {
    const z48PSystemTime date = time.GetSystemTime();
    TSentence first, second;
    first.AddText("Z48LOG,generated by ZORVA48 Navigator during simulation on ");
    first.Add("%.2d.%.2d.%.4d ", date.day, date.month, date.year);
    second.AddText("Z48MAP, ").AddText(map).AddText(", from ").AddText(z48PAString(from));
    second.AddText(" to ").AddText(z48PAString(to)).AddText(" ");
    // The second sentence is not added if the first one was due to be written and failed.
    return AddSentence(first.GetText()) && AddSentence(second.GetText());
}
