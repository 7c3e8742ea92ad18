/*
 * Puts the engine's wide string behind the API's string interface and moves it through streams as
 * UTF-8. Lack of memory in Assign comes back as a result code rather than an exception. In a
 * stream the byte count stands first, so writing converts the text before it sends anything, and
 * reading knows how much to fetch.
 */
#include "Platform/Text/StringImpl.h"

#include <new>

#include "Platform/Core/Assert.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Text/Folding.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CStringImpl::Assign(const char16_t* text, int32_t length) {
    if (length < 0) return KBadArgument;
    if (!text) {
        m_text.Clear();
        return KNoError;
    }
    try {
        m_text.AssignN(text, static_cast<uint32_t>(length));
        return KNoError;
    } catch (const std::bad_alloc&) {
        return KOutOfMemory;
    }
}

int32_t CStringImpl::CompareCaseInsensitive(const IString& other) const {
    const char16_t* text = other.GetData();
    Z48_ASSERT_AS(text != nullptr, "pszStr != NULL");
    return StrOps::CompareMappedNoCase(m_text, text);
}

bool CStringImpl::ReadFromStream(z48PStream& stream) {
    // Clearing first leaves the text empty on every early return.
    m_text.Clear();
    uint32_t length;
    if (!ReadCompactInt(stream, length, false)) return false;
    if (length == 0) return true;
    // Checked before the buffer is made, so a corrupt length beyond the rest of the stream
    // allocates nothing.
    if (length > stream.GetRemaining()) return false;
    z48PAString utf8;
    char* bytes = utf8.GetBuffer(length);
    if (!bytes || stream.Read(bytes, length) != length) return false;
    utf8.ReleaseBuffer(length);
    return m_text.AssignA(utf8);
}

bool CStringImpl::WriteToStream(z48PStream& stream) const {
    z48PAString utf8;
    return utf8.AssignW(m_text) && WriteCompactInt(stream, static_cast<uint32_t>(utf8.GetLength()), false) &&
           stream.WriteText(utf8);
}

const CStringImpl& NoText() {
    static const CStringImpl text;
    return text;
}

}  // namespace z48ApiImpl
