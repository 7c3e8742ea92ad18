// The lists of the API. A list owns its items: it copies what it is given and hands out what it keeps.
#pragma once

#include <cstdint>

#include "Platform/Api/ApiResult.h"

namespace z48Api {

template <class T>
class IList {
public:
    virtual ~IList() = default;

    // Copies all items of the other list, leaving out those that it can't give. Stops at the first that fails.
    virtual EApiResult Assign(const IList& other) = 0;
    virtual int32_t GetCount() const = 0;

    // Null outside 0 to count - 1. An item stays where it is until it is removed; numbers may move with every change.
    virtual T* Get(int32_t index) = 0;
    virtual const T* Get(int32_t index) const = 0;
    // Copies the item.
    virtual EApiResult Get(T& item, int32_t index) const = 0;

    virtual EApiResult Add(const T& item) = 0;
    // The new item at the end, to be filled; null when memory runs out.
    virtual T* AddNew() = 0;
    // Before the item that is at the index now.
    virtual EApiResult Insert(const T& item, int32_t index) = 0;
    virtual EApiResult Remove(int32_t index) = 0;
    virtual void Clear() = 0;

    // Deletes the list.
    virtual void Release() = 0;

    // for (const ILandmark& landmark : landmarks) passes over items that the list can't give.
    auto begin() { return TIterator<IList>{*this}; }
    auto begin() const { return TIterator<const IList>{*this}; }
    int32_t end() const { return GetCount(); }

private:
    template <class List>
    struct TIterator {
        explicit TIterator(List& items) : list(items) { Settle(); }

        auto& operator*() const { return *list.Get(index); }
        void operator++() {
            ++index;
            Settle();
        }
        bool operator!=(int32_t end) const { return index < end; }

        void Settle() {
            while (index < list.GetCount() && !list.Get(index)) ++index;
        }

        List& list;
        int32_t index = 0;
    };
};

}  // namespace z48Api
