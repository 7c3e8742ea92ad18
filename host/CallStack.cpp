#include "host/CallStack.h"

#include <execinfo.h>

#include <algorithm>
#include <cstdlib>

#include "host/AndroidLog.h"

namespace android {

void CallStack::update(int32_t skipped, int32_t maxDepth) {
    m_frames.resize(static_cast<size_t>(skipped + maxDepth));
    const int count = backtrace(m_frames.data(), skipped + maxDepth);
    m_frames.resize(static_cast<size_t>(count));
    m_frames.erase(m_frames.begin(), m_frames.begin() + std::min(skipped, count));
}

void CallStack::dump(const char* prefix) const {
    char** names = backtrace_symbols(m_frames.data(), static_cast<int>(m_frames.size()));
    for (size_t i = 0; names && i < m_frames.size(); ++i) {
        __android_log_print(ANDROID_LOG_DEBUG, "CallStack", "%s #%02zu %s", prefix, i, names[i]);
    }
    std::free(names);
}

}  // namespace android
