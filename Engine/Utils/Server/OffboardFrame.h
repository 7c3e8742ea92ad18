// Builds one frame in the send buffer of the connection: its length in 32 bits, the command's word, the body. A frame
// that isn't finished leaves no trace, also when memory runs out on the way.
//
//     COffboardFrame frame(sockets, word);
//     frame.Write(mapId);
//     return frame.Finish("InitMap");
#pragma once

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Sockets/SockManager.h"
#include "Platform/Text/LanguageCode.h"

class COffboardFrame {
public:
    COffboardFrame(z48PSockManager& sockets, uint32_t word)
        : m_sockets(sockets), m_begin(sockets.GetSendBuffer().GetWritePosition()) {
        Write(uint32_t{0});
        Write(word);
    }
    ~COffboardFrame() {
        if (!m_isFinished) m_sockets.GetSendBuffer().SetWritePosition(m_begin);
    }
    COffboardFrame(const COffboardFrame&) = delete;
    COffboardFrame& operator=(const COffboardFrame&) = delete;

    template <class T>
    requires std::is_arithmetic_v<T>
    void Write(T value) { Note(m_sockets.GetSendBuffer().Write(&value, sizeof value)); }
    void Write(const vec2i& place) {
        Write(place.x);
        Write(place.y);
    }
    // Behind the count of its units.
    void Write(z48PWTextRef text) { Note(m_sockets.WriteWString(text)); }
    void Write(const TLanguageCode& code) { WriteBytes({reinterpret_cast<const uint8_t*>(&code), sizeof code}); }
    void WriteBytes(std::span<const uint8_t> bytes) {
        Note(m_sockets.GetSendBuffer().Write(bytes.data(), static_cast<uint32_t>(bytes.size())));
    }
    // The frame will fail.
    void Fail() { Note(false); }

    // The name is for the log.
    [[nodiscard]] bool Finish(const char* name) {
        if (m_failedStep != 0) {
            Z48_RAISE(excNotEnoughSpace, 0);
            Z48_LOG(Error, "%s_Command error %i", name, m_failedStep);
            return false;
        }
        const auto length = static_cast<uint32_t>(GetBytes().size() - sizeof(uint32_t));
        std::memcpy(m_sockets.GetSendBuffer().GetData() + m_begin, &length, sizeof length);
        m_isFinished = true;
        return true;
    }
    std::span<const uint8_t> GetBytes() const {
        z48PSockBuffer& buffer = m_sockets.GetSendBuffer();
        return {buffer.GetData() + m_begin, buffer.GetWritePosition() - m_begin};
    }

private:
    void Note(bool written) {
        ++m_step;
        if (!written && m_failedStep == 0) m_failedStep = m_step;
    }

    z48PSockManager& m_sockets;
    const uint32_t m_begin;
    int32_t m_step = 0;
    int32_t m_failedStep = 0;
    bool m_isFinished = false;
};
