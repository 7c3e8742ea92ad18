// Takes a step where running out of memory must end nothing else: in a destructor, or before steps that have to follow.
#pragma once

#include <new>

#include "Platform/Core/Exception.h"

// False, and recorded, when memory has run out in it.
template <class Step>
bool z48PTryStep(Step step) {
    try {
        step();
        return true;
    } catch (const std::bad_alloc&) {
        Z48_RAISE(excMemory, 0);
        return false;
    }
}
