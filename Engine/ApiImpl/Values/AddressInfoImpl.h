// The address of a place.
#pragma once

#include <array>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/Serializable.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CAddressInfoImpl final : public z48Api::IAddressInfo, public z48Api::ISerializable, public z48PHeapObject {
public:
    CAddressInfoImpl() = default;
    CAddressInfoImpl(const z48Api::IAddressInfo& other) { Assign(other); }

    void Assign(const z48Api::IAddressInfo& other) override;
    const CStringImpl& GetField(int32_t index) const override {
        return Has(index) ? m_fields[static_cast<size_t>(index)] : NoText();
    }
    void SetField(const z48Api::IString& value, int32_t index) override {
        if (Has(index)) ThrowIfOutOfMemory(m_fields[static_cast<size_t>(index)].Assign(value));
    }
    void SetField(z48PWTextRef value, int32_t index) {
        if (Has(index)) m_fields[static_cast<size_t>(index)].Text().Assign(value);
    }
    void Clear() override;
    void Trim() override;

    // Bytes that the texts take.
    size_t GetMemorySize() const;

    // The fields in their order.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    static bool Has(int32_t index) { return index >= 0 && index < FieldCount; }

    std::array<CStringImpl, FieldCount> m_fields;
};

}  // namespace z48ApiImpl
