// The one list of the API, for every kind of item:
//
//     CListImpl<z48Api::IString, CStringImpl> names;     objects, which the list makes of the second type
//     CListImpl<uint32_t> values;
#pragma once

#include <algorithm>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

#include "Engine/Api/List.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Z48Std.h"

namespace z48ApiImpl {

template <class T, class Item = T>
class CListImpl : public z48Api::IList<T>, public z48PHeapObject {
    using EApiResult = z48Api::EApiResult;

public:
    CListImpl() = default;
    CListImpl(const z48Api::IList<T>& other) { ThrowIfOutOfMemory(Assign(other)); }
    CListImpl(const CListImpl& other) : CListImpl(static_cast<const z48Api::IList<T>&>(other)) {}
    CListImpl& operator=(const CListImpl& other) {
        ThrowIfOutOfMemory(Assign(other));
        return *this;
    }

    EApiResult Assign(const z48Api::IList<T>& other) override {
        if (&other == this) return z48Api::KNoError;
        // Items that are there already serve again: lists that are filled in every frame take no memory for it.
        EApiResult code = z48Api::KNoError;
        int32_t count = 0;
        for (const T& item : other) {
            code = count < GetCount() ? Copy(m_nodes[count]->item, item) : Add(item);
            if (code) break;
            ++count;
        }
        m_nodes.erase(m_nodes.begin() + count, m_nodes.end());
        return code;
    }

    int32_t GetCount() const override { return static_cast<int32_t>(m_nodes.size()); }
    T* Get(int32_t index) override { return Has(index) ? &m_nodes[index]->item : nullptr; }
    const T* Get(int32_t index) const override { return Has(index) ? &m_nodes[index]->item : nullptr; }
    EApiResult Get(T& item, int32_t index) const override {
        if (!Has(index)) return kNumbers ? z48Api::KOutOfRange : z48Api::KNotFound;
        return Copy(item, m_nodes[index]->item);
    }

    EApiResult Add(const T& item) override { return InsertCopy(item, GetCount()); }
    T* AddNew() override {
        try {
            return &m_nodes.emplace_back(std::make_unique<TNode>())->item;
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }
    EApiResult Insert(const T& item, int32_t index) override {
        if constexpr (kNumbers) {
            Z48_ASSERT_AS(index >= 0 && index <= GetCount(), "0 <= index && index <= static_cast<int>(m_List.size())");
        }
        return index == GetCount() || Has(index) ? InsertCopy(item, index) : kBadIndex;
    }
    EApiResult Remove(int32_t index) override {
        if (!Has(index)) return kBadIndex;
        m_nodes.erase(m_nodes.begin() + index);
        return z48Api::KNoError;
    }
    void Clear() override { m_nodes.clear(); }

    // By less(a, b) over two items.
    template <class Less>
    void Sort(Less less) {
        std::sort(m_nodes.begin(), m_nodes.end(),
                  [&less](const auto& a, const auto& b) { return less(a->item, b->item); });
    }

    void Release() override { delete this; }

private:
    // A list of numbers is used by the engine's own code, where a bad index is a fault worth a line in the log.
    static constexpr bool kNumbers = std::is_arithmetic_v<T>;
    static constexpr EApiResult kBadIndex = kNumbers ? z48Api::KOutOfRange : z48Api::KBadArgument;

    // Each item has a block of its own, so that it stays where it is until it is removed.
    struct TNode : z48PHeapObject {
        Item item{};
    };

    bool Has(int32_t index) const {
        const bool has = index >= 0 && index < GetCount();
        if constexpr (kNumbers) Z48_ASSERT_AS(has, "false");
        return has;
    }

    static EApiResult Copy(T& to, const T& from) try {
        if constexpr (!requires { to.Assign(from); }) {
            // Numbers and records, and objects that only the engine makes.
            static_cast<Item&>(to) = static_cast<const Item&>(from);
        } else if constexpr (std::is_void_v<decltype(to.Assign(from))>) {
            to.Assign(from);
        } else {
            return to.Assign(from);
        }
        return z48Api::KNoError;
    } catch (const std::bad_alloc&) {
        return z48Api::KOutOfMemory;
    }

    EApiResult InsertCopy(const T& item, int32_t index) {
        try {
            auto node = std::make_unique<TNode>();
            if (const EApiResult code = Copy(node->item, item)) return code;
            m_nodes.insert(m_nodes.begin() + index, std::move(node));
            return z48Api::KNoError;
        } catch (const std::bad_alloc&) {
            return z48Api::KOutOfMemory;
        }
    }

    z48std::vector<std::unique_ptr<TNode>> m_nodes;
};

}  // namespace z48ApiImpl
