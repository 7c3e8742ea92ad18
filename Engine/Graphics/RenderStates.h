// The render states that are on, with a stack to come back to earlier ones.
//
// The device is told only of changes. What it was told is trusted until the frame ends: the first question for a state
// in a frame sends the state again, which repairs what others have done to the device in between.
#pragma once

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Z48Std.h"

class CRenderStates : public z48PHeapObject {
public:
    CRenderStates() { m_stack.reserve(2); }
    virtual ~CRenderStates() = default;

    void EnableState(ERenderState state) { SetState(state, true); }
    void DisableState(ERenderState state) { SetState(state, false); }
    // Also makes sure that the device agrees.
    bool IsStateEnabled(ERenderState state);

    // Each push needs its pop; one too many changes nothing.
    void PushStates() { m_stack.push_back(m_states); }
    void PopStates();

protected:
    // Before a frame: the device may differ from now on. What a frame without memory has pushed is taken back.
    void ForgetDeviceStates() {
        m_known = 0;
        if (m_stack.empty()) return;
        m_states = m_stack.front();
        m_stack.clear();
    }
    virtual void SwitchDeviceState(ERenderState state, bool on) = 0;

private:
    void SetState(ERenderState state, bool on);

    uint32_t m_states = 0;
    uint32_t m_known = 0;  // those that the device has been told in this frame
    z48std::vector<uint32_t> m_stack;
};
