#include "Engine/Utils/Server/CommandLogRecord.h"

#include <algorithm>
#include <functional>
#include <numeric>

// Nobody keeps the frame: it lies in a buffer of the connection.
void CCommandLogRecord::Notify(const TFrame& frame, z48Api::ICommandLogObserver* observer) {
    if (!observer) return;
    m_frame = frame;
    for (size_t i = 0; i < m_times.size(); ++i) m_times[i].SetTime(frame.times[i]);
    const auto covered = frame.bytes.first(std::min<size_t>(frame.checksumLength, frame.bytes.size()));
    m_checksum = std::accumulate(covered.begin(), covered.end(), uint8_t{0}, std::bit_xor<uint8_t>());
    observer->OnCommand(*this);
    m_frame.bytes = {};
}
