// The line over the map that tells where it comes from. Most editions show it for three seconds and let it fade in the
// fourth; some keep it.
#pragma once

#include <cstdint>

class CWatermark {
public:
    CWatermark() { Show(); }

    void Show();
    void Hide() { m_opacity = 0; }
    void SetEnabled(bool on) { m_isEnabled = on; }

    static bool IsPermanent();
    // Whether it has yet to fade, so that frames are needed although nothing moves.
    bool IsVisible() const;
    uint8_t GetAlpha();

private:
    bool m_isEnabled = true;
    uint8_t m_opacity = 0;  // as it was last drawn
    int64_t m_start = 0;    // of the steady clock
};
