// The engine's texts as the threads of route calculation, positioning and the search read them.
#pragma once

#include <cstdint>

#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

class IUIString {
public:
    virtual ~IUIString() = default;
    // A copy, since another language may be loaded meanwhile. Placeholders in it are filled by z48FillPlaceholders.
    virtual z48PWString GetText(int32_t id) const = 0;
    virtual TLanguageCode GetLanguage() const = 0;
};
