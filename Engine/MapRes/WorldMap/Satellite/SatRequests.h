// Which satellite squares has the map server been asked for? Nobody asks for one twice while it is on its way.
#pragma once

#include "Engine/MapRes/WorldMap/Satellite/SatelliteScene.h"
#include "Platform/Core/Z48Std.h"

class CSatSquareCache;

class CSatRequests {
public:
    CSatRequests(ISatelliteScene& scene, CSatSquareCache& cache) : m_scene(scene), m_cache(cache) {}

    bool IsPending(TSatSquareId square) const;
    // For the next request, unless the server has failed to send it a moment ago.
    void Add(TSatSquareId square);
    // With each square goes the coarsest one of its zone, which stands in for all of it until they have come.
    void RequestSquares();
    // The two coarsest levels.
    void PrefetchBaseSquares();
    void OnSquareArrived(TSatSquareId square) { std::erase(m_pending, square); }
    // It may have arrived before.
    void OnRequestEnded(TSatSquareId square);
    // Whether the server may be asked again for any that it has failed to send. True once for each.
    bool HasPauseEnded();
    // The stored one can't be shown. The card may have spoilt it, so it is fetched once more.
    void OnSquareDamaged(TSatSquareId square);
    // Everything may be asked for again.
    void Cancel() { m_pending = m_wanted = m_damaged = {}, m_refused = {}; }

private:
    void Send();
    bool IsRefused(TSatSquareId square) const;

    ISatelliteScene& m_scene;
    CSatSquareCache& m_cache;

    z48std::vector<TSatSquareId> m_wanted;
    // These are ascending.
    z48std::vector<TSatSquareId> m_pending;
    z48std::vector<TSatSquareId> m_damaged;        // at least once
    z48std::map<TSatSquareId, int64_t> m_refused;  // not to be asked for until then, on the steady clock
};
