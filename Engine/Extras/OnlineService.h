// What every online service is beside its own business: the list of the installed content of its type.
//
//     class CWeatherService final : public COnlineService<z48Api::IWeatherService> { ... };
#pragma once

#include "Engine/Api/ExtrasItem.h"
#include "Platform/Core/Z48Std.h"

class CContentStoreItem;

// As the online services manager sees it, which makes the services and fills their lists.
class IOnlineService {
public:
    virtual ~IOnlineService() = default;
    virtual z48Api::IExtrasList& GetList() = 0;
    virtual void AddItem(CContentStoreItem& item) = 0;
    virtual void RemoveItem(CContentStoreItem& item) = 0;
};

// Items in the order in which they are listed. They belong to the store.
class CSortedItems {
public:
    int32_t GetCount() const { return static_cast<int32_t>(m_items.size()); }
    z48Api::IExtrasItem* GetAt(int32_t index) const;
    void SetListener(z48Api::IExtrasListListener* listener) { m_listener = listener; }

    // An item that is there already changes nothing.
    void Add(CContentStoreItem& item);
    // The listener is told in any case.
    void Remove(CContentStoreItem& item);

private:
    void TellListener() const;

    z48std::vector<CContentStoreItem*> m_items;
    z48Api::IExtrasListListener* m_listener = nullptr;
};

template <class Interface = z48Api::IExtrasList>
class COnlineService : public z48PHeapObject, public Interface, public IOnlineService {
public:
    int32_t GetCount() const override { return m_items.GetCount(); }
    z48Api::IExtrasItem* GetAt(int32_t index) const override { return m_items.GetAt(index); }
    z48Api::EApiResult SetListener(z48Api::IExtrasListListener* listener) override {
        m_items.SetListener(listener);
        return z48Api::KNoError;
    }
    z48Api::EApiResult ClearListener() override { return SetListener(nullptr); }

    z48Api::IExtrasList& GetList() override { return *this; }
    void AddItem(CContentStoreItem& item) override { m_items.Add(item); }
    void RemoveItem(CContentStoreItem& item) override { m_items.Remove(item); }

private:
    CSortedItems m_items;
};
