// What map services have to tell the host's listeners.
//
// A listener may do anything: start another animation, draw a frame, take the surface away, release the service. None
// of that can happen in the middle of a frame or of an operation. So whoever works on a view holds the notices back,
// and they are delivered, in their order, when the outermost hold ends: still before the host's own call returns.
//
// Engine thread only.
#pragma once

#include <cstdint>

#include "Platform/Core/Z48Std.h"

class CMapService;

namespace z48Api {
class IProgressListener;
}

struct THostNotice {
    enum EKind {
        AnimationStarted,
        AnimationProgressed,
        AnimationEnded,
        MapRendered,
        ContentUpdated,
        SelectionUpdated,
        ZoomLevelUpdated,
    };

    CMapService* service;
    EKind kind;
    int32_t value = 0;                              // percent, code or status
    z48Api::IProgressListener* progress = nullptr;  // of the animation
};

class CHostNotices {
public:
    class THold {
    public:
        explicit THold(CHostNotices& notices) : m_notices(notices) { m_notices.Hold(); }
        ~THold() { m_notices.Release(); }
        THold(const THold&) = delete;
        THold& operator=(const THold&) = delete;

    private:
        CHostNotices& m_notices;
    };

    CHostNotices();

    void Hold() { ++m_holds; }
    void Release();

    // Delivered at once when nobody holds the notices back.
    void Post(const THostNotice& notice);
    // The service is about to go.
    void Forget(const CMapService& service);

private:
    void Deliver();

    z48std::vector<THostNotice> m_waiting;
    int32_t m_holds = 0;
    // What a listener calls does not deliver the notices that wait behind its own, unless it adds one to them.
    bool m_hasNews = false;
};
