// The standard containers on the engine heap: z48std::vector<int> and so on.
//
// std::bad_alloc out of `new`, a container or a string is the only exception in the engine. It is caught where a thread
// enters the engine; buffers whose size comes from outside are allocated with z48std::TryResize or z48PHeapAllocate
// instead.
#pragma once

#include <deque>
#include <functional>
#include <list>
#include <map>
#include <new>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Platform/Core/Z48MemMgr.h"

namespace z48std {

template <class T>
struct allocator {
    using value_type = T;

    allocator() = default;
    template <class U>
    allocator(const allocator<U>&) noexcept {}

    T* allocate(size_t count) {
        return static_cast<T*>(z48PHeapNew(count <= SIZE_MAX / sizeof(T) ? count * sizeof(T) : SIZE_MAX));
    }
    void deallocate(T* block, size_t) noexcept { z48PHeapFree(block); }

    template <class U>
    bool operator==(const allocator<U>&) const noexcept {
        return true;
    }
};

template <class T>
using vector = std::vector<T, allocator<T>>;
template <class T>
using deque = std::deque<T, allocator<T>>;
template <class T>
using list = std::list<T, allocator<T>>;
template <class K, class V, class Less = std::less<K>>
using map = std::map<K, V, Less, allocator<std::pair<const K, V>>>;
template <class K, class V, class Less = std::less<K>>
using multimap = std::multimap<K, V, Less, allocator<std::pair<const K, V>>>;
template <class K, class Less = std::less<K>>
using set = std::set<K, Less, allocator<K>>;
template <class K, class V, class Hash = std::hash<K>, class Equal = std::equal_to<K>>
using unordered_map = std::unordered_map<K, V, Hash, Equal, allocator<std::pair<const K, V>>>;
template <class K, class Hash = std::hash<K>, class Equal = std::equal_to<K>>
using unordered_set = std::unordered_set<K, Hash, Equal, allocator<K>>;

// Resizes, or answers false and leaves the container as it was when memory runs out.
template <class Container>
bool TryResize(Container& container, size_t size) {
    try {
        container.resize(size);
        return true;
    } catch (const std::exception&) {  // bad_alloc, or length_error for a size no heap could hold
        return false;
    }
}

}  // namespace z48std
