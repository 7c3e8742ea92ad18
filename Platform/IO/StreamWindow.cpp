/*
 * Presents a range of a shared stream with a position of its own, which counts from the start of
 * the range and is imposed on the stream again before a read.
 */
#include "Platform/IO/StreamWindow.h"

#include <algorithm>

#include "Platform/Api/ApiResult.h"

using namespace z48Api;

// Several windows may look into one stream.
int32_t CStreamWindow::Read(void* buffer, uint32_t count) {
    // The signed result keeps negative numbers for errors, so one read is capped at INT32_MAX; at
    // the end of the range it answers 0.
    count = std::min({count, m_length - m_position, static_cast<uint32_t>(INT32_MAX)});
    if (count == 0) return 0;
    const int64_t from = int64_t{m_offset} + m_position;
    if (m_stream.Tell() != from && !m_stream.Seek(from, z48PStream::Begin)) return KIoError;
    const uint32_t done = m_stream.Read(buffer, count);
    m_position += done;
    return static_cast<int32_t>(done);
}

int32_t CStreamWindow::Seek(int32_t offset, int32_t origin) {
    int64_t target = m_position;
    switch (origin) {
        case z48PStream::Begin:
            if (offset < 0) return KBadArgument;
            target = offset;
            break;
        case z48PStream::Current:
            target += offset;
            break;
        case z48PStream::End:
            if (offset > 0) return KIoError;
            target = int64_t{m_length} + offset;
            if (target < 0) return KBadArgument;
            break;
    }
    // The position may equal the length, where Read answers 0.
    if (target < 0 || target > m_length) return KOutOfRange;
    m_position = static_cast<uint32_t>(target);
    return m_stream.Seek(m_offset + target, z48PStream::Begin) ? KNoError : KIoError;
}
