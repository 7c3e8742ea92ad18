// Damaged answers of searches at the map server.
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Location/ServerResults.h"

// Reads search results from the input, writes what was accepted and reads that again, which must
// succeed with the same number of items. Input that is refused at the first read ends the run.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PBinMem stream(std::span(data, size));
    CSearchResults results;
    TSearchStatus status;
    if (!ReadServerResults(stream, results, status)) return 0;
    z48PBinMem written;
    written.Create(0, true);
    TSearchInput request;
    request.type = results.GetAdminCount() > 0 ? TSearchInput::Step : TSearchInput::Text;
    if (!WriteServerResults(written, results, status, request, {})) __builtin_trap();
    CSearchResults again;
    // Writing has moved the position forward, and the second read must start at the first byte.
    written.SeekToBegin();
    if (!ReadServerResults(written, again, status) || again.GetItemCount() != results.GetItemCount()) __builtin_trap();
    return 0;
}
