#include "Platform/IO/FileStamp.h"

#include <sys/stat.h>

#include <cstdlib>

#include "Platform/IO/FileUtils.h"
#include "Platform/IO/SystemPath.h"

namespace {

constexpr int64_t kSecond = 1'000'000'000;

z48PFileStamp MakeStamp(int result, const struct stat& status) {
    if (result != 0) return {};
    return {status.st_size, status.st_mtim.tv_sec * kSecond + status.st_mtim.tv_nsec, status.st_dev, status.st_ino};
}

}  // namespace

z48PFileStamp z48PFileStamp::Of(z48PWTextRef path) {
    struct stat status;
    return MakeStamp(stat(z48PSystemPath(path).c_str(), &status), status);
}

z48PFileStamp z48PFileStamp::Of(int handle) {
    struct stat status;
    return MakeStamp(fstat(handle, &status), status);
}

// Many cards keep every other second only, and in local time. That shows when they have been out: if the phone's time
// zone has changed meanwhile, or summer time has begun, their files are some quarters of an hour older or newer.
bool z48PFileStamp::IsSameFile(const z48PFileStamp& found) const {
    constexpr int64_t kRounding = 2 * kSecond, kZoneStep = 15 * 60 * kSecond, kMostSteps = 26 * 4;
    if (!HasFile() || size != found.size) return false;
    if (found.time % kSecond != 0) return time == found.time;
    const int64_t steps = (std::abs(time - found.time) + kRounding) / kZoneStep;
    return steps <= kMostSteps && std::abs(time - found.time) <= steps * kZoneStep + kRounding;
}

bool z48PFileStamp::IsElsewhere(z48PWTextRef path) const {
    const z48PFileStamp found = Of(path);
    return found.HasFile() ? !IsSameFile(found) : HasFile() && z48PFileUtils::IsMissing(path);
}
