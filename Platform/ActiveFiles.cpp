/*
 * Keeps the platform context's list of registered files, held as plain pointers, and changes it
 * under the list's own lock. Without a context or a list, registering does nothing and
 * unregistering answers false.
 */
#include "Platform/ActiveFiles.h"

#include <algorithm>

#include "Platform/PlatformContext.h"
#include "Platform/Unbuilt.h"

namespace z48Platform {
namespace {

z48PActiveFileList* GetList() {
    z48PlatformContext* context = GetContext();
    return context ? context->activeFiles.get() : nullptr;
}

}  // namespace

void RegisterActiveFile(z48PBinFile* file) {
    z48PActiveFileList* list = GetList();
    if (!list) return;
    z48PMutexLock lock(list->lock);
    list->files.push_back(file);
}

bool UnregisterActiveFile(z48PBinFile* file) {
    z48PActiveFileList* list = GetList();
    if (!list) return false;
    z48PMutexLock lock(list->lock);
    // Only the first match goes, so a file that was registered twice has to be unregistered twice.
    const auto found = std::find(list->files.begin(), list->files.end(), file);
    if (found == list->files.end()) return false;
    list->files.erase(found);
    return true;
}

bool SuspendActiveFiles() {
    Z48_UNBUILT(true);
}

void CloseActiveFile(z48PWTextRef /*path*/) {
    Z48_UNBUILT();
}

bool RelocateActiveFile(z48PWTextRef /*source*/, z48PWTextRef /*target*/, bool /*move*/) {
    Z48_UNBUILT(false);
}

}  // namespace z48Platform
