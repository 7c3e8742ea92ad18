#include "tests/support/card/SampleCard.h"

// Only the name so far: the start looks for the file.
bool WriteIconDatabase(const std::string& folder) {
    return WriteCardFile(folder + "/Data/Res/Icon.db", {});
}
