// Response headers, whole and in two pieces.
#include <cstdlib>

#include "Platform/Internet/HttpHeaderParser.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const z48PATextRef text(reinterpret_cast<const char*>(data), size);
    HttpHeaderParser whole(text, true);
    whole.GetUncompressedSize();

    HttpHeaderParser pieces;
    const size_t half = text.size() / 2;
    // The cut may fall inside a name or a line end: 5 bytes become 2 and 3.
    pieces.AppendAndParse(text.View().substr(0, half));
    const bool complete = pieces.AppendAndParse(text.View().substr(half));
    if (complete != whole.Parse(text, false, true)) std::abort();
    // Goes one past the last header, so an index out of range is tried too.
    for (uint32_t i = 0; i <= pieces.GetHeaderCount(); ++i) pieces.GetHeader(pieces.GetHeaderName(i));
    return 0;
}
