// The font file as FreeType reads it.
#pragma once

#include <ft2build.h>
#include FT_SYSTEM_H

#include "Platform/IO/CachedFileStream.h"

// FreeType goes back to the same tables for every glyph, a few bytes at a time. The last 128 KiB that it has read stay
// in memory, so that most glyphs load without the storage card.
class z48PFontStream : public z48PHeapObject {
public:
    z48PFontStream() = default;
    z48PFontStream(const z48PFontStream&) = delete;
    z48PFontStream& operator=(const z48PFontStream&) = delete;

    bool Open(z48PWTextRef path);
    // Answers how many bytes there were.
    uint32_t Read(int64_t offset, void* buffer, uint32_t count);

    // For FT_Open_Face. The face must go before this object.
    FT_Stream GetRecord() { return &m_record; }

private:
    z48PBinFile m_file;
    z48PChunkReader m_reader;
    FT_StreamRec m_record{};
};
