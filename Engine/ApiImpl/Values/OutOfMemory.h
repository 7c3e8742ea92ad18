// Where operations of the API that answer a code meet containers that run out of memory.
#pragma once

#include <new>

#include "Platform/Api/ApiResult.h"

namespace z48ApiImpl {

//     return CatchOutOfMemory([&] {
//         ...
//         return KNoError;
//     });
template <class Operation>
z48Api::EApiResult CatchOutOfMemory(Operation&& operation) {
    try {
        return operation();
    } catch (const std::bad_alloc&) {
        return z48Api::KOutOfMemory;
    }
}

}  // namespace z48ApiImpl
