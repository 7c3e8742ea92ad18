/*
 * Takes the text before the next '<' off the front of the read buffer and hands it on trimmed,
 * even when nothing remains of it.
 */
#include "Engine/JSR293/Landmarks/LmxParser.h"

#include "Platform/Core/Unbuilt.h"

bool CLmxParser::Parse(z48PStream&) {
    Z48_UNBUILT(false);
}

bool CLmxParser::ParseText(z48PWString& buffer) {
    const int32_t tag = buffer.FindChar(u'<');
    if (tag < 0) return false;
    z48PWString text = buffer.Left(tag);
    text.Trim();
    if (tag > 0) buffer.Delete(0, tag);
    return m_handler.OnText(text);
}

bool CLmxParser::DiscardBuffer(z48PWString& buffer) {
    buffer.Clear();
    return true;
}
