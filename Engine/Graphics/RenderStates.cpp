/*
 * Remembers which render states are on and which of them the device has been told, so that it is
 * switched only when a state is new to it or changes. PopStates goes through SetState and so keeps
 * both records right.
 */
#include "Engine/Graphics/RenderStates.h"

bool CRenderStates::IsStateEnabled(ERenderState state) {
    const bool on = m_states & state;
    if (!(m_known & state)) {
        m_known |= state;
        SwitchDeviceState(state, on);
    }
    return on;
}

void CRenderStates::SetState(ERenderState state, bool on) {
    if (m_known & state && on == static_cast<bool>(m_states & state)) return;
    m_known |= state;
    m_states = on ? m_states | state : m_states & ~state;
    SwitchDeviceState(state, on);
}

void CRenderStates::PopStates() {
    if (m_stack.empty()) return;
    const uint32_t saved = m_stack.back();
    m_stack.pop_back();
    // Each round clears the lowest differing bit: 0110 handles 0010, then 0100.
    for (uint32_t differing = saved ^ m_states; differing != 0; differing &= differing - 1) {
        const uint32_t lowest = differing & -differing;
        SetState(static_cast<ERenderState>(lowest), saved & lowest);
    }
}
