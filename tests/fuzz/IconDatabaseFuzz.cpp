// An icon database with damaged insides, as the engine's own and as the user's: whatever it holds, its icons are drawn,
// measured and removed or refused.
#include "Icon/Icon_DB_Service.h"
#include "tests/fuzz/MemoryFile.h"

using namespace z48Api;

namespace {

constexpr int32_t kMostIcons = 8;

void UseIcons(Icon::DB::Service& service) {
    const int32_t count = std::min(service.GetIconCount(), kMostIcons);
    for (int32_t i = 0; i < count; ++i) {
        const IconImpl icon(service.GetIconIdByIndex(i));
        TScreenSize size;
        service.CheckIcon(icon.GetId());
        service.GetIconSize(size, icon);
        for (const int32_t depth : {16, 24, 32}) {
            z48POffscreen target(20, 30, z48POffscreen::PColorDepth(depth), z48POffscreen::typeMemory,
                                 z48POffscreen::clrTypeBGR, 1);
            service.LoadIcon(target, icon);
        }
    }
    if (count > 0) service.RemoveIcon(service.GetIconIdByIndex(count - 1));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isReady = z48Platform::Init();
    if (!isReady || size == 0) return 0;
    const MemoryFile file(data, size);
    const z48PWString path(z48PATextRef(file.Path()));
    {
        Icon::DB::Service service;
        if (service.OpenReadOnlyResource(path) == KNoError) UseIcons(service);
    }
    // The user's own database holds the same.
    Icon::DB::Resource resource(Icon::DB::Resource::GetUserResId(path));
    if (resource.Open(path) != KNoError) return 0;
    const int32_t id = resource.GetIconIdAt(0);
    z48POffscreen target(20, 30, z48POffscreen::clrDepthRGBA, z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 1);
    resource.DrawIcon(target, id);
    resource.RemoveIcon(id);
    return 0;
}
