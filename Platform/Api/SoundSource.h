// A range of bytes that a player decodes: a whole sound file, or a voice prompt inside a bundle.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Core/Z48Std.h"

namespace z48Api {

class ISoundSource : public z48PHeapObject {
public:
    enum class EKind : uint32_t { Ogg = 0, Mp3 = 1, Tts = 2 };
    // Answered by Read and Seek.
    static constexpr int32_t kNotOpen = -11;
    static constexpr int32_t kOutside = -15;

    explicit ISoundSource(EKind kind) : m_kind(kind) {}
    virtual ~ISoundSource() = default;

    // The bytes read, 0 at the end or a negative code.
    virtual int32_t Read(void* buffer, uint32_t count) = 0;
    // The origins of z48PStream. 0, or a code.
    virtual int32_t Seek(int32_t offset, int32_t origin) = 0;
    virtual int32_t Tell() = 0;
    EKind GetKind() const { return m_kind; }

private:
    EKind m_kind;
};

// What makes one message, in the order in which it is heard.
using TSoundSources = z48std::vector<std::unique_ptr<ISoundSource>>;

}  // namespace z48Api
