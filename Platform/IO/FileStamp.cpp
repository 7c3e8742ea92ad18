#include "Platform/IO/FileStamp.h"

#include <sys/stat.h>

#include <cstdlib>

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

// Many cards keep every other second only, which shows when they have been out.
bool z48PFileStamp::IsSameFile(const z48PFileStamp& found) const {
    const bool isRounded = found.time % kSecond == 0;
    return HasFile() && size == found.size && std::abs(time - found.time) <= (isRounded ? 2 * kSecond : 0);
}
