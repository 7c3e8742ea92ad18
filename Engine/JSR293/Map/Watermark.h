// The line over the map that tells where it comes from. Most editions show it for three seconds and let it fade in the
// fourth; some keep it.
#pragma once

#include <cstdint>

class CWatermark {
public:
    CWatermark() { Show(); }

    void Show();
    void Hide() { m_isOver = true; }
    void SetEnabled(bool on) { m_isEnabled = on; }

    static bool IsPermanent();
    // Whether it looks otherwise than when it was last drawn, so that a frame is needed although nothing moves.
    bool IsFading() const;
    // How opaque it is in the frame that is drawn now, and may leave it out.
    uint8_t Draw(bool isShown = true);

private:
    uint8_t FindAlpha() const;

    bool m_isEnabled = true;
    bool m_isOver = false;
    uint8_t m_drawn = 0;
    int64_t m_start = 0;  // of the steady clock
};
