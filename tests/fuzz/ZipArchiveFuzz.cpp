// Zip archives, extracted below a folder: nothing may appear beside it.
#include <cstdlib>
#include <filesystem>

#include "Platform/IO/ZLib.h"
#include "tests/fuzz/MemoryFile.h"

namespace fs = std::filesystem;

namespace {

struct TFolder {
    TFolder() {
        // mkdtemp writes the final name over the X's, so this has to be a writable array and not a
        // pointer to a literal.
        char name[] = "/dev/shm/velmor-fuzz-XXXXXX";
        path = mkdtemp(name);
    }
    ~TFolder() { fs::remove_all(path); }
    fs::path path;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // One folder serves all runs of the process and goes when it exits.
    static const TFolder folder;
    const MemoryFile file(data, size);
    const fs::path target = folder.path / "target";
    z48PZip zip;
    if (!zip.OpenArchive(z48PWString(file.Path()), z48PWString(target.string()))) return 0;
    int entries = 0;
    // The count ends the walk after 19 entries. Its lowest bit switches the flag of ExtractEntry
    // from entry to entry.
    for (bool found = zip.GotoFirstEntry(); found && ++entries < 20; found = zip.GotoNextEntry()) {
        z48PZipEntryInfo info;
        if (zip.GetEntryInfo(info) && info.size < 100'000) zip.ExtractEntry(nullptr, entries & 1);
    }
    for (const auto& entry : fs::directory_iterator(folder.path)) {
        if (entry.path() != target) std::abort();
    }
    // The folder outlives this run, so files left here would meet the next input.
    fs::remove_all(target);
    return 0;
}
