#include "Platform/Core/ListenerRelay.h"

#include <utility>

namespace {

constexpr int32_t kPeriod = 100;
constexpr int32_t kNoSource = -11;
constexpr int32_t kInvalidArgument = -15;

}  // namespace

int32_t z48PListenerRelay::Attach(z48PTickListener* target, z48PTickSource* source) {
    if (!target || !source) return kInvalidArgument;
    Detach();
    m_target = target;
    m_source = source;
    return source->AddListener(this, kPeriod);
}

int32_t z48PListenerRelay::Detach() {
    z48PTickSource* source = std::exchange(m_source, nullptr);
    if (!source) return kNoSource;
    source->RemoveListener(this);
    return 0;
}

void z48PListenerRelay::OnTick(int32_t value, int32_t flag) {
    if (flag == 0 && m_target) m_target->OnTick(value, 1);
}
