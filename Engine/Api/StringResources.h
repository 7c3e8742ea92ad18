// Texts in the engine's current language.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class IStringResources {
public:
    static constexpr int32_t kExtensionId = 20100222;

    virtual ~IStringResources() = default;

    // Which text files fit the host: how many of its own texts they hold, and their checksum. 0 takes any. False when
    // the present file doesn't fit.
    virtual bool SetExpectedUiStrings(int32_t count, uint32_t checksum) = 0;
    // One of the host's own texts; ids above 1000000 are the engine's.
    virtual const char16_t* GetUiString(int32_t id) = 0;

    // Valid until the next call: in the current language, and in the language itself when its texts are installed.
    virtual const IString& GetLanguageName(const ILanguage& language) = 0;
    virtual const IString& GetLanguageDisplayName(const ILanguage& language) = 0;
};

}  // namespace z48Api
