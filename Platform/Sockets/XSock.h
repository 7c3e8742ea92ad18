// IPv4 sockets.
//
// A socket is used by one thread at a time. Operations answer false, 0 or -1 when they fail and record the cause.
#pragma once

#include <netinet/in.h>

#include <cstdint>
#include <functional>
#include <optional>

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringBaseW.h"

inline constexpr char16_t kLoopback[] = u"127.0.0.1";

// The address that a text like "127.0.0.1" names. A null text is any address, or every one on the network.
std::optional<sockaddr_in> ParseAddress(z48PWTextRef text, bool broadcast = false);
// Ask the resolver, which may take long. A null host is this device. All addresses come in the resolver's order. The
// wait ends early when the function that is given answers that nobody wants them any more.
using TIsWanted = std::function<bool()>;
std::optional<sockaddr_in> ResolveHost(z48PWTextRef host);
bool ResolveAllHosts(z48PWTextRef host, z48std::vector<sockaddr_in>& addresses, const TIsWanted& isWanted = {});
bool AddressToText(const sockaddr_in& address, z48PWStringBase& text);
bool ResolveToText(z48PWTextRef host, z48PWStringBase& text);
// A dotted text gives its own address, a name asks the resolver.
bool FindAddresses(z48PWTextRef host, uint16_t port, z48std::vector<sockaddr_in>& addresses,
                   const TIsWanted& isWanted = {});

// Until poll reports one of the events or a failure. A negative time-out waits without limit; errno tells when it has
// run out.
bool WaitForDescriptor(int descriptor, short events, int32_t timeoutMs);

class z48PSocket : public z48PHeapObject {
public:
    z48PSocket() = default;
    virtual ~z48PSocket() { z48PSocket::Close(); }
    z48PSocket(const z48PSocket&) = delete;
    z48PSocket& operator=(const z48PSocket&) = delete;

    // A new socket in place of the old one. With a port it is bound to it on the loopback address.
    virtual bool Create(uint16_t port) = 0;
    virtual void Close();
    bool Bind(z48PWTextRef host, uint16_t port);

    bool HasDescriptor() const { return m_descriptor >= 0; }

protected:
    bool CreateOfType(int type, uint16_t port);
    bool SetupLocal(uint16_t port);
    // Reports a socket without a descriptor.
    bool CheckDescriptor() const;
    void Adopt(int descriptor, bool owned);
    // Forgets the descriptor without closing it.
    void Release();
    int GetDescriptor() const { return m_descriptor; }

private:
    int m_descriptor = -1;
    bool m_owned = false;  // closed with this object
};

class z48PUDPSocket : public z48PSocket {
public:
    bool Create(uint16_t port) override { return CreateOfType(SOCK_DGRAM, port); }
    // The bytes sent. A null host sends to everyone on the network.
    int32_t SendTo(z48PWTextRef host, uint16_t port, const void* buffer, uint32_t length);
};

class z48PStreamSocket;

// Told about every connection and every transfer, a failed one included, on the thread that uses the socket.
class z48PStreamSocketObserver {
public:
    virtual ~z48PStreamSocketObserver() = default;
    virtual void ConnectionEvent(int32_t operation, z48PStreamSocket& socket, bool success) = 0;
    virtual void DataTransferEvent(int32_t operation, uint32_t count, z48PStreamSocket& socket, bool success) = 0;
};

class z48PStreamSocket : public z48PSocket {
public:
    enum PAsyncOps : int32_t { Connecting = 1, Accepting = 2, Receiving = 3, Sending = 4, Resolving = 5 };
    enum class EOption { SendBuffer = 1, ReceiveBuffer = 2, ReuseAddress = 3, Broadcast = 4 };

    static constexpr uint32_t kDefaultTimeout = 5000;

    void SetObserver(z48PStreamSocketObserver* observer) { m_observer = observer; }
    // How long a connect, and each wait of a blocking transfer, may take.
    void SetTimeout(uint32_t milliseconds) { m_timeout = milliseconds; }
    uint32_t GetTimeout() const { return m_timeout; }
    // An asynchronous socket, as a new one is, connects and resolves in the background.
    void SetAsynchronous(bool asynchronous) { m_asynchronous = asynchronous; }
    bool IsAsynchronous() const { return m_asynchronous; }
    bool IsConnected() const { return m_connected; }

    void Close() override;
    virtual bool Connect(z48PWTextRef host, uint16_t port) = 0;

    // The bytes moved. Without blocking, 0 when the transfer would have to wait and -1 when the connection is lost;
    // with it, everything, or less when the connection is lost or the time has run out.
    int32_t Send(const void* buffer, uint32_t length, bool blocking);
    int32_t Receive(void* buffer, uint32_t length, bool blocking);
    // The same at once and without telling the observer; 0 when nothing came.
    int32_t ReceiveRaw(void* buffer, uint32_t length);

    bool Listen(int32_t backlog);
    // Takes a waiting connection into the target.
    bool Accept(z48PStreamSocket& target);
    // Wraps the connection of another socket, which loses it when ownership is taken.
    bool Attach(z48PStreamSocket& source, bool takeOwnership);
    void Detach();  // forgets the descriptor without closing it

    bool SetNonBlocking() { return SetBlocking(false); }
    bool SetBlocking(bool blocking);
    // At most so many microseconds; 0 waits without limit.
    bool WaitReadable(uint32_t timeout);
    bool WaitWritable(uint32_t timeout);
    // Bytes that can be read without waiting.
    int32_t GetAvailable();

    // Fill in the dotted address and answer the port.
    int32_t GetPeerName(z48PWStringBase& text);
    int32_t GetSockName(z48PWStringBase& text);

    bool SetOption(EOption kind, int32_t value);
    int32_t GetSocketOption(EOption kind);
    int32_t GetReceiveBufferSize() { return GetSocketOption(EOption::ReceiveBuffer); }
    int32_t GetSocketError();

protected:
    void SetConnected(bool connected) { m_connected = connected; }
    void NotifyConnection(int32_t operation, bool success);
    void NotifyDataTransfer(int32_t operation, uint32_t count, bool success);

private:
    struct TTransfer;
    int32_t Transfer(const TTransfer& kind, void* buffer, uint32_t length, bool blocking);
    int32_t TransferAll(const TTransfer& kind, uint8_t* buffer, uint32_t length);
    int32_t GetName(int (*query)(int, sockaddr*, socklen_t*), z48PWStringBase& text);

    uint32_t m_timeout = kDefaultTimeout;
    z48PStreamSocketObserver* m_observer = nullptr;
    bool m_connected = false;
    bool m_asynchronous = true;
};
