// Unpacks a chunk of a server's answer piece by piece, and hands on its records as they become whole.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/IO/ZLib.h"

class z48PStream;

// Takes the records of a chunk.
class IRecordSink {
public:
    // Answers how many bytes at the end belong to a record that is not there in full. They come again, with more.
    virtual size_t PartialLoad(std::span<const uint8_t> bytes) = 0;

protected:
    ~IRecordSink() = default;
};

// How many bytes of records an answer may have in all its chunks. Packed, a few kilobytes can hold any number.
inline constexpr uint32_t kMostServerBytes = 8 * 1024 * 1024;

class CInflateZip final : private IInflateBuffer {
public:
    // The chunk begins where the stream stands. Room is what the answer may still hold.
    CInflateZip(IRecordSink& owner, z48PStream& source, uint32_t length, uint32_t& room)
        : m_owner(owner), m_source(source), m_left(length), m_room(room) {}

    // For Load, which otherwise takes the usual ones. False when memory runs out.
    bool SetBufferSizes(size_t input, size_t output) { return m_input.Resize(input) && m_output.Resize(output); }
    // The stream stands behind the chunk afterwards. False for damaged data, for too many, for a record larger than the
    // buffer, and when the last record is not whole.
    bool Load();

private:
    bool ReadInput(bool& last) override;
    bool OutputBuffFilled(uint32_t count) override;
    const uint8_t* InputData() override { return m_input.GetData(); }
    uint32_t InputSize() override { return m_inputSize; }
    uint8_t* OutputData() override { return m_output.GetData() + m_carried; }
    uint32_t OutputSpace() override { return static_cast<uint32_t>(m_output.GetSize()) - m_carried; }

    IRecordSink& m_owner;
    z48PStream& m_source;
    uint32_t m_left;  // of the packed bytes
    uint32_t& m_room;
    CMemBuffer m_input;
    CMemBuffer m_output;
    uint32_t m_inputSize = 0;
    uint32_t m_carried = 0;  // bytes of a record that is not whole yet
};

// The records of a chunk, packed or not.
bool LoadServerChunk(IRecordSink& owner, z48PStream& source, int32_t length, bool isCompressed, uint32_t& room);
