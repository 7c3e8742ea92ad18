// Services that offer further interfaces:
//
//     if (IMapDrawing* drawing = mapService->GetExtension<IMapDrawing>()) ...
#pragma once

#include <cstdint>

namespace z48Api {

class IExtensible {
public:
    virtual ~IExtensible() = default;

    // Null when this service has no such interface. What is handed out lives as long as the service.
    template <class T>
    T* GetExtension() {
        return static_cast<T*>(GetExtension(T::kExtensionId));
    }

    // The number is that of the interface, and so is the exact type of what the pointer points to.
    virtual void* GetExtension(int32_t id) = 0;
};

}  // namespace z48Api
