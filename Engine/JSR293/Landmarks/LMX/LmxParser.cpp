/*
 * Cuts an XML stream into pieces that end in '>' and reports their tags and texts to the handler.
 * CPieceReader reads blocks, joins bytes to units and decodes a whole piece at once. Parse then
 * repeats ParseStep until the buffer is empty: "Home</name>" gives first a text and then an end
 * tag. A step therefore has to shorten the buffer or return false, or the loop would not end.
 * Whether tags match is left to the handler.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxParser.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/IO/StreamBase.h"

// Cuts a stream into pieces that end in '>', and turns them into UTF-16.
class CLmxParser::CPieceReader {
public:
    enum class EResult { Piece, End, Broken };

    explicit CPieceReader(z48PStream& stream) : m_stream(stream) {}

    bool ReadByteOrderMark() {
        // The first block has to hold three bytes, the length of the longest mark, so a shorter
        // document is refused.
        if (!Refill() || m_end < 3) return false;
        const std::string_view start(m_block, m_end);
        if (start.starts_with("\xEF\xBB\xBF")) {
            m_encoding = EEncoding::Utf8;
            m_next = 3;
        } else if (start.starts_with("\xFF\xFE")) {
            m_encoding = EEncoding::Utf16;
            m_next = 2;
        }
        return !start.starts_with("\xFE\xFF");  // big-endian
    }

    // False when the document can't be in that encoding.
    bool Declare(std::u16string_view encoding) {
        // After a UTF-16 mark the declaration can only confirm it. Otherwise UTF-8 applies from
        // the next piece on; the declaration itself has been decoded by then.
        if (m_encoding == EEncoding::Utf16) return encoding == u"UTF-16";
        m_encoding = EEncoding::Utf8;
        return encoding == u"UTF-8";
    }

    // Without the blanks before it.
    EResult Read(z48PWString& piece) {
        m_units.clear();
        // In UTF-8 the units are single bytes. Comparing them with '>' is still right, because the
        // bytes of longer characters are all 0x80 or above.
        for (char16_t unit = 0; unit != u'>';) {
            if (!ReadUnit(unit)) return IsCleanEnd(piece) ? EResult::End : EResult::Broken;
            // Zeros are skipped like blanks as long as the piece is empty, so padding behind the
            // last tag does no harm. Inside a piece a zero breaks the document.
            if (m_units.empty() && (unit == 0 || kBlanks.find(unit) != kBlanks.npos)) continue;
            if (unit == 0 || m_units.size() == kMaxPiece) return EResult::Broken;
            m_units.push_back(unit);
        }
        return Decode(piece) ? EResult::Piece : EResult::Broken;
    }

private:
    enum class EEncoding { Ascii, Utf8, Utf16 };

    bool Refill() {
        m_next = 0;
        m_end = m_stream.Read(m_block, sizeof m_block);
        return m_end > 0;
    }

    bool ReadUnit(char16_t& unit) {
        if (m_next == m_end && !Refill()) return false;
        unit = static_cast<uint8_t>(m_block[m_next++]);
        if (m_encoding != EEncoding::Utf16) return true;
        // The two bytes of a unit can lie in different blocks, so the block may have to be
        // refilled between them. The low byte comes first: 3C 00 is '<'.
        if (m_next == m_end && !Refill()) return false;
        unit = static_cast<char16_t>(unit | static_cast<uint8_t>(m_block[m_next++]) << 8);
        return true;
    }

    // The stream has not failed, and only blanks stand behind the last tag.
    bool IsCleanEnd(z48PWString& rest) {
        // A U+200E in UTF-8 is the bytes E2 80 8E, none of which is a blank by itself. So what is
        // left has to be decoded before it can be judged.
        return m_stream.GetRemaining() <= 0 && (m_units.empty() || (Decode(rest) && rest.IsEmpty()));
    }

    bool Decode(z48PWString& piece) {
        const auto isAscii = [](char16_t unit) { return unit < 0x80; };
        if (m_encoding == EEncoding::Utf16 || std::ranges::all_of(m_units, isAscii)) {
            return piece.Assign({m_units.data(), m_units.size()});
        }
        // A byte of 0x80 or above can't be understood before an encoding is known.
        if (m_encoding == EEncoding::Ascii) return false;
        const z48std::vector<char> bytes(m_units.begin(), m_units.end());
        if (!piece.AssignA({bytes.data(), bytes.size()})) return false;
        piece.TrimLeft();
        return true;
    }

    z48PStream& m_stream;
    EEncoding m_encoding = EEncoding::Ascii;
    char m_block[4096];
    uint32_t m_next = 0;
    uint32_t m_end = 0;
    z48std::vector<char16_t> m_units;  // of the piece, as they stand in the file
};

bool CLmxParser::Parse(z48PStream& stream) {
    CPieceReader reader(stream);
    if (!reader.ReadByteOrderMark()) return false;
    for (z48PWString buffer;;) {
        const CPieceReader::EResult result = reader.Read(buffer);
        if (result != CPieceReader::EResult::Piece) return result == CPieceReader::EResult::End;
        while (!buffer.IsEmpty()) {
            if (!ParseStep(buffer, reader)) return false;
        }
    }
}

bool CLmxParser::ParseStep(z48PWString& buffer, CPieceReader& reader) {
    if (buffer[0] != u'<') return ParseText(buffer);
    // There is a second character, since the buffer starts with '<' and ends with '>'.
    switch (buffer[1]) {
        case u'?':
            return ParseDeclaration(buffer, reader);
        case u'!':
            return buffer.View().starts_with(u"<!--") ? SkipComment(buffer, reader) : DiscardBuffer(buffer);
        case u'/':
            return ParseEndTag(buffer);
        default:
            return ParseStartTag(buffer);
    }
}

bool CLmxParser::ParseDeclaration(z48PWString& buffer, CPieceReader& reader) {
    if (const int32_t word = buffer.Find(u"encoding"); word >= 0) {
        const int32_t open = buffer.FindChar(u'"', word);
        const int32_t close = open < 0 ? -1 : buffer.FindChar(u'"', open + 1);
        // In encoding="UTF-8" the quotes are at 9 and 15, which leaves 15 - 9 - 1 = 5 units for
        // the name.
        if (close < 0 || !reader.Declare(buffer.View().substr(open + 1, close - open - 1))) return false;
    }
    return DiscardBuffer(buffer);
}

bool CLmxParser::SkipComment(z48PWString& buffer, CPieceReader& reader) {
    // A '>' inside a comment ends a piece too, so "<!-- a>b-->" comes in two. Each read replaces
    // the one before, and a document that ends within the comment is refused.
    while (!buffer.View().ends_with(u"-->")) {
        if (reader.Read(buffer) != CPieceReader::EResult::Piece) return false;
    }
    return DiscardBuffer(buffer);
}

bool CLmxParser::ParseStartTag(z48PWString& buffer) {
    const std::u16string_view tag = buffer.View();
    const size_t nameEnd = tag.find_first_of(u" \t\r\n/>");
    if (nameEnd == tag.npos) return false;
    const z48PWString name(tag.substr(1, nameEnd - 1));
    if (!m_handler.OnStartElement(name)) return false;

    // For "<a/>" this is "/>", for "<a b='c'>" it is "b='c'>". The min is there because substr
    // throws for a start beyond the end.
    const std::u16string_view rest = tag.substr(std::min(tag.find_first_not_of(kBlanks, nameEnd), tag.size()));
    if (rest.starts_with(u'/') && rest != u"/>") return Z48_ASSERT(false);
    // An element that closes itself is reported as a start and an end, so the handler needs no
    // case for it.
    if (rest.ends_with(u"/>") && !m_handler.OnEndElement(name)) return false;
    return DiscardBuffer(buffer);
}

bool CLmxParser::ParseEndTag(z48PWString& buffer) {
    z48PWString name(buffer.View().substr(2, buffer.View().size() - 3));
    name.Trim();
    return m_handler.OnEndElement(name) && DiscardBuffer(buffer);
}

bool CLmxParser::ParseText(z48PWString& buffer) {
    const int32_t tag = buffer.FindChar(u'<');
    if (tag < 0) return false;
    z48PWString text = buffer.Left(tag);
    text.Trim();
    // The text has been copied by now. The tag stays in the buffer for the next step.
    if (tag > 0) buffer.Delete(0, tag);
    return m_handler.OnText(text);
}

bool CLmxParser::DiscardBuffer(z48PWString& buffer) {
    buffer.Clear();
    return true;
}
