// The requests that the map server has not answered to the end. A byte of their frames pairs them with their answers.
#pragma once

#include <algorithm>
#include <memory>
#include <optional>

#include "Engine/Utils/OffboardCommObserver.h"
#include "Engine/Utils/Server/OffboardCommands.h"
#include "Platform/Core/Z48Std.h"

struct TPendingRequest {
    // The numbers are those of the commands.
    enum class EKind : uint16_t {
        InitMap = 1000,
        CheckMapServer = 1020,
        DrawData = 2000,
        SatDrawData = 2010,
        Search = 3000,
        Route = 4000,
        Tmc = 5000,
    };
    EKind kind = EKind::InitMap;
    std::shared_ptr<COffboardCommObserver::TCounts> counts{};

    // Null for what the map view asks, when the requester has gone, and once it has been told of the end.
    IOffboardRequester* requester = nullptr;
    TServerRequest request{};

    uint32_t tilesInFlight = 0;  // of those that count, see COffboardComm::GetFreeTilePlaces
    bool onlyBuildings = false;
    uint32_t mapId = 0;  // of the tiles, or of the package
    z48std::vector<TTileId> tiles{};
    z48std::vector<uint64_t> squares{};
};

class CPendingRequests {
public:
    // The sequence byte for the next frame.
    uint8_t AdvanceSequence() { return m_sequence = m_sequence >= kLastSequence ? 0 : m_sequence + 1; }
    uint8_t GetSequence() const { return m_sequence; }

    // False while a request of 254 requests ago still waits.
    bool Add(uint8_t sequence, const TPendingRequest& request) {
        return m_requests.try_emplace(sequence, request).second;
    }
    void Remove(uint8_t sequence) { m_requests.erase(sequence); }
    TPendingRequest* Find(uint8_t sequence) {
        const auto found = m_requests.find(sequence);
        return found == m_requests.end() ? nullptr : &found->second;
    }
    // The first one of that kind that the condition holds for is taken out.
    template <class TCondition>
    bool Cancel(TPendingRequest::EKind kind, TCondition condition) {
        for (auto it = m_requests.begin(); it != m_requests.end(); ++it) {
            if (it->second.kind != kind || !condition(it->second)) continue;
            m_requests.erase(it);
            return true;
        }
        return false;
    }
    void Forget(const IOffboardRequester& requester) {
        for (auto& [sequence, request] : m_requests) {
            if (request.requester == &requester) request.requester = nullptr;
        }
    }

    size_t GetCount() const { return m_requests.size(); }
    // The server has to calculate, and not only to send what it has.
    bool HasCalculation() const {
        return std::ranges::any_of(m_requests, [](const auto& entry) {
            const TPendingRequest::EKind kind = entry.second.kind;
            return kind == TPendingRequest::EKind::Search || kind == TPendingRequest::EKind::Route;
        });
    }
    uint32_t GetTilesInFlight() const {
        uint32_t count = 0;
        for (const auto& [sequence, request] : m_requests) count += request.tilesInFlight;
        return count;
    }
    void ForgetTilesInFlight() {
        for (auto& [sequence, request] : m_requests) request.tilesInFlight = 0;
    }

    // Each requester hears once that its request has ended, and may send new ones then. The request itself stays until
    // the server has closed it.
    void End(uint8_t sequence, EServerOutcome outcome) {
        TPendingRequest* const request = Find(sequence);
        if (!request || !request->requester) return;
        const TServerRequest told = request->request;
        std::exchange(request->requester, nullptr)->OnServerRequestEnded(told, outcome);
    }
    void EndAll(EServerOutcome outcome) {
        while (!m_requests.empty()) {
            const uint8_t sequence = m_requests.begin()->first;
            End(sequence, outcome);
            Remove(sequence);
        }
    }

private:
    static constexpr uint8_t kLastSequence = 253;

    uint8_t m_sequence = 0;
    z48std::map<uint8_t, TPendingRequest> m_requests;
};
