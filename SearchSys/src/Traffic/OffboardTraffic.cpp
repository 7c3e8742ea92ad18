/*
 * Asks the map server for the traffic messages around a place and passes its answer on to one
 * listener. Start sends the request, OnServerReply hands over the data, and OnServerRequestEnded
 * turns the outcome into a completion or an error code. Errors go through Fail, which ends the
 * busy state before the listener hears of it.
 */
#include "SearchSys/src/Traffic/OffboardTraffic.h"

#include "Platform/Core/Log.h"
#include "Platform/IO/MemStream.h"

namespace {

constexpr int32_t kRequestId = 0;

// As the handler of the messages knows them.
constexpr int32_t kUnreadable = -1;
constexpr int32_t kCancelled = -3;
constexpr int32_t kNoConnection = -22;
constexpr int32_t kServerError = 400;

}  // namespace

void COffboardTraffic::Init(IExtrasListener* listener) {
    m_listener = listener;
    if (listener) listener->OnExtrasAttach();
}

void COffboardTraffic::Start() {
    m_count = 0;
    // Halves the sum and undoes the scaling of the area in one division. The sum needs 64 bits:
    // 1500000000 and 2000000000 already exceed an int32_t together.
    constexpr int64_t kBoth = 2 * TTmcRequestArea::kUnitsPerMapUnit;
    const recti& box = m_area.box;
    const vec2i centre(static_cast<int32_t>((int64_t{box.minX} + box.maxX) / kBoth),
                       static_cast<int32_t>((int64_t{box.minY} + box.maxY) / kBoth));
    m_isBusy = m_server.Tmc_Command({.mapId = m_area.mapId,
                                     .place = centre,
                                     .radius = m_radius,
                                     .language = m_area.language,
                                     .requestId = kRequestId},
                                    *this, m_statistics);
    // A request that was not accepted is reported from within Start, so the caller must have its
    // own state ready before.
    if (!Z48_LOG_UNLESS(m_isBusy, "Failure during the attempt to send command to server for TMCs !")) {
        Fail(kNoConnection);
    }
}

void COffboardTraffic::Cancel() {
    if (!m_isBusy) return;
    m_server.TmcCancel_Command(kRequestId, *this, m_statistics);
    Fail(kCancelled);
}

void COffboardTraffic::Fail(int32_t code) {
    m_isBusy = false;
    if (m_listener) m_listener->OnExtrasError(code);
}

bool COffboardTraffic::OnServerReply(const TServerRequest&, std::span<const uint8_t> reply) {
    constexpr uint8_t kReplaces = 0x40;
    if (reply.empty()) return false;
    if (!m_listener) return true;
    // The first byte holds flags, and the stream begins behind it.
    z48PBinMem data(reply.subspan(1));
    const std::optional<int32_t> count = m_listener->OnExtrasData(data, reply[0] & kReplaces);
    if (count) m_count = *count;
    return count.has_value();
}

void COffboardTraffic::OnServerRequestEnded(const TServerRequest&, EServerOutcome outcome) {
    m_isBusy = false;
    switch (outcome) {
        case EServerOutcome::Answered:
            if (m_listener) m_listener->OnExtrasComplete(m_count);
            return;
        case EServerOutcome::Refused:
            return Fail(kServerError);
        case EServerOutcome::Unreadable:
            return Fail(kUnreadable);
        case EServerOutcome::Lost:
            return Fail(kNoConnection);
    }
}
