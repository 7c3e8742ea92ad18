// serve_map [delay=MS] [piece=BYTES] [hangup=BYTES] [stall=BYTES]: a map server with the sample town, which
// calculates routes and searches, too. It writes its address to standard output and ends with standard input. Each line
// that it reads until then is about the traffic, and is answered:
//     LATITUDE LONGITUDE REACH SPEED TEXT    see TrafficReport
//     free                                   nothing of it is true any more
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <sstream>
#include <string_view>

#include "Platform/Core/Platform.h"
#include "tests/support/map/ServingEngine.h"

namespace {

std::optional<TrafficReport> ReadReport(const std::string& line) {
    std::istringstream words(line);
    double latitude = 0, longitude = 0;
    int32_t speed = 0;
    TrafficReport report;
    std::string text;
    if (!(words >> latitude >> longitude >> report.reach >> speed)) return {};
    std::getline(words >> std::ws, text);
    report.place = vec2i(vec2d(longitude * 100000, latitude * 100000));
    report.speedLeft = static_cast<uint8_t>(speed);
    report.text.assign(text.begin(), text.end());
    return report;
}

void ReadTraffic(MapServer& server) {
    std::vector<TrafficReport> reports;
    server.SetTraffic(reports);
    for (std::string line; std::getline(std::cin, line);) {
        const std::optional<TrafficReport> report = ReadReport(line);
        report ? reports.push_back(*report) : reports.clear();
        server.SetTraffic(reports);
        std::printf("%zu reports\n", reports.size());
        std::fflush(stdout);
    }
}

}  // namespace

int main(int count, char** arguments) {
    z48Platform::Init();
    {
        MapServer::Faults faults;
        for (int i = 1; i < count; ++i) {
            const std::string_view argument = arguments[i];
            const size_t equals = argument.find('=');
            const std::string_view name = argument.substr(0, equals);
            const size_t value = equals == argument.npos ? 0 : std::strtoul(arguments[i] + equals + 1, nullptr, 10);
            if (name == "delay") faults.delay = std::chrono::milliseconds(value);
            if (name == "piece") faults.pieceSize = value;
            if (name == "hangup") faults.hangUpAfter = value;
            if (name == "stall") faults.stallAfter = value;
        }
        MapServer server(GetSampleRegion());
        server.SetFaults(faults);
        ServingEngine engine(server);
        std::printf("%s\n", server.GetAddress().c_str());
        std::fflush(stdout);
        ReadTraffic(server);
        std::printf("%d round trips\n", server.GetRoundTrips());
    }
    z48Platform::Done();
}
