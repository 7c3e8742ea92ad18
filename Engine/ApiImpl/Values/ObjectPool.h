// Scratch objects that keep their memory from one use to the next: texts and lists that are filled anew for every
// street and every label.
//
//     z48PooledObject name(z48GetWStringPool());
//     name->Append(street);
//
// Any thread may borrow.
#pragma once

#include <array>
#include <utility>

#include "Platform/Core/ThreadSync.h"

template <class T>
class z48ObjectPool {
public:
    static constexpr size_t kMaxIdle = 20;

    // The object that was given back last, or a new one.
    T Take() Z48_EXCLUDES(m_lock) {
        z48PMutexLock lock(m_lock);
        return m_idle == 0 ? T() : std::move(m_objects[--m_idle]);
    }
    void GiveBack(T&& object) Z48_EXCLUDES(m_lock) {
        z48PMutexLock lock(m_lock);
        if (m_idle < kMaxIdle) m_objects[m_idle++] = std::move(object);
    }

private:
    // Taken last: nothing else is locked while it is held.
    z48PMutex m_lock;
    size_t m_idle Z48_GUARDED_BY(m_lock) = 0;
    std::array<T, kMaxIdle> m_objects Z48_GUARDED_BY(m_lock);
};

// Borrows an object, emptied, for a scope.
template <class T>
class z48PooledObject {
public:
    explicit z48PooledObject(z48ObjectPool<T>& pool) : m_pool(pool), m_object(pool.Take()) {
        if constexpr (requires { m_object.Clear(); }) {
            m_object.Clear();
        } else {
            m_object.clear();
        }
    }
    ~z48PooledObject() { m_pool.GiveBack(std::move(m_object)); }
    z48PooledObject(const z48PooledObject&) = delete;
    z48PooledObject& operator=(const z48PooledObject&) = delete;

    T& operator*() { return m_object; }
    T* operator->() { return &m_object; }

private:
    z48ObjectPool<T>& m_pool;
    T m_object;
};
