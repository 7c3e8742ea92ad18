// Languages as the host sees them: codes of two to four letters, languages made of such codes, and voices.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// The code of a language, a country or a script.
class ILanguageCode {
public:
    enum class EKind : int32_t { TwoLetters = 0, ThreeLetters = 1, FourLetters = 2 };

    virtual ~ILanguageCode() = default;
    virtual void Assign(const ILanguageCode& other) = 0;

    // The code is empty when the text does not have two to four characters.
    virtual EApiResult SetText(const IString& text) = 0;
    virtual EApiResult SetText(const char* text, int32_t length) = 0;
    virtual const IString& GetText() const = 0;
    virtual const char* GetTextA() const = 0;

    // The letters as one number, the first in the lowest byte.
    virtual void SetCode(uint32_t code) = 0;
    virtual uint32_t GetCode() const = 0;

    virtual bool IsKind(EKind kind) const = 0;
};

class ILanguage {
public:
    virtual ~ILanguage() = default;
    virtual const IString& GetName() const = 0;
    virtual const ILanguageCode& GetLanguage() const = 0;
    virtual const ILanguageCode& GetRegion() const = 0;
    virtual const ILanguageCode& GetScript() const = 0;
    virtual int32_t GetVariant() const = 0;  // 0, 256 or 512
    virtual bool IsRightToLeft() const = 0;

    // "eng-USA-Latn-0"
    virtual const IString& ToText() const = 0;
    virtual const char* ToTextA() const = 0;

    virtual void Release() = 0;
};

// An installed voice for spoken guidance.
class IVoice {
public:
    virtual ~IVoice() = default;
    virtual const IString& GetName() const = 0;
    virtual const ILanguage& GetLanguage() const = 0;
    virtual const IString& GetFile() const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
