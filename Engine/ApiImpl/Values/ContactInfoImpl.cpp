#include "Engine/ApiImpl/Values/ContactInfoImpl.h"

#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CContactInfoImpl::Assign(const IContactInfo& other) {
    if (&other == this) return KNoError;
    Clear();
    for (int32_t i = 0; i < other.GetCount(); ++i) {
        if (const EApiResult code = Add(other.GetType(i), other.GetValue(i), other.GetLabel(i))) return code;
    }
    return KNoError;
}

auto CContactInfoImpl::Find(int32_t index) const -> const TField* {
    const bool has = Z48_ASSERT_AS(index >= 0 && index < GetCount(), "(unsigned)index<m_fields.size()");
    return has ? &m_fields[static_cast<size_t>(index)] : nullptr;
}

int32_t CContactInfoImpl::GetType(int32_t index) const {
    const TField* field = Find(index);
    return field ? field->type : Telephone;
}

const CStringImpl& CContactInfoImpl::GetLabel(int32_t index) const {
    const TField* field = Find(index);
    return field ? field->label : NoText();
}

const CStringImpl& CContactInfoImpl::GetValue(int32_t index) const {
    const TField* field = Find(index);
    return field ? field->value : NoText();
}

EApiResult CContactInfoImpl::TField::Set(int32_t newType, const IString& newValue, const IString& newLabel) {
    type = newType;
    const EApiResult code = value.Assign(newValue);
    return code ? code : label.Assign(newLabel);
}

EApiResult CContactInfoImpl::Add(int32_t type, const IString& value, const IString& label) {
    try {
        TField field;
        if (const EApiResult code = field.Set(type, value, label)) return code;
        m_fields.push_back(std::move(field));
        return KNoError;
    } catch (const std::bad_alloc&) {
        return KOutOfMemory;
    }
}

EApiResult CContactInfoImpl::Set(int32_t index, int32_t type, const IString& value, const IString& label) {
    if (!Z48_ASSERT_AS(index >= 0 && index < GetCount(), "(unsigned)index < m_fields.size()")) return KOutOfRange;
    return m_fields[static_cast<size_t>(index)].Set(type, value, label);
}

EApiResult CContactInfoImpl::Remove(int32_t index) {
    if (index < 0 || index >= GetCount()) return KOutOfRange;
    m_fields.erase(m_fields.begin() + index);
    return KNoError;
}

size_t CContactInfoImpl::GetMemorySize() const {
    size_t size = m_fields.size() * sizeof(TField);
    for (const TField& field : m_fields) {
        size += field.label.Text().GetBufferSizeBytes() + field.value.Text().GetBufferSizeBytes();
    }
    return size;
}

bool CContactInfoImpl::ReadFromStream(z48PStream& stream) {
    Clear();
    uint32_t count;
    if (!ReadCompactInt(stream, count, false)) return false;
    // Each entry takes at least a byte, so a wrong count ends with the stream.
    for (; count > 0; --count) {
        TField field;
        uint32_t type;
        if (!field.label.ReadFromStream(stream) || !field.value.ReadFromStream(stream) ||
            !ReadCompactInt(stream, type, false) || Add(static_cast<int32_t>(type), field.value, field.label)) {
            return false;
        }
    }
    return true;
}

bool CContactInfoImpl::WriteToStream(z48PStream& stream) const {
    return WriteCompactInt(stream, static_cast<uint32_t>(m_fields.size()), false) &&
           std::all_of(m_fields.begin(), m_fields.end(), [&](const TField& field) {
               return field.label.WriteToStream(stream) && field.value.WriteToStream(stream) &&
                      WriteCompactInt(stream, static_cast<uint32_t>(field.type), false);
           });
}

}  // namespace z48ApiImpl
