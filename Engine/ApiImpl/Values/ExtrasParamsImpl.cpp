/*
 * Keeps named values in a vector sorted by name, each as text with a kind. The typed setters run
 * through the template Set, which turns a failed allocation into a result code, and then through
 * Put; SetText calls Put directly and guesses the kind from the text. Lookups by name use the same
 * binary search as Put, so they depend on its order. The typed getters parse the text anew at each
 * call.
 */
#include "Engine/ApiImpl/Values/ExtrasParamsImpl.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/OutOfMemory.h"

using namespace z48Api;

namespace z48ApiImpl {
namespace {

// The type of value must fit the format exactly, since nothing converts it on the way; hence the
// casts to long long for %lld.
template <class T>
z48PWString PrintValue(const char* format, T value) {
    z48PAString text;
    text.Format(format, value);
    return z48PWString(z48PATextRef(text));
}

// Compares whole words without regard to case.
bool IsAnyOf(const z48PWString& text, std::initializer_list<const char16_t*> words) {
    return std::any_of(words.begin(), words.end(), [&](const char16_t* word) { return text.CompareNoCase(word) == 0; });
}

}  // namespace

CExtrasParamValueImpl::CExtrasParamValueImpl(int32_t value)
    : CExtrasParamValueImpl(EKind::Integer, PrintValue("%d", value)) {}

CExtrasParamValueImpl::CExtrasParamValueImpl(int64_t value)
    : CExtrasParamValueImpl(EKind::Integer64, PrintValue("%lld", static_cast<long long>(value))) {}

// Four decimals are kept: 1.23456 becomes "1.2346", and GetDouble returns that.
CExtrasParamValueImpl::CExtrasParamValueImpl(double value)
    : CExtrasParamValueImpl(EKind::Double, PrintValue("%.4f", value)) {}

// A number counts as one only in the form in which it would be printed: "042" is a name.
CExtrasParamValueImpl::CExtrasParamValueImpl(z48PWTextRef text) : CExtrasParamValueImpl(EKind::String, text) {
    // Blanks around the text must go first, or " 42 " would match no printed form.
    m_text.Trim();
    // The words become "1" or "0", the form that GetBool reads. A text "1" is no such word and
    // ends up as an Integer.
    if (IsAnyOf(m_text, {u"t", u"true", u"y", u"yes"})) {
        *this = CExtrasParamValueImpl(true);
    } else if (IsAnyOf(m_text, {u"f", u"false", u"n", u"no"})) {
        *this = CExtrasParamValueImpl(false);
    } else if (m_text == PrintValue("%d", m_text.ToInt())) {
        // The narrow type is tried first, so "42" is an Integer. "5000000000" can never be the
        // print of an int32_t and goes on to the next test.
        m_kind = EKind::Integer;
    } else if (m_text == PrintValue("%lld", static_cast<long long>(m_text.ToInt64()))) {
        m_kind = EKind::Integer64;
    } else if (m_text == PrintValue("%f", m_text.ToDouble())) {
        // %f prints six decimals: "1.500000" is a Double, while "1.5" stays a String.
        m_kind = EKind::Double;
    }
}

// Fills value whatever the kind is, and the result tells whether the kind fits. An Integer "5"
// gives true together with KNotFound. The other getters work alike.
EApiResult CExtrasParamValueImpl::GetBool(bool& value) const {
    value = m_text.ToInt() != 0;
    return Expect(EKind::Boolean);
}

EApiResult CExtrasParamValueImpl::GetInt(int32_t& value) const {
    value = m_text.ToInt();
    return Expect(EKind::Integer);
}

EApiResult CExtrasParamValueImpl::GetInt64(int64_t& value) const {
    value = m_text.ToInt64();
    return Expect(EKind::Integer64);
}

EApiResult CExtrasParamValueImpl::GetDouble(double& value) const {
    value = m_text.ToDouble();
    return Expect(EKind::Double);
}

// The text is copied for every kind, so a number can be had as text despite KNotFound. A failed
// copy is reported before a wrong kind.
EApiResult CExtrasParamValueImpl::GetString(IString& value) const {
    const EApiResult code = value.Assign(m_text.c_str(), m_text.GetLength());
    return code ? code : Expect(EKind::String);
}

// Gives the first entry whose name is not less, which may be the end or a different name, so
// callers must compare. Upper and lower case differ.
CExtrasParamsImpl::TEntries::iterator CExtrasParamsImpl::Find(z48PWTextRef name) {
    return std::lower_bound(
        m_entries.begin(), m_entries.end(), name.View(),
        [](const TEntry& entry, std::u16string_view wanted) { return entry.name.Text().View() < wanted; });
}

// Inserting at the found place keeps the order, and a name that is there gets a new value, so none
// occurs twice.
void CExtrasParamsImpl::Put(z48PWTextRef name, CExtrasParamValueImpl value) {
    const auto place = Find(name);
    if (place != m_entries.end() && place->name.Text() == name) {
        place->value = std::move(value);
    } else {
        m_entries.insert(place, {CStringImpl(name), std::move(value)});
    }
}

// The type of value picks the constructor and so the kind. An IString is always a String: "42"
// from SetString stays one, while SetText makes it an Integer.
template <class T>
EApiResult CExtrasParamsImpl::Set(const IString& name, const T& value) {
    return CatchOutOfMemory([&] {
        Put(TextOf(name), CExtrasParamValueImpl(value));
        return KNoError;
    });
}

EApiResult CExtrasParamsImpl::SetBool(const IString& name, bool value) {
    return Set(name, value);
}
EApiResult CExtrasParamsImpl::SetInt(const IString& name, int32_t value) {
    return Set(name, value);
}
EApiResult CExtrasParamsImpl::SetInt64(const IString& name, int64_t value) {
    return Set(name, value);
}
EApiResult CExtrasParamsImpl::SetDouble(const IString& name, double value) {
    return Set(name, value);
}
EApiResult CExtrasParamsImpl::SetString(const IString& name, const IString& value) {
    return Set(name, value);
}

void CExtrasParamsImpl::SetText(z48PWTextRef name, z48PWTextRef text) {
    Put(name, CExtrasParamValueImpl(text));
}

const CExtrasParamValueImpl* CExtrasParamsImpl::GetValue(const IString& name) {
    const auto place = Find(TextOf(name));
    if (place == m_entries.end() || place->name.Text() != TextOf(name)) return nullptr;
    // A copy, so the pointer handed out survives changes to the entries. The next name found
    // overwrites what it points to.
    m_current = place->value;
    return &m_current;
}

const CExtrasParamsImpl::TEntry* CExtrasParamsImpl::GetAt(int32_t index) const {
    return index >= 0 && index < GetCount() ? &m_entries[static_cast<size_t>(index)] : nullptr;
}

const CStringImpl* CExtrasParamsImpl::GetNameAt(int32_t index) const {
    const TEntry* const entry = GetAt(index);
    return entry ? &entry->name : nullptr;
}

const CExtrasParamValueImpl* CExtrasParamsImpl::GetValueAt(int32_t index) const {
    const TEntry* const entry = GetAt(index);
    return entry ? &entry->value : nullptr;
}

// Later entries move down by one, so a loop that removes several should run from the last index to
// the first.
EApiResult CExtrasParamsImpl::RemoveAt(int32_t index) {
    if (!GetAt(index)) return KOutOfRange;
    m_entries.erase(m_entries.begin() + index);
    return KNoError;
}

}  // namespace z48ApiImpl
