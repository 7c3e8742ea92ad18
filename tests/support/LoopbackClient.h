// A client of a server in the engine, on this device. Nothing waits: the engine has to be ticked in between.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <string>

class LoopbackClient {
public:
    explicit LoopbackClient(uint16_t port) : m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        m_isConnected = connect(m_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    }
    ~LoopbackClient() { close(m_socket); }
    LoopbackClient(const LoopbackClient&) = delete;
    LoopbackClient& operator=(const LoopbackClient&) = delete;

    bool IsConnected() const { return m_isConnected; }
    // As much as the system takes.
    void Send(const std::string& bytes) { send(m_socket, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT); }
    // What has come.
    std::string Receive() {
        char buffer[4096];
        const ssize_t count = recv(m_socket, buffer, sizeof buffer, MSG_DONTWAIT);
        m_isClosed |= count == 0 || (count < 0 && errno != EAGAIN);
        return {buffer, static_cast<size_t>(std::max<ssize_t>(count, 0))};
    }
    bool IsClosed() const { return m_isClosed; }

private:
    int m_socket;
    bool m_isConnected = false;
    bool m_isClosed = false;
};
