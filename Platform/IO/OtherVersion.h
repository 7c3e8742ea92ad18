// Files of the engine's own that only another version of it reads. After a failed update that is the one which comes
// again: it has to find them as they were, so this one keeps its own beside them.
#pragma once

#include "Platform/Text/DString.h"

// Whether this thread's last error was that a file has another version.
bool z48IsOfOtherVersion();
// "pins_4.lmk" for "pins.lmk" and version 4.
z48PWString z48GetPathOfVersion(z48PWTextRef path, uint32_t version);
