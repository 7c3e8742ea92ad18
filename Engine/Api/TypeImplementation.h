// Holders that give objects of the API back by themselves.
//
//     TypeImplementation<ILandmark> place;
//     place->SetName(name);
//
//     CApiPtr<ILandmarkList> waypoints;
//     route.GetWaypoints(waypoints.Out());
#pragma once

#include <utility>

#include "Engine/Api/ServicesManager.h"

namespace z48Api {

// For objects that an operation hands out.
template <class T>
class CApiPtr {
public:
    CApiPtr() = default;
    explicit CApiPtr(T* object) : m_object(object) {}
    CApiPtr(CApiPtr&& other) noexcept : m_object(other.Detach()) {}
    CApiPtr& operator=(CApiPtr&& other) noexcept {
        Reset(other.Detach());
        return *this;
    }
    ~CApiPtr() { Reset(); }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object; }

    void Reset(T* object = nullptr) { IServicesManager::Release(std::exchange(m_object, object)); }
    // The caller has to release it from now on.
    T* Detach() { return std::exchange(m_object, nullptr); }
    // The empty pointer, for an operation to fill: at once or, as searches do, as long as this holder stays in place.
    T*& Out() {
        Reset();
        return m_object;
    }

private:
    T* m_object = nullptr;
};

// A new object, made with what Produce needs further. Null when that failed.
template <class T>
class TypeImplementation : public CApiPtr<T> {
public:
    template <class... Arguments>
    explicit TypeImplementation(Arguments&&... arguments) {
        if (IServicesManager* manager = IServicesManager::ServicesManager(true)) {
            manager->Produce(this->Out(), std::forward<Arguments>(arguments)...);
        }
    }
};

}  // namespace z48Api
