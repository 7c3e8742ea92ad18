// The text type of the API. The engine and the host each have their own implementation, and every operation accepts
// both.
#pragma once

#include <cstdint>

#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IString {
public:
    virtual ~IString() = default;
    // KNoError, or KOutOfMemory with the old text kept. A text ends at its first zero, a null one is empty.
    [[nodiscard]] virtual EApiResult Assign(const IString& other) = 0;
    [[nodiscard]] virtual EApiResult Assign(const char16_t* text, int32_t length) = 0;
    // Never null, ends in a zero and is valid until the text changes.
    virtual const char16_t* GetData() const = 0;
    virtual int32_t GetLength() const = 0;
    // -1, 0 or 1
    virtual int32_t CompareCaseInsensitive(const IString& other) const = 0;
};

}  // namespace z48Api
