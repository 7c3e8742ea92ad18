// What a manoeuvre is called in the language of the user interface.
#pragma once

#include "Platform/Text/DString.h"

class C3DFile;
struct TPathSegment;

z48PWString GetTurnText(const TPathSegment& segment, const C3DFile& map);
