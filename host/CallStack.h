// The phone's facility that logs who called, for a desk machine.
#pragma once

#include <cstdint>
#include <vector>

namespace android {

class CallStack {
public:
    // Notes the callers, without the innermost ones. This function counts as the first of those.
    void update(int32_t skipped, int32_t maxDepth);
    // One line for each.
    void dump(const char* prefix) const;

private:
    std::vector<void*> m_frames;
};

}  // namespace android
