/*
 * Writes four texture files without content, going on after a failure but still reporting it.
 */
#include "tests/support/card/SampleCard.h"

bool WriteTextures(const std::string& folder) {
    bool written = true;
    for (const char* name : {"atm_128.stx", "earth.stx", "horz_d.stx", "horz_n.stx"}) {
        written &= WriteCardFile(folder + "/Data/Res/" + name, {});
    }
    return written;
}
