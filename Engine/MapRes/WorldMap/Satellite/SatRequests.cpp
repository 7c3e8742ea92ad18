#include "Engine/MapRes/WorldMap/Satellite/SatRequests.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"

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

void CSatRequests::Add(TSatSquareId square) {
    if (!std::ranges::binary_search(m_refused, square)) InsertSquare(m_wanted, square);
}

void CSatRequests::OnRequestEnded(TSatSquareId square) {
    if (std::erase(m_pending, square) > 0) InsertSquare(m_refused, square);
}

void CSatRequests::OnSquareDamaged(TSatSquareId square) {
    if (!InsertSquare(m_damaged, square)) InsertSquare(m_refused, square);
}

void CSatRequests::RequestSquares() {
    for (size_t i = 0; i < m_wanted.size(); ++i) {
        const TSatSquareId top = TSatZoneLayout::GetZone(m_wanted[i]).zone;
        const bool isMissing = top != m_wanted[i] && !IsPending(top) && !m_cache.HasSquare(top);
        if (isMissing && !std::ranges::binary_search(m_refused, top) && InsertSquare(m_wanted, top)) ++i;
    }
    Send();
}

void CSatRequests::PrefetchBaseSquares() {
    if (!m_cache.IsOpen() || !m_scene.IsOnline()) return;
    for (int32_t half = 0; half < 2; ++half) {
        for (int32_t level = 0; level < 2; ++level) {
            const int32_t side = 1 << level;
            for (int32_t i = 0; i < side * side; ++i) {
                const TSatSquareId square(half * side + i % side, i / side, level);
                if (!m_cache.HasSquare(square)) m_wanted.push_back(square);
            }
        }
    }
    Send();
}

void CSatRequests::Send() {
    const z48std::vector<TSatSquareId> squares = std::exchange(m_wanted, {});
    if (squares.empty() || !m_scene.SendSatelliteRequest(squares)) return;
    for (const TSatSquareId square : squares) InsertSquare(m_pending, square);
}
