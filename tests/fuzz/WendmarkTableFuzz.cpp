// Damaged files of the Wendmark table and of its changes. All changes are worked off, each once, and the table that is
// saved then comes back the same.
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "Platform/Core/Platform.h"
#include "host/AndroidLog.h"
#include "native/Landmarks/WendmarkTable.h"
#include "native/Util.h"

// Writes the input both as the saved table and as its file of changes, then loads the table and
// works off the changes one by one through a callback. When none are left, a second table loaded
// from disk must agree with the first, and the file of changes must be empty. Log output is
// dropped.
int __android_log_print(int, const char*, const char*, ...) {
    return 0;
}

namespace {

constexpr size_t kChangeSize = 1064;

class Storage {
public:
    // The root has to be set before GetPath is asked, because the folder to create is derived from
    // it.
    Storage() {
        if (!z48Platform::Init()) std::abort();
        Util::SetStorageRoot(m_root.u16string().c_str());
        std::filesystem::create_directories(GetPath(""));
    }
    ~Storage() { std::filesystem::remove_all(m_root); }

    static std::string GetPath(const char* name) { return Util::GetStoragePath(Util::TStoragePathType::Icons, name); }

private:
    const std::filesystem::path m_root = "/dev/shm/wendmarks-" + std::to_string(getpid());
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const Storage storage;
    for (const char* name : {"WendmarkTable.db", "WendmarkTable_add.db"}) {
        // The stream is a temporary that closes at the end of the statement, so the bytes are in
        // the file before the table is loaded.
        std::ofstream(Storage::GetPath(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size));
    }
    using EOutcome = WendmarkTable::EOutcome;
    WendmarkTable table;
    // Damage is no excuse here: loading has to succeed for any content.
    if (!table.LoadWendMarkTable()) std::abort();
    size_t changes = 0;
    do {
        table.ApplyNextChange([&](const TWendmarkChange& change) {
            // A change takes 1064 bytes, so 3000 bytes hold at most 2. A third call would mean
            // that a change came twice or was taken from an incomplete record.
            if (++changes > size / kChangeSize || change.name.size() > 256) std::abort();
            if (change.operation == TWendmarkChange::DeleteAll) {
                table.DeleteAllWendMarkTable();
                return EOutcome::Applied;
            }
            // An operation that is neither Add nor Delete passes both conditions: the old entry
            // goes first, then the new one is added.
            if (change.operation != TWendmarkChange::Add) table.DeleteWendMarkTable(change.wendmarkId);
            if (change.operation != TWendmarkChange::Delete) table.AddWendMarkTable({2, change.wendmarkId, 0});
            // The input picks the outcome by an odd or even id. A change that is passed over must
            // leave the file just like one that is applied.
            return change.sourceId % 2 == 0 ? EOutcome::Applied : EOutcome::PassedOver;
        });
    } while (table.MayHaveChanges());

    WendmarkTable saved;
    const bool isSame = saved.LoadWendMarkTable() && saved.GetWendmarkTableCount() == table.GetWendmarkTableCount() &&
                        saved.GetWendmarID(2) == table.GetWendmarID(2);
    if (!isSame || std::filesystem::file_size(Storage::GetPath("WendmarkTable_add.db")) != 0) std::abort();
    return 0;
}
