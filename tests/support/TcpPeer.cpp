/*
 * Plays the server side of TCP connections for tests. A thread accepts one connection at a time,
 * hands it to the script and closes it afterwards. The destructor shares the lock, the closing
 * flag and the current descriptor with that thread, so that it can wake it from a blocking call
 * and join it. A second class fills the queue of a listener that never accepts.
 */
#include "tests/support/TcpPeer.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>

namespace {

constexpr int kPatience = 10'000;  // milliseconds

sockaddr_in Loopback(uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(port);
    return address;
}

// A listening socket on a port of the system's choice.
int Listen(int backlog, uint16_t& port) {
    const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = Loopback(0);
    socklen_t size = sizeof address;
    const auto generic = reinterpret_cast<sockaddr*>(&address);
    // Binding to port 0 lets the system choose, and getsockname writes the chosen port back into
    // the address.
    if (bind(descriptor, generic, size) < 0 || listen(descriptor, backlog) < 0 ||
        getsockname(descriptor, generic, &size) < 0) {
        ADD_FAILURE() << "no listening socket";
    }
    port = ntohs(address.sin_port);
    return descriptor;
}

}  // namespace

void TcpPeer::Connection::Send(const std::string& bytes) {
    for (size_t sent = 0; sent < bytes.size();) {
        // The system may take only a part, so the loop goes on behind it. MSG_NOSIGNAL keeps a
        // closed connection from raising SIGPIPE, which would end the test program.
        const ssize_t count = send(m_descriptor, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) return;  // the test looks at what its own end makes of it
        sent += static_cast<size_t>(count);
    }
}

std::string TcpPeer::Connection::Receive(size_t count) {
    std::string bytes;
    while (bytes.size() < count) {
        char buffer[4096];
        pollfd entry{m_descriptor, POLLIN, 0};
        if (poll(&entry, 1, kPatience) != 1) break;
        // Asks for no more than is missing, so that the rest stays for the next call: with 4096 of
        // 5000 bytes held, at most 904. The patience starts anew with each piece.
        const ssize_t received = recv(m_descriptor, buffer, std::min(sizeof buffer, count - bytes.size()), 0);
        if (received <= 0) break;
        bytes.append(buffer, static_cast<size_t>(received));
    }
    return bytes;
}

// Goes byte by byte, so that nothing behind the end mark is taken from the socket. If the
// connection ends or falls silent first, the result lacks the mark.
std::string TcpPeer::Connection::ReceiveUntil(const std::string& end) {
    std::string bytes;
    while (!bytes.ends_with(end)) {
        const std::string next = Receive(1);
        if (next.empty()) break;
        bytes += next;
    }
    return bytes;
}

bool TcpPeer::Connection::WaitForData() {
    char byte = 0;
    // Peeking leaves the byte for the next Receive.
    return recv(m_descriptor, &byte, sizeof byte, MSG_PEEK) > 0;
}

bool TcpPeer::Connection::HasData() {
    char byte = 0;
    return recv(m_descriptor, &byte, sizeof byte, MSG_PEEK | MSG_DONTWAIT) > 0;
}

void TcpPeer::Connection::Reset() {
    // Lingering for zero seconds makes close discard unsent data and send a reset. That happens
    // only when the script has returned and Serve closes the descriptor.
    const linger hard{1, 0};
    setsockopt(m_descriptor, SOL_SOCKET, SO_LINGER, &hard, sizeof hard);
}

// Listen writes m_port while m_listener is being initialized. This relies on m_port being declared
// earlier, or its own initializer would set it back to 0.
TcpPeer::TcpPeer(Script script) : m_script(std::move(script)), m_listener(Listen(8, m_port)) {
    m_thread = std::thread(&TcpPeer::Serve, this);
}

TcpPeer::~TcpPeer() {
    {
        std::lock_guard lock(m_lock);
        m_closing = true;
        // Shutting down wakes the thread from accept4, or from a send or receive in the script.
        // The listener is closed only after the join, so its number can't be reused while the
        // thread still needs it.
        shutdown(m_listener, SHUT_RDWR);
        if (m_current >= 0) shutdown(m_current, SHUT_RDWR);
    }
    m_thread.join();
    close(m_listener);
}

void TcpPeer::Serve() {
    while (true) {
        const int descriptor = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
        {
            std::lock_guard lock(m_lock);
            // A connection accepted just as the destructor took the lock is closed here without
            // being served.
            if (m_closing || descriptor < 0) {
                if (descriptor >= 0) close(descriptor);
                return;
            }
            m_current = descriptor;
        }
        Connection connection(descriptor);
        m_script(connection);
        // Both happen under one lock, so the destructor can't shut down a number that the system
        // has meanwhile given to something else.
        std::lock_guard lock(m_lock);
        m_current = -1;
        close(descriptor);
    }
}

FullListener::FullListener() {
    m_descriptors.push_back(Listen(0, m_port));
    const sockaddr_in address = Loopback(m_port);
    bool full = false;
    while (!full && m_descriptors.size() < 16) {
        const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        m_descriptors.push_back(descriptor);
        connect(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address);
        pollfd entry{descriptor, POLLOUT, 0};
        // A connection that isn't decided after 50 milliseconds found no room in the queue. The
        // earlier sockets stay open to keep their places, up to 15 beside the listener.
        full = poll(&entry, 1, 50) == 0;
    }
    EXPECT_TRUE(full);
}

FullListener::~FullListener() {
    for (const int descriptor : m_descriptors) close(descriptor);
}
