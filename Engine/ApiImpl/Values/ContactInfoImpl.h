// The telephone numbers and web addresses of a place.
#pragma once

#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/Serializable.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CContactInfoImpl final : public z48Api::IContactInfo, public z48Api::ISerializable, public z48PHeapObject {
public:
    CContactInfoImpl() = default;
    CContactInfoImpl(const z48Api::IContactInfo& other) { ThrowIfOutOfMemory(Assign(other)); }

    [[nodiscard]] z48Api::EApiResult Assign(const z48Api::IContactInfo& other) override;

    // An index without an entry is logged. It reads as a telephone number without label and value.
    int32_t GetCount() const override { return static_cast<int32_t>(m_fields.size()); }
    int32_t GetType(int32_t index) const override;
    const CStringImpl& GetLabel(int32_t index) const override;
    const CStringImpl& GetValue(int32_t index) const override;

    [[nodiscard]] z48Api::EApiResult Add(int32_t type, const z48Api::IString& value,
                                         const z48Api::IString& label) override;
    [[nodiscard]] z48Api::EApiResult Set(int32_t index, int32_t type, const z48Api::IString& value,
                                         const z48Api::IString& label) override;
    z48Api::EApiResult Remove(int32_t index) override;
    void Clear() override { m_fields.clear(); }

    void Add(int32_t type, z48PWTextRef value, z48PWTextRef label) {
        ThrowIfOutOfMemory(Add(type, CStringImpl(value), CStringImpl(label)));
    }
    void Set(int32_t index, int32_t type, z48PWTextRef value, z48PWTextRef label) {
        ThrowIfOutOfMemory(Set(index, type, CStringImpl(value), CStringImpl(label)));
    }

    // Bytes that the entries take.
    size_t GetMemorySize() const;

    // The number of entries, then label, value and type of each. Texts as CStringImpl writes them, numbers as compact
    // integers.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    struct TField {
        z48Api::EApiResult Set(int32_t newType, const z48Api::IString& newValue, const z48Api::IString& newLabel);

        CStringImpl label;
        CStringImpl value;
        int32_t type = Telephone;
    };

    const TField* Find(int32_t index) const;

    z48std::vector<TField> m_fields;
};

}  // namespace z48ApiImpl
