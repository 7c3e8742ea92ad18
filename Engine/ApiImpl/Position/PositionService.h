// Tells the host where the vehicle is, and each of its listeners no more often than that wants to know.
//
// There is one for all who ask, and it is the one that gives the engine its source. Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/Position.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Platform/Core/WalkList.h"

class CGpsSys;

namespace z48ApiImpl {

class CPositionService final : public z48Api::IPositionService, public z48PHeapObject {
public:
    using TStatus = z48Api::IPositionSource::TStatus;

    explicit CPositionService(CGpsSys& gps) : m_gps(gps) {}
    ~CPositionService() override;
    CPositionService(const CPositionService&) = delete;
    CPositionService& operator=(const CPositionService&) = delete;

    // None leaves the one that is there.
    void SetPositionSource(z48Api::IPositionSource* source);
    // For each position that guidance has, with the source's status. Of a simulated drive only the present position
    // counts, and nobody is told.
    void UpdatePositionAndState(const z48Api::IPosition& position, TStatus status, bool isSimulated);

    z48Api::EApiResult AddPositionListener(z48Api::IPositionListener* listener, int32_t intervalMs) override;
    z48Api::EApiResult RemovePositionListener(z48Api::IPositionListener* listener) override;
    int32_t GetUpdateInterval() const override;

    const z48Api::IPosition& GetPosition() const override { return m_position; }
    const z48Api::IPosition& GetLastValidPosition() const override { return m_lastValid; }
    TStatus GetStatus() const override { return m_status; }
    z48Api::ITravelStatistics& GetMotionStatistics() override { return m_statistics; }

    z48Api::EApiResult SetAccelerationSource(z48Api::IAccelerationSource* source) override;
    void Stop() override;
    // Others may still use it.
    void Release() override {}

private:
    struct TListening : z48PHeapObject {
        TListening(z48Api::IPositionListener& to, int32_t interval);

        z48Api::IPositionListener& listener;
        int32_t intervalMs;
        int64_t lastTold;  // microseconds of the steady clock
    };

    void TellListeners();

    CGpsSys& m_gps;
    TStatus m_status = TStatus::NoFix;
    CPositionImpl m_position;
    CPositionImpl m_lastValid;
    CTravelStatisticsImpl m_statistics;
    z48std::vector<std::unique_ptr<TListening>> m_listenings;
    z48PWalkList<TListening> m_order;  // the same, to be walked while it changes
};

}  // namespace z48ApiImpl
