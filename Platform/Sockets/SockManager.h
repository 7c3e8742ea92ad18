// One TCP connection as two buffers that the engine thread fills and drains without ever waiting: writers append to the
// send buffer, readers take from the receive buffer, and Flush, called once a frame, moves the bytes.
//
// A client connects to a host; a server listens on the loopback address and has one connection at a time. All values
// are little-endian. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Platform/IO/ByteCursor.h"
#include "Platform/Sockets/SockBuffer.h"
#include "Platform/Sockets/TCPSocket.h"

class z48PSockManager;
class z48PStream;

class z48PSockManagerListener {
public:
    virtual ~z48PSockManagerListener() = default;
    virtual void ConnectEvent(z48PSockManager& manager, bool success) = 0;
    virtual void DataReceived(z48PSockManager& manager, uint32_t count, bool success) = 0;
    virtual void DataSent(z48PSockManager& manager, uint32_t count, bool success) = 0;
    // Whether positions in the receive buffer may change now. If they do, all have moved down by the count.
    virtual bool CanCompact(z48PSockManager& manager) = 0;
    virtual void ReceiveBufferCompacted(z48PSockManager& manager, uint32_t count) = 0;
    // The connection is lost. It is closed after this call.
    virtual void FatalError(z48PSockManager& manager) = 0;
};

class z48PSockManager : public z48PHeapObject, private z48PStreamSocketObserver {
public:
    z48PSockManager() { m_socket.SetObserver(this); }

    // The slack lies behind the end of the receive buffer.
    bool InitBuffers(uint32_t receiveSize, uint32_t sendSize, uint32_t slack);
    z48PSockBuffer& GetReceiveBuffer() { return m_received; }
    z48PSockBuffer& GetSendBuffer() { return m_toSend; }

    void SetListener(z48PSockManagerListener* listener) { m_listener = listener; }
    void SetTimeout(uint32_t milliseconds) { m_socket.SetTimeout(milliseconds); }
    void SetAsynchronous(bool asynchronous) { m_socket.SetAsynchronous(asynchronous); }
    // Whether all that has arrived is received at once, not only what a single system call gives.
    void SetAutoReceive(bool autoReceive) { m_autoReceive = autoReceive; }
    // Of the system's own buffers for the connection; 0 leaves one as it is.
    bool SetSocketBufferSizes(uint32_t receiveSize, uint32_t sendSize);

    // To a host, as a rule in the background: ConnectEvent tells the outcome. Without a host it takes a connection
    // that waits at the listening socket.
    bool Connect(z48PWTextRef host, uint16_t port);
    // On the loopback address only. For port 0 the system chooses one.
    bool Listen(uint16_t& port);
    // A server takes a waiting connection in place of the current one, a client connects to the same address again.
    bool AcceptOrRetry();
    void Close(bool deleteListening);
    bool IsConnected() const { return m_socket.IsConnected(); }
    bool IsListening() const { return m_listening != nullptr; }
    bool GetLocalAddress(z48PWStringBase& text);

    // Moves what can be moved without waiting. False without a connection.
    bool Flush();
    // True when everything has gone out.
    bool SendAllBlocking() { return m_toSend.GetUnread().empty() || SendPending(true); }
    bool SendPending(bool wait);
    bool ReceiveExact(uint32_t count);
    bool ReceiveAvailable();
    void CompactReceiveBuffer();
    uint32_t RemoveReceived(uint32_t position, uint32_t count) { return m_received.Remove(position, count); }
    void ClearReceiveBuffer() { m_received.Clear(); }
    void ClearSendBuffer() { m_toSend.Clear(); }

    // Writers and readers answer false and change nothing when there is too little room or too little has arrived.
    bool WriteU8(uint8_t value) { return WriteValue(value); }
    bool WriteI8(int8_t value) { return WriteValue(value); }
    bool WriteU16(uint16_t value) { return WriteValue(value); }
    bool WriteU32(uint32_t value) { return WriteValue(value); }
    bool WriteI32(int32_t value) { return WriteValue(value); }
    bool WriteFloat(float value) { return WriteValue(value); }
    bool WriteU64(uint64_t value) { return WriteValue(value); }
    bool WriteI64(int64_t value) { return WriteValue(value); }
    bool WriteDouble(double value) { return WriteValue(value); }

    bool ReadU8(uint8_t& value) { return ReadValue(value); }
    bool ReadI8(int8_t& value) { return ReadValue(value); }
    bool ReadU16(uint16_t& value) { return ReadValue(value); }
    bool ReadI16(int16_t& value) { return ReadValue(value); }
    bool ReadU32(uint32_t& value) { return ReadValue(value); }
    bool ReadI32(int32_t& value) { return ReadValue(value); }
    bool ReadFloat(float& value) { return ReadValue(value); }
    bool ReadU64(uint64_t& value) { return ReadValue(value); }
    bool ReadI64(int64_t& value) { return ReadValue(value); }
    bool ReadDouble(double& value) { return ReadValue(value); }

    // Texts behind a 32-bit count of their units.
    bool WriteWString(z48PWTextRef text);
    bool ReadWString(z48PWStringBase& text);
    bool WriteCountedAString(z48PATextRef text);
    bool ReadCountedAString(z48PAStringBase& text);

    // Texts that end in a zero. Reading leaves the zero unread.
    bool WriteWStringZ(z48PWTextRef text);
    bool ReadWStringZ(z48PWStringBase& text);
    bool WriteAString(z48PATextRef text);
    bool ReadAString(z48PAStringBase& text);

    // The bytes moved: as many as asked for, or as fit or have arrived.
    uint32_t WriteFromStream(z48PStream& stream, uint32_t count);
    uint32_t ReadToStream(z48PStream& stream, uint32_t count);
    // Drops so many bytes, those that have not arrived yet included.
    void Skip(uint32_t count);

private:
    void ConnectionEvent(int32_t operation, z48PStreamSocket& socket, bool success) override;
    void DataTransferEvent(int32_t operation, uint32_t count, z48PStreamSocket& socket, bool success) override;
    void OnReceived(uint32_t count);
    void OnSent(uint32_t count);
    void LoseConnection();

    template <class T>
    bool WriteValue(T value) {
        return m_toSend.Write(&value, sizeof value);
    }
    template <class T>
    bool ReadValue(T& value) {
        return m_received.Read(&value, sizeof value);
    }
    template <class Char>
    bool WriteCounted(z48PTextRef<Char> text);
    template <class Char>
    bool ReadCounted(z48PStringBase<Char>& text);
    template <class Char>
    bool WriteTerminated(z48PTextRef<Char> text);
    template <class Char>
    bool ReadTerminated(z48PStringBase<Char>& text);
    template <class Char>
    bool WriteUnits(z48PTextRef<Char> text);
    template <class Char>
    bool ReadUnits(z48PStringBase<Char>& text, z48PByteCursor cursor, uint32_t count);

    z48PSockManagerListener* m_listener = nullptr;
    z48PSockBuffer m_received;
    z48PSockBuffer m_toSend;
    uint32_t m_toSkip = 0;  // bytes to drop as they arrive
    bool m_autoReceive = false;
    uint32_t m_closings = 0;  // tells one connection from the next
    std::optional<uint32_t> m_lostConnection;
    z48PTCPSocket m_socket;
    std::unique_ptr<z48PTCPSocket> m_listening;
};
