// The signpost at a manoeuvre, as the API hands it out.
#pragma once

#include "Engine/Api/Instruction.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Platform/Text/StringImpl.h"
#include "SearchSys/src/Routing/Turns/SignTexts.h"

class CSignpostItem final : public z48Api::ISignpostItem {
public:
    CSignpostItem() = default;
    CSignpostItem(z48PWTextRef text, int32_t type) : m_text(text), m_type(type) {}

    // The text goes first: if that throws, the type still has its old value.
    void Assign(const z48Api::ISignpostItem& other) override {
        ThrowIfOutOfMemory(m_text.Assign(other.GetText()));
        m_type = other.GetType();
    }
    int32_t GetType() const override { return m_type; }
    const z48Api::IString& GetText() const override { return m_text; }

private:
    z48ApiImpl::CStringImpl m_text;
    // An item that nothing was assigned to reports type 1.
    int32_t m_type = 1;
};

// The getters hand out references to the members, so what a caller holds changes with the next
// Fill or Assign and ends with this object. Nothing ties an entry of one list to an entry of
// another, and their counts may differ.
class CSignpostInfo final : public z48Api::ISignpostInfo {
public:
    void Assign(const z48Api::ISignpostInfo& other) override;
    const z48Api::IList<z48Api::IString>& GetLabels() const override { return m_labels; }
    const z48Api::IList<z48Api::ISignpostItem>& GetItems() const override { return m_items; }
    const z48Api::IList<z48Api::IString>& GetDirections() const override { return m_directions; }

    // In place of what it holds.
    void Fill(const TSignTexts& texts);
    bool Shows(const TSignTexts& texts) const;
    // Counts don't go below zero, so the sum is 0 exactly when each of the three lists is empty.
    bool IsEmpty() const { return m_labels.GetCount() + m_items.GetCount() + m_directions.GetCount() == 0; }

private:
    using TTexts = z48ApiImpl::CListImpl<z48Api::IString, z48ApiImpl::CStringImpl>;

    TTexts m_labels;
    z48ApiImpl::CListImpl<z48Api::ISignpostItem, CSignpostItem> m_items;
    TTexts m_directions;
};
