// serve_store FILE: a content store that sells what lies on the sample card, for the Java host. It writes its
// certificate into the file and its address to standard output, and ends with standard input.
#include <cstdio>

#include "tests/support/store/StoreServer.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: serve_store FILE\n");
        return 2;
    }
    StoreServer store;
    store.WriteCertificate(arguments[1]);
    std::printf("%s\n", store.GetHost().c_str());
    std::fflush(stdout);
    while (std::getchar() != EOF) {
    }
    std::printf("%s\n", store.TakeRequests().c_str());
}
