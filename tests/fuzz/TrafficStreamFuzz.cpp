// Damaged traffic messages. What can be read can be written, and comes back the same.
#include <cstdlib>
#include <cstring>

#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Traffic/TmcStream.h"

// Reads traffic content from the input, asks each message for its text and writes the content out.
// When the output is a single piece, it is read again and must hold as many messages, links and
// blocks as before.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PBinMem stream(std::span(data, size));
    TTmcContent content;
    if (!ReadTmcContent(stream, content)) return 0;
    for (const TTrafficMessageEx& message : content.messages) message.GetItemText();
    z48PBinMem written;
    written.Create(0, true);
    if (!WriteTmcContent(written, content, {})) std::abort();
    constexpr size_t kFrame = 5;
    // The leading four bytes give the length of what follows them: 20 in an output of 24 bytes
    // means that one piece is all there is.
    if (z48LoadUnaligned<uint32_t>(written.GetData()) + 4 != written.GetSize()) return 0;  // in several pieces
    z48PBinMem piece(written.GetBytes().subspan(kFrame));
    TTmcContent again;
    if (!ReadTmcContent(piece, again) || again.messages.size() != content.messages.size() ||
        again.links.size() != content.links.size() || again.blocks.size() != content.blocks.size()) {
        std::abort();
    }
    return 0;
}
