// The spoken message that guidance puts together: numbered sounds of the current voice, and free texts.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Text/TextRef.h"

struct TLanguageCode;

namespace z48Api {

class INavigationListener;
class IString;

namespace Audio {

class IPrompt {
public:
    virtual ~IPrompt() = default;

    // Only in text mode do free texts become part of the message.
    virtual bool IsTextMode() const = 0;
    virtual const TLanguageCode& GetLanguage() const = 0;

    virtual void Clear() = 0;
    virtual void AddSound(uint16_t id) = 0;
    virtual void AddSounds(std::span<const uint16_t> ids) = 0;
    virtual void AddText(z48PWTextRef text) = 0;

    // The ids up to 999 are sounds, the others stand for texts.
    virtual uint8_t GetCount() const = 0;
    virtual uint16_t GetId(int32_t index) const = 0;
    virtual const char16_t* GetText(int32_t index) const = 0;  // null for a sound
    virtual const IString& GetDisplayText() = 0;

    // Hands the message to the listener, which plays it.
    virtual void Play() = 0;
    // Whether there is a listener that can't play a message now.
    virtual bool IsBusy() const = 0;
    virtual void SetNavigationListener(INavigationListener* listener) = 0;
    virtual INavigationListener* GetNavigationListener() const = 0;
};

}  // namespace Audio
}  // namespace z48Api
