// Reads the XML of landmark exchange files and tells a handler its tags and texts.
//
// The file comes into a buffer piece by piece, each up to a '>'; a step takes what stands at the buffer's beginning.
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

    explicit CLmxParser(IHandler& handler) : m_handler(handler) {}

    bool Parse(z48PStream& stream);

    // --- The steps

    // What stands before the next tag, without the blanks around it. False when no tag follows.
    bool ParseText(z48PWString& buffer);
    // A comment, or the attributes of a tag.
    static bool DiscardBuffer(z48PWString& buffer);

private:
    IHandler& m_handler;
};
