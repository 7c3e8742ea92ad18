// Asks the address service which map servers there are: one HTTP request that describes device, application and
// network, and an answer with a server to a line.
//
//     server=203.0.113.7 load=2
//     misc country=DEU msg=0x4F4B
//
// The service's own addresses are tried one after the other. Engine thread only, which never waits.
#pragma once

#include <optional>

#include "Platform/Sockets/TCPSocket.h"

class TServerIPResolver : private z48PStreamSocketObserver {
public:
    static constexpr uint16_t kPort = 80;

    struct TAnswer {
        z48std::vector<z48PAString> servers;
        z48PAString country;  // three letters; empty when it is not told
        z48PAString error;
    };
    // What stands behind the header of the service's answer.
    static TAnswer Parse(std::string_view body);

    explicit TServerIPResolver(uint16_t port = kPort) : m_port(port) { m_socket.SetObserver(this); }

    // The outcome is told by Poll, also that of a start that fails.
    void Start(z48PWTextRef host, const z48PAString& query);
    void Cancel();

    enum class EState : uint8_t { Idle, Asking, Answered, Failed };
    // Once a frame. An answer with servers, or a failure, is told once.
    EState Poll(TAnswer& answer);

private:
    void ConnectionEvent(int32_t operation, z48PStreamSocket& socket, bool success) override;
    void DataTransferEvent(int32_t operation, uint32_t count, z48PStreamSocket& socket, bool success) override;
    // To the next address of the service; there may be none left.
    void Connect();
    void TryNext();
    void Receive();
    // Nothing while the answer is not complete.
    static std::optional<std::string_view> FindBody(std::string_view reply);
    static std::optional<std::string_view> FindChunk(std::string_view body);

    const uint16_t m_port;
    EState m_state = EState::Idle;
    z48std::vector<z48PWString> m_addresses;
    size_t m_next = 0;
    bool m_isLost = false;  // the connection under way
    int64_t m_askedAt = 0;
    z48PAString m_query;
    z48std::vector<char> m_reply;
    TAnswer m_answer;
    z48PTCPSocket m_socket;
};
