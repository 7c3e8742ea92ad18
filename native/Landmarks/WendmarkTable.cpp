/*
 * Keeps two files: a table that ties landmark ids to wendmark ids and their sources, and a queue
 * of changes that wait. AddTempLandmarkDB() appends to the queue. ApplyNextChange() walks through
 * it, hands each open change to a callback, writes the table and only then marks the change as
 * done, so that an interruption repeats a change instead of losing it. When none is left, the
 * table is saved with the stronger commit and the queue is emptied. The table isn't written before
 * it has been loaded or its file found missing.
 */
#include "native/Landmarks/WendmarkTable.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstddef>

#include "Platform/IO/FileStream.h"
#include "native/Jni/TString.h"
#include "native/LocalStore/LdbFile.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Util.h"

namespace {

// A change in the file of those that wait, which is a row of these. A text that fills its field has no zero.
struct TPendingRecord {
    // Stays the first field, because MarkDone() writes only these four bytes at the start of a
    // record.
    int32_t operation = 0;
    int32_t wendmarkId = 0;
    int32_t sourceId = 0;
    char16_t name[256] = {};
    // Fills the gap that would otherwise be left before the first double, so the file holds no
    // bytes of unknown value.
    uint32_t zero = 0;
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    char16_t imagePath[256] = {};
};
// Records go to the file as they lie in memory, so these numbers are the file's format. Three
// integers, the name and the zero make 12 + 512 + 4 = 528 bytes; three doubles and the path add 24
// + 512, which gives 1064.
static_assert(sizeof(TPendingRecord) == 1064 && offsetof(TPendingRecord, latitude) == 528);
static_assert(sizeof(WendmarkTable::TEntry) == 12);

z48PWString GetPendingPath() {
    return z48PWString(z48PATextRef(Util::GetStoragePath(Util::TStoragePathType::Icons, "WendmarkTable_add.db")));
}

LdbFile GetTableFile() {
    return LdbFile(Util::GetStoragePath(Util::TStoragePathType::Icons, "WendmarkTable.db"));
}

std::string GetWendmarkFolder() {
    return Util::GetStoragePath(Util::TStoragePathType::Data, "kvo");
}

constexpr mode_t kFolderMode = 0775;

std::u16string ReadField(std::span<const char16_t> field) {
    // The search ends with the field, so a text of 256 characters without a zero is read whole and
    // not beyond.
    std::u16string text(field.begin(), std::ranges::find(field, u'\0'));
    BRIDGE_LOG("####(%s), (%d)", z48Api::ToUtf8(text).c_str(), static_cast<int>(text.size()));
    return text;
}

// An operation that is not known counts as done.
TWendmarkChange ReadChange(const TPendingRecord& record, const Velmor::CLogTick& log) {
    log.LogDEncode("checkPendingWendmark: (%f, %f, %f)", record.latitude, record.longitude, record.altitude);
    BRIDGE_LOG("checkPendingWendmark: op(%d), wendmarkid(%d), wendmarksource(%d)", record.operation, record.wendmarkId,
               record.sourceId);
    TWendmarkChange change = {.wendmarkId = record.wendmarkId,
                              .sourceId = record.sourceId,
                              .name = ReadField(record.name),
                              .latitude = record.latitude,
                              .longitude = record.longitude,
                              .imagePath = ReadField(record.imagePath)};
    // The test takes for granted that the known operations lie side by side from Add to DeleteAll.
    // One added to the enum outside that range would be skipped as done.
    if (record.operation >= TWendmarkChange::Add && record.operation <= TWendmarkChange::DeleteAll) {
        change.operation = static_cast<TWendmarkChange::EOperation>(record.operation);
    } else {
        BRIDGE_LOG("checkPendingWendmark() tempDB.op = (%d)", record.operation);
    }
    return change;
}

bool MarkDone(z48PBinFile& file, int64_t offset) {
    const int32_t done = TWendmarkChange::Done;
    // Writes over the operation alone and leaves the rest of the record. The flush hands the mark
    // to the file before the next change is begun.
    if (file.Seek(offset, SEEK_SET) && file.Write(&done, sizeof done) == sizeof done && file.Flush()) return true;
    BRIDGE_LOG("checkPendingWendmark() fwrite fail, ret=(%d)", 0);
    return false;
}

}  // namespace

// --- The table

WendmarkTable::WendmarkTable() : m_file(GetTableFile()) {}

bool WendmarkTable::LoadWendMarkTable() {
    BRIDGE_LOG("WendmarkTable::LoadWendMarkTable()");
    // Starts over with an empty table when the file's place has changed. The position in the queue
    // goes back as well, since it belonged to the old place.
    if (m_file.IsElsewhere()) *this = WendmarkTable();
    TLdbBytes bytes;
    if (m_file.Read(bytes) != LdbFile::EOutcome::Done) {
        // A missing file counts as an empty table that may be written. One that is there but can't
        // be read leaves m_isLoaded false, and Write() then refuses to replace it. The answer is
        // false in both cases.
        m_isLoaded = m_file.IsMissing();
        if (m_isLoaded) m_file.Remember();
        return false;
    }
    m_entries.reserve(m_entries.size() + bytes.size() / sizeof(TEntry));  // all of them or none
    // Set only after reserve(), which may throw. The loop below finds room for every row: 36 bytes
    // make three of 12.
    m_isLoaded = m_isWritten = m_isSafe = true;
    z48PByteCursor cursor(bytes);
    for (TEntry entry; LdbRead(cursor, entry);) m_entries.push_back(entry);
    return true;
}

bool WendmarkTable::SaveWendMarkTable() {
    // After a quick write the table is written but not yet safe, so the same rows are written once
    // more with the stronger commit.
    if (m_isWritten && m_isSafe) return true;
    // An empty table without a file has nothing that could be lost, so the quick way will do.
    const bool isNew = m_entries.empty() && m_file.IsMissing();
    return Write(isNew ? LdbFile::ECommit::Quick : LdbFile::ECommit::Safe);
}

bool WendmarkTable::Write(LdbFile::ECommit commit) {
    BRIDGE_LOG("WendmarkTable::SaveWendMarkTable()");
    if (!m_isLoaded) return false;
    const std::string folder = GetWendmarkFolder();
    // The folder is there already on most calls, and the failure is only logged. The reason has to
    // be taken at once, before another call changes errno.
    const int result = mkdir(folder.c_str(), kFolderMode), reason = result == 0 ? 0 : errno;
    BRIDGE_LOG("WendmarkTable::SaveWendMarkTable() mkdir(%s) return=(%d) reason=(%d)", folder.c_str(), result, reason);
    TLdbBytes bytes;
    LdbAppendArray(bytes, std::span<const TEntry>(m_entries));
    const LdbFile::EOutcome outcome = m_file.Replace(bytes, commit);
    if (outcome == LdbFile::EOutcome::NotTransferred) BRIDGE_LOG("WendmarkTable::SaveWendMarkTable() fwrite error");
    m_isWritten = outcome == LdbFile::EOutcome::Done;
    m_isSafe = commit == LdbFile::ECommit::Safe;
    return m_isWritten;
}

void WendmarkTable::AddWendMarkTable(const TEntry& entry) {
    BRIDGE_LOG("WendmarkTable::AddWendMarkTable()");
    // Keeps one row for each landmark id. Rows with the same wendmark id aren't looked for, so the
    // caller deletes an older one first, as WendmarkPlaces::Apply() does.
    std::erase_if(m_entries, [&](const TEntry& older) { return older.landmarkId == entry.landmarkId; });
    m_entries.push_back(entry);
    m_isWritten = false;
}

void WendmarkTable::ModifyWendMarkTable(const TEntry& entry) {
    BRIDGE_LOG("WendmarkTable::ModifyWendMarkTable()");
    const auto found = std::ranges::find(m_entries, entry.landmarkId, &TEntry::landmarkId);
    // A landmark that the table doesn't know is not added.
    if (found != m_entries.end()) *found = entry;
    m_isWritten = false;
}

void WendmarkTable::DeleteWendMarkTable(int32_t wendmarkId) {
    BRIDGE_LOG("WendmarkTable::DeleteWendMarkTable()");
    const auto found = std::ranges::find(m_entries, wendmarkId, &TEntry::wendmarkId);
    if (found != m_entries.end()) m_entries.erase(found);
    // Set even when no row was found, which costs a write and nothing else.
    m_isWritten = false;
}

void WendmarkTable::DeleteAllWendMarkTable() {
    BRIDGE_LOG("WendmarkTable::DeleteAllWendMarkTable()");
    m_entries.clear();
    m_isWritten = false;
}

// One search serves all three questions: key names the column to search, wanted the one to answer
// from. With the rows (7, 70, 1) and (8, 80, 1), a search for wendmark 80 that wants the landmark
// gives 8, and one for 90 gives -1.
int32_t WendmarkTable::LookUp(int32_t TEntry::*key, int32_t value, int32_t TEntry::*wanted) const {
    const auto found = std::ranges::find(m_entries, value, key);
    return found == m_entries.end() ? -1 : (*found).*wanted;
}

int32_t WendmarkTable::GetLandmarkID(int32_t wendmarkId) const {
    BRIDGE_LOG("WendmarkTable::GetLandmarkID()");
    return LookUp(&TEntry::wendmarkId, wendmarkId, &TEntry::landmarkId);
}

int32_t WendmarkTable::GetWendmarID(int32_t landmarkId) const {
    BRIDGE_LOG("WendmarkTable::GetWendmarID()");
    return LookUp(&TEntry::landmarkId, landmarkId, &TEntry::wendmarkId);
}

int32_t WendmarkTable::GetWendmarSourceID(int32_t landmarkId) const {
    BRIDGE_LOG("WendmarkTable::GetWendmarSourceID()");
    return LookUp(&TEntry::landmarkId, landmarkId, &TEntry::sourceId);
}

int32_t WendmarkTable::GetWendmarkTableCount() const {
    BRIDGE_LOG("WendmarkTable::GetWendmarkTableCount()");
    return static_cast<int32_t>(m_entries.size());
}

void WendmarkTable::PrintAllContent() const {
    BRIDGE_LOG("#####WendmarkTable::_PrintAllContent()#####");
    BRIDGE_LOG("#####( (#): (LandmarkID, WendmarkID, WendmarkSourceID))#####");
    int count = 0;
    for (const TEntry& entry : m_entries) {
        BRIDGE_LOG("#####( (#%d): (%06d, %06d, %06d))", ++count, entry.landmarkId, entry.wendmarkId, entry.sourceId);
    }
    BRIDGE_LOG("##### size=(%d), capacity=(%d) #####", count, static_cast<int>(m_entries.capacity()));
    BRIDGE_LOG("############################################");
}

// --- The changes that wait

bool WendmarkTable::AddTempLandmarkDB(const TWendmarkChange& change) {
    BRIDGE_LOG("WendmarkTable::AddTempLandmarkDB()");
    TPendingRecord record = {.operation = change.operation,
                             .wendmarkId = change.wendmarkId,
                             .sourceId = change.sourceId,
                             .latitude = change.latitude,
                             .longitude = change.longitude};
    // Copies 256 characters at most and adds no zero. After a shorter text the field keeps the
    // zeros it began with; a longer one is cut.
    change.name.copy(record.name, std::size(record.name));
    change.imagePath.copy(record.imagePath, std::size(record.imagePath));

    mkdir(GetWendmarkFolder().c_str(), kFolderMode);
    z48PBinFile file(GetPendingPath(), z48PBinFile::Append);
    if (!file.IsOpen() || file.GetSize() < 0) return false;
    // The stump of an earlier write would shift all that follows.
    const int64_t size = file.GetSize(), stump = size % int64_t{sizeof record};
    // With 2138 bytes, two records and a stump of 10, the file is cut to 2128 before the new
    // record goes to its end. Close() is part of the test because a write may fail only then.
    const bool isWritten = (stump == 0 || file.SetSize(size - stump)) &&
                           file.Write(&record, sizeof record) == sizeof record && file.Close();
    if (!isWritten) BRIDGE_LOG("WendmarkTable::AddTempLandmarkDB() fwrite error");
    return isWritten;
}

void WendmarkTable::ApplyNextChange(const std::function<EOutcome(const TWendmarkChange&)>& apply) {
    const Velmor::CLogTick log("JNIEngine::checkPendingWendmark()", Velmor::CLogTick::Timed);
    // Stays false on every early return. Only a change that was applied and marked sets it again,
    // as more may follow it.
    m_mayHaveChanges = false;
    if (!m_isLoaded || m_file.IsElsewhere()) LoadWendMarkTable();
    z48PBinFile file(GetPendingPath(), z48PBinFile::ReadWrite);
    const int64_t size = file.IsOpen() ? file.GetSize() : -1;
    // A size of -1 means that there is no queue to open. Without a loaded table no change may be
    // applied, since its row couldn't be saved.
    if (size < 0 || !m_isLoaded) return;
    // The queue has become shorter than the place reached in it, so the walk begins again. Records
    // that are marked done are skipped on the way.
    if (m_nextChange > size) {
        BRIDGE_LOG("checkPendingWendmark: fseek() fail, ret=(%d)", -1);
        m_nextChange = 0;
    }
    TPendingRecord record;
    // Goes on only while a whole record is left. In a file of 2138 bytes those at 0 and 1064 are
    // read, and the 10 bytes behind them are not.
    for (; size - m_nextChange >= int64_t{sizeof record}; m_nextChange += int64_t{sizeof record}) {
        // What can't be read now is not lost for that.
        if (!file.Seek(m_nextChange, SEEK_SET) || file.Read(&record, sizeof record) != sizeof record) return;
        const TWendmarkChange change = ReadChange(record, log);
        if (change.operation == TWendmarkChange::Done) continue;
        const EOutcome outcome = apply(change);
        // The table has to be in its file before the mark is. If the process ends between the two,
        // the change comes again, and an added place whose landmark is there is passed over. A
        // return here leaves m_nextChange as it is, so the same record is next.
        if (outcome == EOutcome::Postponed || (!m_isWritten && !Write(LdbFile::ECommit::Quick))) return;
        if (!MarkDone(file, m_nextChange)) return;
        // Nothing was done to the map, so the same call goes on to the next record. After a real
        // change it returns, which keeps each call to one.
        if (outcome == EOutcome::PassedOver) continue;
        // The return skips the step of the loop, so the position is moved on by hand.
        m_nextChange += int64_t{sizeof record};
        m_mayHaveChanges = true;
        return;
    }
    // Closed first, because FinishChanges() opens the same file anew to empty it.
    file.Close();
    FinishChanges();
}

void WendmarkTable::FinishChanges() {
    // On failure the queue and the position stay. The next call finds no open change and comes
    // here again to save.
    if (!SaveWendMarkTable()) {
        BRIDGE_LOG("checkPendingWendmark() wendmarkTable->SaveWendMarkTable() fail");
        return;
    }
    // Creating the file and closing it at once leaves it empty, and the position has to go back to
    // 0 with it.
    z48PBinFile(GetPendingPath(), z48PBinFile::Create).Close();
    m_nextChange = 0;
}
