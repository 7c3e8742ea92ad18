// Replies of the content store, whole and in pieces, and the same bytes as a level that was kept in a file.
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <string>

#include "Engine/Extras/Store/CatalogReply.h"

namespace {

// Reads the input as a store reply twice, in one call and in pieces of equal size, and aborts
// unless both give the same number of records; a reply that fails counts as 0. The same bytes are
// then written to a level file behind a fixed language line and record. That file is loaded once
// for a fixed list of levels and once for the input taken as the list.
size_t CountRecords(std::string_view text, size_t piece) {
    CCatalogReply reply(nullptr);
    int32_t code = 0;
    for (; code == 0 && !text.empty(); text.remove_prefix(std::min(piece, text.size()))) {
        code = reply.Read(text.substr(0, piece));
    }
    return code == 0 && reply.End() == 0 ? reply.GetRecords().size() : 0;
}

// Goes with the process.
struct TLevelFolder {
    // The initializer of path runs before this body, so mkdtemp finds the template there and
    // replaces its X's in place.
    TLevelFolder() { path = std::string(mkdtemp(path.data())) + '/'; }
    ~TLevelFolder() { std::filesystem::remove_all(path); }
    std::string path = "/dev/shm/store-XXXXXX";
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // Between 1 and 32 bytes, taken from the middle of the input: a byte of 70 gives 7. It must
    // not be 0, or CountRecords would never get through the text.
    const size_t piece = size > 0 ? 1 + data[size / 2] % 32 : 1;
    if (CountRecords(text, size + 1) != CountRecords(text, piece)) abort();

    static const TLevelFolder folder;
    if (std::FILE* const file = std::fopen((folder.path + "12.cat").c_str(), "wb")) {
        std::fputs("language=eng\nok crc_hash=ab\n", file);
        std::fwrite(data, 1, size, file);
        std::fclose(file);
    }
    const CLevelFiles files(z48PWString(z48PATextRef(folder.path)), "eng");
    // The text names the single level 12, with the hash that the file's first record carries, so
    // more than one level is wrong whatever follows in the file.
    if (files.LoadCachedLevels("ok crc_hash=12:ab").size() > 1) abort();
    files.LoadCachedLevels(text);
    return 0;
}
