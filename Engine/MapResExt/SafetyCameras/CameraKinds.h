// What sorts of safety cameras there are, by the numbers that camera files have for them.
#pragma once

#include <functional>

#include "Platform/Text/DString.h"

// Of the icon database.
int32_t GetCategIconId(int32_t kind);
// In the language of the texts, which the function finds by their numbers; null for one that is missing.
z48PWString GetCameraKindName(int32_t kind, const std::function<const char16_t*(int32_t)>& findText);
