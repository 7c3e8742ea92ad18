// A path as the system's calls take it.
//
// It needs no memory, so that whatever clears up can name its files. One that is longer than the system allows is
// empty, which no call accepts.
#pragma once

#include <limits.h>

#include "Platform/Text/SString.h"

class z48PSystemPath : public z48PAText<PATH_MAX> {
public:
    explicit z48PSystemPath(z48PWTextRef path);
};
