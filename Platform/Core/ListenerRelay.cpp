#include "Platform/Core/ListenerRelay.h"

#include <utility>

#include "Platform/Api/ApiResult.h"

using namespace z48Api;

int32_t z48PListenerRelay::Attach(z48PTickListener* target, z48PTickSource* source) {
    constexpr int32_t kPeriod = 100;
    if (!target || !source) return KBadArgument;
    Detach();
    m_target = target;
    m_source = source;
    return source->AddListener(this, kPeriod);
}

int32_t z48PListenerRelay::Detach() {
    z48PTickSource* source = std::exchange(m_source, nullptr);
    if (!source) return KNotFound;
    source->RemoveListener(this);
    return KNoError;
}

void z48PListenerRelay::OnTick(int32_t value, int32_t flag) {
    if (flag == 0 && m_target) m_target->OnTick(value, 1);
}
