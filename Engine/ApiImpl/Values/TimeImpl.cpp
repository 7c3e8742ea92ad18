/*
 * Changes a time by its calendar fields and carries it through a stream as those fields. The time
 * itself is kept as one value; fields exist only while a method takes it apart and puts it
 * together again.
 */
#include "Engine/ApiImpl/Values/TimeImpl.h"

#include "Platform/Core/Numbers.h"
#include "Platform/IO/CompactInt.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

// Reading and writing both walk this table, so they can't disagree on the order. Changing it makes
// streams written before unreadable.
constexpr int16_t z48PSystemTime::*kStreamOrder[] = {
    &z48PSystemTime::year,   &z48PSystemTime::month,  &z48PSystemTime::day,         &z48PSystemTime::hour,
    &z48PSystemTime::minute, &z48PSystemTime::second, &z48PSystemTime::millisecond,
};

}  // namespace

void CTimeImpl::Assign(const ITime& other) {
    m_time = z48PTime::FromFields(other.GetYear(), other.GetMonth(), other.GetDay(), other.GetHour(), other.GetMinute(),
                                  other.GetSecond(), other.GetMillisecond());
}

void CTimeImpl::SetField(int16_t z48PSystemTime::*field, int32_t value) {
    z48PSystemTime fields = m_time.GetSystemTime();
    // Too large a value stops at the limit of 16 bits instead of wrapping: 70000 becomes 32767,
    // not 4464.
    fields.*field = z48Saturate<int16_t>(value);
    m_time = z48PTime::FromSystemTime(fields);
}

bool CTimeImpl::ReadFromStream(z48PStream& stream) {
    z48PSystemTime fields;
    for (const auto field : kStreamOrder) {
        uint16_t value;
        if (!ReadCompactInt16(stream, value, false)) return false;
        fields.*field = static_cast<int16_t>(value);  // at most 15 bits
    }
    // Reached only when all seven fields have been read; until then they wait in a local.
    m_time = z48PTime::FromSystemTime(fields);
    return true;
}

// When a field fails, those before it are already in the stream.
bool CTimeImpl::WriteToStream(z48PStream& stream) const {
    const z48PSystemTime fields = m_time.GetSystemTime();
    for (const auto field : kStreamOrder) {
        // A negative field is too large for the form and fails.
        if (!WriteCompactInt16(stream, static_cast<uint32_t>(int32_t{fields.*field}), false)) return false;
    }
    return true;
}

}  // namespace z48ApiImpl
