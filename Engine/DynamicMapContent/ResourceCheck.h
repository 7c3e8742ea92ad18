// Whether the engine can open a resource file that has come, see ResourceFiles.h. To be asked before it takes the place
// of another one: with an error page there the engine might never start again.
#pragma once

#include "Platform/Text/StringBaseW.h"

// The name tells what the file at the path is meant to be.
bool CanOpenResource(z48PWTextRef name, z48PWTextRef path);
