/*
 * Collects wanted satellite squares, sends them as one request and remembers which are on their
 * way. A square leaves the pending list when it arrives; if its request ends first, it is refused
 * for a while. Refused squares are skipped until their time has passed.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatRequests.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"
#include "Platform/Time/Clock.h"
#include "Platform/Time/Time.h"

namespace {

// False when it is there already.
bool InsertSquare(z48std::vector<TSatSquareId>& squares, TSatSquareId square) {
    const auto at = std::ranges::lower_bound(squares, square);
    if (at != squares.end() && *at == square) return false;
    squares.insert(at, square);
    return true;
}

}  // namespace

bool CSatRequests::IsPending(TSatSquareId square) const {
    return std::ranges::binary_search(m_pending, square);
}

bool CSatRequests::IsRefused(TSatSquareId square) const {
    const auto refused = m_refused.find(square);
    return refused != m_refused.end() && z48PClock::Steady() < refused->second;
}

void CSatRequests::Add(TSatSquareId square) {
    if (!IsRefused(square)) InsertSquare(m_wanted, square);
}

void CSatRequests::OnRequestEnded(TSatSquareId square) {
    constexpr int64_t kPause = 60 * z48PTime::kPerSecond;
    // Still pending means that it never arrived, so it pauses for 60 seconds. One that has arrived
    // is no longer in the list and gets no pause.
    if (std::erase(m_pending, square) > 0) m_refused[square] = z48PClock::Steady() + kPause;
}

bool CSatRequests::HasPauseEnded() {
    const int64_t now = z48PClock::Steady();
    return std::erase_if(m_refused, [now](const auto& refused) { return refused.second <= now; }) > 0;
}

void CSatRequests::OnSquareDamaged(TSatSquareId square) {
    // The first damage is only noted, which leaves the square free to be fetched again. At the
    // second it is refused without end, until Cancel.
    if (!InsertSquare(m_damaged, square)) m_refused[square] = INT64_MAX;
}

void CSatRequests::RequestSquares() {
    // By index, since an insertion may move the vector's storage. When the top square goes in
    // ahead of i, the current one shifts by one and the extra ++i steps over it.
    for (size_t i = 0; i < m_wanted.size(); ++i) {
        const TSatSquareId top = TSatZoneLayout::GetZone(m_wanted[i]).zone;
        const bool isMissing = top != m_wanted[i] && !IsPending(top) && !m_cache.HasSquare(top);
        if (isMissing && !IsRefused(top) && InsertSquare(m_wanted, top)) ++i;
    }
    Send();
}

void CSatRequests::PrefetchBaseSquares() {
    if (!m_cache.IsOpen() || !m_scene.IsOnline()) return;
    for (int32_t half = 0; half < 2; ++half) {
        for (int32_t level = 0; level < 2; ++level) {
            const int32_t side = 1 << level;
            for (int32_t i = 0; i < side * side; ++i) {
                // Level 0 gives squares 0 and 1 in one row, level 1 gives 4 columns by 2 rows: 10
                // in all.
                const TSatSquareId square(half * side + i % side, i / side, level);
                if (!m_cache.HasSquare(square)) m_wanted.push_back(square);
            }
        }
    }
    Send();
}

void CSatRequests::Send() {
    // The list is emptied before sending. If sending fails, the squares are neither wanted nor
    // pending and have to be added again.
    const z48std::vector<TSatSquareId> squares = std::exchange(m_wanted, {});
    if (squares.empty() || !m_scene.SendSatelliteRequest(squares)) return;
    for (const TSatSquareId square : squares) InsertSquare(m_pending, square);
}
