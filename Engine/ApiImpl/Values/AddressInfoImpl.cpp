#include "Engine/ApiImpl/Values/AddressInfoImpl.h"

#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

void CAddressInfoImpl::Assign(const IAddressInfo& other) {
    for (int32_t i = 0; i < FieldCount; ++i) SetField(TextOf(other.GetField(i)), i);
}

void CAddressInfoImpl::Clear() {
    for (CStringImpl& field : m_fields) field.Text().Clear();
}

void CAddressInfoImpl::Trim() {
    // With the marks that set the direction of writing.
    constexpr char16_t kBlanks[] = u"\r \n\t\u200E\u200F";
    for (CStringImpl& field : m_fields) {
        field.Text().TrimRightCharSet(kBlanks);
        field.Text().TrimLeftCharSet(kBlanks);
    }
}

size_t CAddressInfoImpl::GetMemorySize() const {
    size_t size = 0;
    for (const CStringImpl& field : m_fields) size += field.Text().GetBufferSizeBytes();
    return size;
}

bool CAddressInfoImpl::ReadFromStream(z48PStream& stream) {
    return std::all_of(m_fields.begin(), m_fields.end(),
                       [&](CStringImpl& field) { return field.ReadFromStream(stream); });
}

bool CAddressInfoImpl::WriteToStream(z48PStream& stream) const {
    return std::all_of(m_fields.begin(), m_fields.end(),
                       [&](const CStringImpl& field) { return field.WriteToStream(stream); });
}

}  // namespace z48ApiImpl
