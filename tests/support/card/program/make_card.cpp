// make_card FOLDER: writes the sample storage card into a folder.
#include <cstdio>
#include <filesystem>

#include "Platform/Platform.h"
#include "tests/support/card/SampleCard.h"

// Answers 2 for wrong arguments, 1 if a part of the card could not be written and 0 otherwise. The
// folder is made first, and the platform runs only around the writing.
int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_card FOLDER\n");
        return 2;
    }
    std::filesystem::create_directories(arguments[1]);
    z48Platform::Init();
    const std::string failed = WriteSampleCard(arguments[1]);
    z48Platform::Done();
    if (!failed.empty()) std::fprintf(stderr, "make_card: can't write the %s\n", failed.c_str());
    return failed.empty() ? 0 : 1;
}
