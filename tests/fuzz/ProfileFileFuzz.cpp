// Profile files, plain and masked.
#include "Platform/IO/ProfileFile.h"
#include "tests/fuzz/MemoryFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const MemoryFile file(data, size);
    z48PProfileFile profile{z48PWString(file.Path())};
    if (!profile.OpenRead()) return 0;
    z48PAString text;
    double number = 0;
    for (const char* section : {"", "A", "B"}) {
        profile.SetSection(section);
        // Takes the keys 0, 1, 3, 7, 15 and so on, so that a huge count costs few rounds.
        for (uint32_t i = 0; i < profile.CountKeys(); i = 2 * i + 1) {
            profile.GetKeyName(i, text);
            // The number is read first, because GetString puts the value where the key's name was.
            profile.GetDouble(text, number);
            profile.GetString(text, text);
        }
    }
    return 0;
}
