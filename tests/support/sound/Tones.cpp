/*
 * Turns TONES_FILE into one string that callers share by reference.
 */
#include "tests/support/sound/Tones.h"

const std::string& GetTonesPath() {
    static const std::string path = TONES_FILE;
    return path;
}
