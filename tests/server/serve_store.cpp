// serve_store FILE [piece=BYTES] [delay=MS]: a content store that sells what lies on the sample card, for the Java
// host. It writes its certificate into the file and its address to standard output, and ends with standard input.
// Content comes in pieces of that size, each after the delay.
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "tests/support/TempFolder.h"
#include "tests/support/card/ReadyCard.h"
#include "tests/support/store/StoreServer.h"

int main(int count, char** arguments) {
    if (count < 2) {
        std::fprintf(stderr, "usage: serve_store FILE [piece=BYTES] [delay=MS]\n");
        return 2;
    }
    StoreServer store;
    size_t piece = 0;
    std::chrono::milliseconds delay = {};
    for (int i = 2; i < count; ++i) {
        const std::string_view argument = arguments[i];
        const size_t value = std::strtoul(arguments[i] + argument.find('=') + 1, nullptr, 10);
        if (argument.starts_with("piece=")) piece = value;
        if (argument.starts_with("delay=")) delay = std::chrono::milliseconds(value);
    }
    store.SetPace(piece, delay);
    StoreProduct town = store.Get(StoreServer::kMap);
    town.preview = ReadFile(GetSampleCardPath("Data/kvo/wendmark.png"));
    store.Sell(town);
    store.Sell({.id = 51,
                .folder = 9,  // the catalogue of buildings
                .type = 11,
                .name = "Buildings",
                .fileName = "Wallern.buildings",
                .record = " srv_map_zone_id=41207"});  // the town's map

    store.WriteCertificate(arguments[1]);
    std::printf("%s\n", store.GetHost().c_str());
    std::fflush(stdout);
    while (std::getchar() != EOF) {
    }
    std::printf("%s\n", store.TakeRequests().c_str());
}
