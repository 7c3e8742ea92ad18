// Bytes that one operation hands out and another takes back, such as the view of a map.
#pragma once

#include <cstdint>

#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IByteBuffer {
public:
    virtual ~IByteBuffer() = default;
    virtual uint32_t GetSize() const = 0;
    virtual const uint8_t* GetData() const = 0;  // null when empty
    // Copies the bytes. When there is no memory for them, the buffer is empty.
    virtual EApiResult Assign(const uint8_t* data, uint32_t size) = 0;
    virtual void Release() = 0;
};

}  // namespace z48Api
