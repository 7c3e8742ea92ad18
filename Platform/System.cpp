/*
 * Hands out a fixed text that callers must not free.
 */
#include "Platform/System.h"

const char* z48PSystem::GetBuildTag() {
    return "437899f";
}
