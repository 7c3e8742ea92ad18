/*
 * Holds, copies and compares the three lists of a signpost. Fill puts exits into the labels, road
 * numbers into the items and destinations into the directions, and Shows compares along the same
 * pairing, so the two have to change together. A list operation that fails for lack of memory
 * throws at once, with the lists before it already replaced.
 */
#include "Engine/Navigation/Instruction/SignpostInfo.h"

namespace {

template <class Item, class Texts, class IsSame>
bool ListShows(const z48Api::IList<Item>& list, const Texts& texts, IsSame isSame) {
    // Equal counts keep Get() within the list below, and stop a list that merely begins with the
    // same texts from passing as equal.
    if (static_cast<size_t>(list.GetCount()) != texts.size()) return false;
    int32_t index = 0;
    return std::ranges::all_of(texts, [&](const auto& text) { return isSame(*list.Get(index++), text); });
}

}  // namespace

void CSignpostInfo::Assign(const z48Api::ISignpostInfo& other) {
    ThrowIfOutOfMemory(m_labels.Assign(other.GetLabels()));
    ThrowIfOutOfMemory(m_items.Assign(other.GetItems()));
    ThrowIfOutOfMemory(m_directions.Assign(other.GetDirections()));
}

void CSignpostInfo::Fill(const TSignTexts& texts) {
    m_labels.Clear();
    m_items.Clear();
    m_directions.Clear();
    const auto add = [](auto& list, const auto& item) { ThrowIfOutOfMemory(list.Add(item)); };
    for (const z48PWString& exit : texts.exits) add(m_labels, z48ApiImpl::CStringImpl(exit));
    for (const auto& [number, kind] : texts.roadNumbers) add(m_items, CSignpostItem(number, kind));
    for (const z48PWString& destination : texts.destinations) add(m_directions, z48ApiImpl::CStringImpl(destination));
}

bool CSignpostInfo::Shows(const TSignTexts& texts) const {
    const auto isText = [](const z48Api::IString& shown, const z48PWString& text) {
        return text == z48ApiImpl::TextOf(shown);
    };
    const auto isNumber = [&](const z48Api::ISignpostItem& shown, const auto& number) {
        // The same number of another kind counts as a different sign.
        return isText(shown.GetText(), number.first) && shown.GetType() == number.second;
    };
    return ListShows(GetLabels(), texts.exits, isText) && ListShows(GetItems(), texts.roadNumbers, isNumber) &&
           ListShows(GetDirections(), texts.destinations, isText);
}
