// A sound that is a range of a stream, which has to outlive it.
#pragma once

#include "Platform/Api/SoundSource.h"
#include "Platform/IO/StreamBase.h"

class CStreamWindow final : public z48Api::ISoundSource {
public:
    CStreamWindow(EKind kind, z48PStream& stream, uint32_t offset, uint32_t length)
        : ISoundSource(kind), m_stream(stream), m_offset(offset), m_length(length) {}

    int32_t Read(void* buffer, uint32_t count) override;
    int32_t Seek(int32_t offset, int32_t origin) override;
    int32_t Tell() override { return static_cast<int32_t>(m_position); }

private:
    z48PStream& m_stream;
    uint32_t m_offset;
    uint32_t m_length;
    uint32_t m_position = 0;
};
