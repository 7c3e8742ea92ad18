/*
 * Keeps a list of options filled from a fixed table and lets the host change them by id. Fill has
 * to run first, since SetOption and GetOption only search the list.
 */
#include "Engine/ApiImpl/EngineOptionsImpl.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Engine.h"

using z48Api::TEngineOption;

namespace z48ApiImpl {

void CEngineOptionsImpl::Fill() {
    static constexpr TEngineOption kOptions[] = {
        {1, {1, 1, 1}, true},  {2, {1, 9, 1}, true},  {3, {16, 32, 16}, true}, {4, {8, 32, 16}, true},
        {5, {0, 32, 4}, true}, {6, {0, 1, 1}, false}, {7, {0, 16, 4}, false},  {kRendererOption, {0, 1, 1}, false},
    };
    m_options.Clear();
    for (const TEngineOption& option : kOptions) ThrowIfOutOfMemory(m_options.Add(option));
}

bool CEngineOptionsImpl::SetOption(int32_t id, bool on, int32_t value) {
    for (TEngineOption& option : m_options) {
        if (option.id != id) continue;
        option.on = on;
        option.value = value;
        // Called after the new values are stored, so the engine can find them. Without an engine
        // they are just kept.
        if (CEngine* engine = z48GetEngine()) engine->ApplyServiceOptions();
        return true;
    }
    return false;
}

const TEngineOption* CEngineOptionsImpl::GetOption(int32_t id) const {
    for (const TEngineOption& option : m_options) {
        // Points into m_options, so it must not be used after another Fill.
        if (option.id == id) return &option;
    }
    return nullptr;
}

}  // namespace z48ApiImpl
