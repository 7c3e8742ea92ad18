// Bytes that the API hands out and takes back.
#pragma once

#include <cstring>

#include "Engine/Api/ByteBuffer.h"
#include "Platform/Core/Z48Std.h"

namespace z48ApiImpl {

class CByteBufferImpl final : public z48Api::IByteBuffer, public z48PHeapObject {
public:
    uint32_t GetSize() const override { return static_cast<uint32_t>(m_bytes.size()); }
    const uint8_t* GetData() const override { return m_bytes.empty() ? nullptr : m_bytes.data(); }

    z48Api::EApiResult Assign(const uint8_t* data, uint32_t size) override {
        if (!data) size = 0;
        const bool fits = z48std::TryResize(m_bytes, size);
        if (!fits) m_bytes.clear();
        if (!m_bytes.empty()) std::memmove(m_bytes.data(), data, size);  // may be a part of these
        return fits ? z48Api::KNoError : z48Api::KOutOfMemory;
    }
    z48Api::EApiResult AssignFrom(const z48Api::IByteBuffer& other) { return Assign(other.GetData(), other.GetSize()); }

    void Release() override { delete this; }

private:
    z48std::vector<uint8_t> m_bytes;
};

}  // namespace z48ApiImpl
