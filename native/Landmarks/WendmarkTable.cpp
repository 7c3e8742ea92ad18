#include "native/Landmarks/WendmarkTable.h"

#include <cstddef>

#include "Platform/IO/FileStream.h"
#include "native/Log.h"
#include "native/Util.h"

namespace {

// A change in the file of those that wait, which is a row of these. A text that fills its field has no zero.
struct TPendingRecord {
    int32_t operation = 0;
    int32_t wendmarkId = 0;
    int32_t sourceId = 0;
    char16_t name[256] = {};
    uint32_t zero = 0;
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    char16_t imagePath[256] = {};
};
static_assert(sizeof(TPendingRecord) == 1064 && offsetof(TPendingRecord, latitude) == 528);

z48PWString GetPendingPath() {
    return z48PWString(z48PATextRef(Util::GetStoragePath(Util::TStoragePathType::Engine, "WendmarkTable_add.db")));
}

}  // namespace

bool WendmarkTable::AddTempLandmarkDB(const TWendmarkChange& change) {
    BRIDGE_LOG("WendmarkTable::AddTempLandmarkDB()");
    TPendingRecord record = {.operation = change.operation,
                             .wendmarkId = change.wendmarkId,
                             .sourceId = change.sourceId,
                             .latitude = change.latitude,
                             .longitude = change.longitude};
    change.name.copy(record.name, std::size(record.name));
    change.imagePath.copy(record.imagePath, std::size(record.imagePath));

    z48PBinFile file(GetPendingPath(), z48PBinFile::Append);
    if (!file.IsOpen()) return false;
    // The stump of an earlier write would shift all that follows.
    const int64_t size = file.GetSize(), stump = size % int64_t{sizeof record};
    const bool isWritten = (stump == 0 || file.SetSize(size - stump)) &&
                           file.Write(&record, sizeof record) == sizeof record && file.Close();
    if (!isWritten) BRIDGE_LOG("WendmarkTable::AddTempLandmarkDB() fwrite error");
    return isWritten;
}
