// serve_map [delay=MS] [piece=BYTES] [hangup=BYTES] [stall=BYTES]: a map server with the sample town, for the Java
// host. It writes its address to standard output and ends with standard input.
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "Platform/Core/Platform.h"
#include "tests/support/map/MapServer.h"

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
        std::printf("%s\n", server.GetAddress().c_str());
        std::fflush(stdout);
        while (std::getchar() != EOF) {
        }
        std::printf("%d round trips\n", server.GetRoundTrips());
    }
    z48Platform::Done();
}
