/*
 * Turns error codes and message numbers into the text for the user, where a map message from
 * SetMessage takes precedence over the general ones that SetCode picks.
 */
#include "Engine/ApiImpl/Values/EngineError.h"

#include <iterator>

namespace {

// The position is the message number. MessageOf names some by number, so new texts belong at the
// end.
constexpr const char16_t* kMessages[] = {
    u"This map file is wrong. Please update your maps.",
    u"This map version is too old. Please update your maps.",
    u"This map version is too new. Please update your application.",
    u"Error loading map",
    u"Error services initialization",
    u"Error loading internal engine resource",
    u"Error during I/O operation",
    u"Error loading font",
    u"Error allocating memory",
    u"Error invalid input",
};

int32_t MessageOf(int32_t code) {
    switch (code) {
        case z48Api::KResourceMissing:
            return 5;
        case z48Api::KIoError:
            return 6;
        case z48Api::KOutOfMemory:
            return 8;
        case z48Api::KBadArgument:
            return 9;
        default:
            return z48EngineError::kNoMessage;
    }
}

}  // namespace

void z48EngineError::SetCode(int32_t code) {
    m_code = code;
    const int32_t id = MessageOf(code);
    // The code is stored in any case; the text stays if there is none for this code or a map
    // message holds.
    if (id == kNoMessage || m_stopsFrames) return;
    m_messageId = id;
    m_message = kMessages[id];
}

void z48EngineError::SetMessage(int32_t id) {
    m_stopsFrames = id >= 0 && id < static_cast<int32_t>(std::size(kMessages));
    m_messageId = m_stopsFrames ? id : kNoMessage;
    if (m_stopsFrames) m_message = kMessages[id];
}
