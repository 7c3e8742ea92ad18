// The engine's last error: a code for callers whose operation has none of its own to answer, and a text for the user.
#pragma once

#include <cstdint>

#include "Platform/Api/ApiResult.h"

class z48EngineError {
public:
    static constexpr int32_t kNoMessage = -1;

    void SetCode(int32_t code);
    int32_t GetCode() const { return m_code; }

    // What is wrong with a map, by its number in the list of messages. It stops the frames until the refused map is
    // dropped, which takes the message back with kNoMessage.
    void SetMessage(int32_t id);
    int32_t GetMessageId() const { return m_messageId; }
    // The last one that there was.
    const char16_t* GetMessage() const { return m_message; }
    bool StopsFrames() const { return m_stopsFrames; }

private:
    int32_t m_code = z48Api::KNoError;
    int32_t m_messageId = kNoMessage;
    const char16_t* m_message = u"";
    bool m_stopsFrames = false;
};
