#include "Engine/Extras/OnlineService.h"

#include <algorithm>

#include "Engine/Extras/Items/ContentStoreItem.h"

z48Api::IExtrasItem* CSortedItems::GetAt(int32_t index) const {
    return index >= 0 && index < GetCount() ? m_items[static_cast<size_t>(index)] : nullptr;
}

// An item may have got another name since it was added, so its place tells nothing about whether it is there.
void CSortedItems::Add(CContentStoreItem& item) {
    if (std::find(m_items.begin(), m_items.end(), &item) != m_items.end()) return;
    m_items.insert(std::lower_bound(m_items.begin(), m_items.end(), &item, CContentStoreItem::ItemLess), &item);
    TellListener();
}

void CSortedItems::Remove(CContentStoreItem& item) {
    const auto found = std::find(m_items.begin(), m_items.end(), &item);
    if (found != m_items.end()) m_items.erase(found);
    TellListener();
}

void CSortedItems::TellListener() const {
    if (m_listener) m_listener->ExtrasListChanged();
}
