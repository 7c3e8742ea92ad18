// Reads the XML of landmark exchange files and tells a handler its tags and texts.
//
// It is no general parser: attributes, comments and processing instructions are passed over, and references in texts
// stay as they are. A document is UTF-16 or UTF-8 by its byte order mark; without one it is ASCII until it declares
// UTF-8. It comes into a buffer piece by piece, each up to a '>'; a step takes what stands at the buffer's beginning.
#pragma once

#include "Platform/Text/DString.h"

class z48PStream;

class CLmxParser {
public:
    // False from any of these ends the reading.
    class IHandler {
    public:
        virtual bool OnStartElement(const z48PWString& name) = 0;
        virtual bool OnText(const z48PWString& text) = 0;
        virtual bool OnEndElement(const z48PWString& name) = 0;

    protected:
        ~IHandler() = default;
    };

    // What does not count at the ends of a text.
    static constexpr std::u16string_view kBlanks = u" \t\r\n\u200E\u200F";
    // In units. A file with more between two tags is no document.
    static constexpr size_t kMaxPiece = 1 << 20;

    explicit CLmxParser(IHandler& handler) : m_handler(handler) {}

    // True when the stream was read to its end, even if elements are still open there.
    [[nodiscard]] bool Parse(z48PStream& stream);

    // --- The steps

    // What stands before the next tag, without the blanks around it. False when no tag follows.
    bool ParseText(z48PWString& buffer);
    // A comment, or the attributes of a tag.
    static bool DiscardBuffer(z48PWString& buffer);

private:
    class CPieceReader;

    bool ParseStep(z48PWString& buffer, CPieceReader& reader);
    static bool ParseDeclaration(z48PWString& buffer, CPieceReader& reader);
    static bool SkipComment(z48PWString& buffer, CPieceReader& reader);
    bool ParseStartTag(z48PWString& buffer);
    bool ParseEndTag(z48PWString& buffer);

    IHandler& m_handler;
};
