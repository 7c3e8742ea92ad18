// How the services manager makes objects of the API.
#pragma once

#include <memory>
#include <utility>

#include "Engine/ApiImpl/Values/OutOfMemory.h"

namespace z48ApiImpl {

// For the host, who gives it back: Make<CTimeImpl>(object, further arguments of its constructor).
template <class Implementation, class Interface, class... Arguments>
z48Api::EApiResult Make(Interface*& object, Arguments&&... arguments) {
    object = nullptr;
    return CatchOutOfMemory([&] {
        object = new Implementation(std::forward<Arguments>(arguments)...);
        return z48Api::KNoError;
    });
}

// For everyone, made when it is first asked for. Null when memory runs out; the next call tries again.
template <class Implementation, class Interface, class... Arguments>
Interface* MakeOnce(std::unique_ptr<Interface>& kept, Arguments&&... arguments) {
    if (!kept) {
        Interface* made;
        Make<Implementation>(made, std::forward<Arguments>(arguments)...);
        kept.reset(made);
    }
    return kept.get();
}

}  // namespace z48ApiImpl
