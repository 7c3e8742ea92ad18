// Damaged files of saved places, of their nearby index and of recent searches. What loads can be changed and saved, and
// comes back the same.
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "native/LocalStore/Places/LdbDataFile.h"
#include "native/LocalStore/Places/LdbNearbyIndex.h"
#include "native/LocalStore/Recent/SearchRecent.h"

// Takes the place of Android's log function off the phone, and drops what is logged.
int __android_log_print(int, const char*, const char*, ...) {
    return 0;
}

namespace {

constexpr char kFile[] = "./store";  // with a folder, as on a phone

// The current folder, in memory, while an input is tried.
class ScratchFolder {
public:
    ScratchFolder() {
        std::filesystem::create_directory(m_path);
        std::filesystem::current_path(m_path);
    }
    // Goes back first: otherwise the next input would start in a folder that is gone, and asking
    // for the current one would fail.
    ~ScratchFolder() {
        std::filesystem::current_path(m_before);
        std::filesystem::remove_all(m_path);
    }

private:
    // Set before the constructor's body changes the folder, so it holds the one to return to.
    const std::filesystem::path m_before = std::filesystem::current_path();
    // The process id keeps fuzzers that run side by side out of each other's folder.
    const std::filesystem::path m_path = "/dev/shm/store" + std::to_string(getpid());
};

void Require(bool condition) {
    if (!condition) std::abort();
}

void TryPlaces() {
    LdbDataFile file, copy;
    // A file may be refused, but then it has to be reported as broken.
    if (file.LoadFile(kFile) != ELdbResult::Ok) return Require(file.IsBroken());
    LdbDataTable& table = file.GetTable();
    if (table.IsLidValid(0)) Require(table.DelRecord(0) == ELdbResult::Ok);
    if (table.IsLidValid(1)) Require(table.EdtRecord(1, {1, u"another name", {}, 0}) == ELdbResult::Ok);
    // Adding has to work whatever records the file brought along, and lid must lead to the new
    // one.
    for (uint32_t id = 0; id < 2; ++id) {
        uint16_t lid;
        Require(table.AddRecord(lid, {id, u"new", {}, 0}) == ELdbResult::Ok && table.GetName(lid) == u"new");
    }
    // Taken before the flush, to compare what was in memory with what a second reader finds in the
    // file.
    const std::string text = table.ConvertTxt();
    Require(file.Flush() == ELdbResult::Ok && copy.LoadFile(kFile) == ELdbResult::Ok);
    Require(copy.GetTable().ConvertTxt() == text);
}

void TryIndex() {
    // Shorter inputs are filled up with zeros and longer ones cut, so that none is refused for its
    // size alone.
    std::filesystem::resize_file(kFile, CLdbNearbyIndex::getDefaultFileSize());
    CLdbNearbyIndex index(kFile);
    if (index.RemoveRecord(1) != ELdbResult::Ok) return;
    Require(index.AddRecord({{5, 5}, 1}) == ELdbResult::Ok && index.Flush() == ELdbResult::Ok);
    // The second index reads the file just flushed. It is a temporary that lives until the
    // comparison is done.
    Require(std::ranges::equal(index.LockIndexTable(), CLdbNearbyIndex(kFile).LockIndexTable()));
}

void TryRecents() {
    CSearchRecent store(kFile), copy(kFile);
    // Unlike the places, recent searches have to start with any file, however damaged.
    Require(store.Init());
    store.Search(u"a");
    store.AddWendmark(u"name", u"icon", 1, 0, eDataSource::Wendmark);
    // Init of the copy comes after the changes, so that it can find them in the file.
    Require(copy.Init() && copy.GetCount() == store.GetCount());
    for (int32_t i = 0; i < store.GetCount(); ++i) {
        Require(copy.QueryByRecentIndex(i)->ToParts() == store.QueryByRecentIndex(i)->ToParts());
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const ScratchFolder folder;
    for (const auto tryFile : {TryPlaces, TryIndex, TryRecents}) {
        // Written anew for each try, since the one before may have changed it. The stream is a
        // temporary, closed at the end of this statement and so before the file is read.
        std::ofstream(kFile).write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size));
        tryFile();
    }
    return 0;
}
