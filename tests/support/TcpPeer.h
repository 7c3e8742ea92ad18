// The other end of a TCP connection, on the loopback address. It waits in a thread of its own for one connection after
// the other and plays its script with each:
//
//     TcpPeer peer([](TcpPeer::Connection& connection) {
//         if (connection.Receive(4) == "ping") connection.Send("pong");
//     });
//     socket.Connect(u"127.0.0.1", peer.GetPort());
//
// The connection is closed when the script returns.
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class TcpPeer {
public:
    class Connection {
    public:
        explicit Connection(int descriptor) : m_descriptor(descriptor) {}

        void Send(const std::string& bytes);
        // So many bytes, or fewer when the connection ends or nothing comes for 10 seconds.
        std::string Receive(size_t count);
        std::string ReceiveUntil(const std::string& end);
        // However long it takes; false when the connection ends.
        bool WaitForData();
        // Whether more lies there already.
        bool HasData();
        // What comes until the other end closes.
        std::string ReceiveAll() { return Receive(SIZE_MAX); }
        // Ends the connection the hard way.
        void Reset();

    private:
        int m_descriptor;
    };
    using Script = std::function<void(Connection& connection)>;

    explicit TcpPeer(Script script);
    ~TcpPeer();
    TcpPeer(const TcpPeer&) = delete;
    TcpPeer& operator=(const TcpPeer&) = delete;

    uint16_t GetPort() const { return m_port; }

private:
    void Serve();

    Script m_script;
    uint16_t m_port = 0;
    int m_listener;
    std::mutex m_lock;
    int m_current = -1;  // the connection being served
    bool m_closing = false;
    std::thread m_thread;
};

// A listener whose queue is full: connecting to it takes forever.
class FullListener {
public:
    FullListener();
    ~FullListener();
    FullListener(const FullListener&) = delete;
    FullListener& operator=(const FullListener&) = delete;

    uint16_t GetPort() const { return m_port; }

private:
    std::vector<int> m_descriptors;
    uint16_t m_port = 0;
};
