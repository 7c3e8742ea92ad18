// The other reply format of the engine's web services: pairs such as "ok id=7 name=\"Old Town\"", in one line.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

using z48PStringMap = z48std::map<z48PAString, z48PAString>;

// Adds the pairs of the text to the map; later ones replace earlier ones of the same key. Keys are lower-cased, and so
// are values that stand without quotes. A word before the first pair is passed over.
void ParseKeyValueText(z48PStringMap& pairs, z48PATextRef text, char pairSeparator = ' ', char keyValueSeparator = '=');

// Empty when the key is missing.
z48PAString GetMapValue(const z48PStringMap& pairs, z48PATextRef key);
