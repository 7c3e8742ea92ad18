// The named values that the store sends with its items. Each is kept as text, together with the kind that it has.
#pragma once

#include "Engine/Api/ExtrasItem.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

// One value as text plus its kind. The getters convert the text on demand and answer KNotFound
// when asked for another kind than the stored one.
class CExtrasParamValueImpl final : public z48Api::IExtrasParamValue {
    using EApiResult = z48Api::EApiResult;

public:
    // Kind None with an empty text; each typed getter answers KNotFound.
    CExtrasParamValueImpl() = default;
    explicit CExtrasParamValueImpl(bool value) : CExtrasParamValueImpl(EKind::Boolean, value ? u"1" : u"0") {}
    explicit CExtrasParamValueImpl(int32_t value);
    explicit CExtrasParamValueImpl(int64_t value);
    explicit CExtrasParamValueImpl(double value);
    // Taken as it is: no trimming, and "true" stays a String.
    explicit CExtrasParamValueImpl(const z48Api::IString& value)
        : CExtrasParamValueImpl(EKind::String, TextOf(value)) {}
    // The kind is what the text looks like.
    explicit CExtrasParamValueImpl(z48PWTextRef text);

    EKind GetKind() const override { return m_kind; }
    EApiResult GetBool(bool& value) const override;
    EApiResult GetInt(int32_t& value) const override;
    EApiResult GetInt64(int64_t& value) const override;
    EApiResult GetDouble(double& value) const override;
    EApiResult GetString(z48Api::IString& value) const override;

private:
    CExtrasParamValueImpl(EKind kind, z48PWTextRef text) : m_text(text), m_kind(kind) {}
    // Called after the getter has filled its output, so it only judges the kind.
    EApiResult Expect(EKind kind) const { return m_kind == kind ? z48Api::KNoError : z48Api::KNotFound; }

    z48PWString m_text;
    EKind m_kind = EKind::None;
};

// A list of entries with unique names in sorted order, so an index follows the names and not the
// order of setting. Adding or removing a name shifts the indices behind it.
class CExtrasParamsImpl final : public z48Api::IExtrasParams, public z48PHeapObject {
    using EApiResult = z48Api::EApiResult;
    using IString = z48Api::IString;

public:
    int32_t GetCount() const override { return static_cast<int32_t>(m_entries.size()); }
    const CStringImpl* GetNameAt(int32_t index) const override;
    // Points into the entries, like GetNameAt: good only until an entry is added or removed. Null
    // for an index without an entry.
    const CExtrasParamValueImpl* GetValueAt(int32_t index) const override;
    // Not const because it fills m_current. Null for an unknown name.
    const CExtrasParamValueImpl* GetValue(const IString& name) override;

    EApiResult SetBool(const IString& name, bool value) override;
    EApiResult SetInt(const IString& name, int32_t value) override;
    EApiResult SetInt64(const IString& name, int64_t value) override;
    EApiResult SetDouble(const IString& name, double value) override;
    EApiResult SetString(const IString& name, const IString& value) override;
    // The kind is what the text looks like.
    void SetText(z48PWTextRef name, z48PWTextRef text);
    EApiResult RemoveAt(int32_t index) override;
    void Clear() override { m_entries.clear(); }

    // The object must have been created with new, and nobody may touch it afterwards.
    void Release() override { delete this; }

private:
    struct TEntry {
        CStringImpl name;
        CExtrasParamValueImpl value;
    };
    using TEntries = z48std::vector<TEntry>;

    // Defined in the .cpp, where its only callers are.
    template <class T>
    EApiResult Set(const IString& name, const T& value);
    TEntries::iterator Find(z48PWTextRef name);  // where it stands or belongs
    void Put(z48PWTextRef name, CExtrasParamValueImpl value);
    const TEntry* GetAt(int32_t index) const;

    // Sorted by UTF-16 code units without duplicates. Find needs this order, so new entries go in
    // through Put.
    TEntries m_entries;  // by name
    // The one slot behind the pointers from GetValue, shared by all names.
    CExtrasParamValueImpl m_current;
};

}  // namespace z48ApiImpl
