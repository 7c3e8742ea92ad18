// Has a name been read that a tile of the map keeps?
//
// That a road or a place has no name is kept, too. What could not be read just now is read again after a while.
#pragma once

#include "Platform/Core/Retry.h"

class CNameReading {
public:
    // Calls the step that reads the name, which answers whether there is one, unless that has been settled. False as
    // long as it is not.
    template <class F>
    bool Settle(F read) {
        if (!m_isSettled && m_retry.IsDue()) {
            m_isSettled = m_retry.Try(read, z48PRetry::kSecond) || !m_retry.IsPending();
        }
        return m_isSettled;
    }

private:
    z48PRetry m_retry;
    bool m_isSettled = false;
};
