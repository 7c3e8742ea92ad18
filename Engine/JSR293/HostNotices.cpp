#include "Engine/JSR293/HostNotices.h"

#include <new>
#include <utility>

#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Core/Exception.h"

// With room for more than a frame or an operation has to tell, so that none is lost when memory runs out.
CHostNotices::CHostNotices() {
    constexpr size_t kRoom = 16;
    m_waiting.reserve(kRoom);
}

void CHostNotices::Release() {
    if (--m_holds == 0 && std::exchange(m_hasNews, false)) Deliver();
}

void CHostNotices::Post(const THostNotice& notice) {
    const THold hold(*this);
    m_waiting.push_back(notice);
    m_hasNews = true;
}

void CHostNotices::Forget(const CMapService& service) {
    std::erase_if(m_waiting, [&](const THostNotice& notice) { return notice.service == &service; });
}

void CHostNotices::Deliver() {
    while (!m_waiting.empty()) {
        const THostNotice notice = m_waiting.front();
        m_waiting.erase(m_waiting.begin());
        try {
            notice.service->TellHost(notice);
        } catch (const std::bad_alloc&) {  // out of what the listener has called
            Z48_RAISE(excMemory, 0);
        }
    }
}
