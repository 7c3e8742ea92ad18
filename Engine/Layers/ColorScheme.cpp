/*
 * Reads and writes the style of all layers as one file with a small database in it. Reading takes
 * the whole file into memory, compares the check word, tries the known forms of the table one
 * after the other and collects the records. The layers are touched only when all records are there
 * and their types fit, so a failure on the way leaves them as they were. Writing builds the
 * database in memory first, because the check word stands before it in the file but is made from
 * its first bytes. Load, Save and ResetToDefaults put this to work on the layers of the manager,
 * and the first and last of them then tell the view.
 */
#include "Engine/Layers/ColorScheme.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Layers/LayerMgr.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"

using z48Api::EApiResult;
using z48ApiImpl::TextOf;

namespace {

constexpr int64_t kCheckPosition = 64;
// Behind the 64 bytes and the 4 of the check word.
constexpr int64_t kDatabase = 68;
constexpr size_t kCheckedSize = 32;
constexpr z48PWTextRef kTable = u"Layers_Prop";

// A file does not tell how many keys its nodes may hold. Who only reads them just has to allow for enough.
using TReadTable = z48PDbTable<uint32_t, 49>;
using TWriteTable = z48PDbTable<uint32_t, 15>;

// Eight words joined by exclusive or, in the byte order of the machine. The words 1, 2 and 3 with
// five zeros give 0, so a result of 0 does not mean that the bytes are all zero.
uint32_t GetCheckWord(std::span<const uint8_t, kCheckedSize> bytes) {
    uint32_t check = 0;
    for (size_t i = 0; i < bytes.size(); i += sizeof check) check ^= z48LoadUnaligned<uint32_t>(&bytes[i]);
    return check;
}

// The stored form of one value of a layer.
struct TValueRecord final : z48PDbRecord {
    // The default comes first, as Save writes it. A record whose two values differ in type counts
    // as unreadable; DoTypesFit builds on that and looks at the current one only.
    bool Load(z48PStream& stream) override {
        return original.ReadFromStream(stream) && current.ReadFromStream(stream) &&
               original.GetType() == current.GetType();
    }
    bool Save(z48PStream& stream) override { return original.WriteToStream(stream) && current.WriteToStream(stream); }

    // Not part of the stored bytes: it is the key in the table, and ReadRecords fills it in from
    // there.
    uint32_t key = 0;
    CLayerValue original;
    CLayerValue current;
};
using TRecords = z48std::vector<TValueRecord>;

// How a file may have been written.
struct TForm {
    bool hasSignature;
    // The places in the table count from the beginning of the database, or of the file as early versions wrote them.
    bool countsFromFile;
};

// All records in the order of their keys. Fails unless the table is whole, so that no file passes for another form.
EApiResult ReadRecords(std::span<const uint8_t> file, const TForm& form, TRecords& records) {
    records.clear();
    // For places that count from the file, the whole file is attached with the database beginning
    // at 68. Otherwise the first 68 bytes are cut off and it begins at 0.
    const int64_t base = form.countsFromFile ? kDatabase : 0;
    z48PDbDatabase database;
    if (!database.Attach(std::make_unique<z48PBinMem>(file.subspan(kDatabase - base)), base, true)) {
        return z48Api::KFailed;
    }
    TReadTable table;
    // Read takes this code as a sign that the form is wrong, so the failures after the opening
    // must answer with another one.
    if (!table.Open(database, kTable, {.hasSignature = form.hasSignature})) return z48Api::KIoError;
    for (auto it = table.Begin(); it; it.Next()) {
        TValueRecord& record = records.emplace_back();
        record.key = it.GetKey();
        // The count in the table also bounds the walk: nodes that a damaged file links in a circle
        // end it after one record too many.
        if (records.size() > table.GetKeyCount() || !table.ReadRecord(it, record)) return z48Api::KFailed;
    }
    // Fewer records than the table claims means that the walk broke off early.
    return records.size() == table.GetKeyCount() ? z48Api::KNoError : z48Api::KFailed;
}

// A binary search, which needs the records in the ascending order that ReadRecords leaves them in.
// The pointer holds as long as the vector is not changed.
const TValueRecord* FindRecord(const TRecords& records, uint32_t key) {
    const auto found =
        std::lower_bound(records.begin(), records.end(), key,
                         [](const TValueRecord& record, uint32_t wanted) { return record.key < wanted; });
    return found != records.end() && found->key == key ? &*found : nullptr;
}

bool DoTypesFit(const CLayerTable& layers, const TRecords& records) {
    for (const CLayer& layer : layers) {
        for (const CLayerItem& item : layer.GetItems()) {
            const TValueRecord* const record = FindRecord(records, item.GetKey());
            // A value that the file lacks is no misfit, so a file with fewer layers can still be
            // read.
            if (record && record->current.GetType() != item.GetCurrentValue().GetType()) return false;
        }
    }
    return true;
}

// Values that the file lacks stay.
void Apply(const TRecords& records, CLayerTable& layers) {
    // DoTypesFit must have passed before, since the assignments below would otherwise give an item
    // a value of another type. Records whose key no item has are passed over.
    for (CLayer& layer : layers) {
        for (CLayerItem& item : layer.GetItems()) {
            const TValueRecord* const record = FindRecord(records, item.GetKey());
            if (!record) continue;
            item.GetDefaultValue() = record->original;
            item.GetCurrentValue() = record->current;
        }
    }
}

EApiResult ReadFile(z48PWTextRef path, z48std::vector<uint8_t>& bytes) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return z48Api::KIoError;
    const int64_t size = file.GetSize();
    // The read below takes a 32-bit count, so a larger size would be cut short by the cast.
    if (size < 0 || size > UINT32_MAX) return z48Api::KIoError;
    if (!z48std::TryResize(bytes, static_cast<size_t>(size))) return z48Api::KOutOfMemory;
    return file.Read(bytes.data(), static_cast<uint32_t>(size)) == size ? z48Api::KNoError : z48Api::KIoError;
}

}  // namespace

EApiResult CColorScheme::Read(std::span<const uint8_t> file, CLayerTable& layers) {
    // At least 100 bytes, so that the check word and the 32 bytes it covers can be read without a
    // further test.
    if (file.size() < kDatabase + kCheckedSize) return z48Api::KFailed;
    if (z48LoadUnaligned<uint32_t>(&file[kCheckPosition]) != GetCheckWord(file.subspan<kDatabase, kCheckedSize>())) {
        Z48_LOG(Error, "CRC check failed");
        return z48Api::KFailed;
    }

    constexpr TForm kForms[] = {{true, false}, {false, false}, {true, true}, {false, true}};
    TRecords records;
    // Stays so when the table opens in none of the forms.
    EApiResult code = z48Api::KIoError;
    for (const TForm& form : kForms) {
        const EApiResult answer = ReadRecords(file, form, records);
        // A table that opens but can't be read says more than one that doesn't open.
        if (answer != z48Api::KIoError) code = answer;
        if (answer) continue;
        // The table was read whole, so its form is settled and trying the others would be of no
        // use.
        if (!DoTypesFit(layers, records)) return z48Api::KFailed;
        Apply(records, layers);
        return z48Api::KNoError;
    }
    return code;
}

// Does all that loading does, types included, but on a layer table of its own, so that the layers
// in use stay as they are.
bool CColorScheme::CanRead(z48PWTextRef path) {
    z48std::vector<uint8_t> bytes;
    const auto layers = std::make_unique<CLayerTable>();
    return ReadFile(path, bytes) == z48Api::KNoError && Read(bytes, *layers) == z48Api::KNoError;
}

EApiResult CColorScheme::Load(const z48Api::IString& path) {
    const z48PWTextRef name = TextOf(path);
    // Tells a missing file from one that is there but can't be opened, for which ReadFile answers
    // KIoError.
    if (z48PFileUtils::GetFileSize(name) < 0) return z48Api::KNotFound;
    return z48ApiImpl::CatchOutOfMemory([&] {
        z48std::vector<uint8_t> bytes;
        if (const EApiResult code = ReadFile(name, bytes)) return code;
        if (const EApiResult code = Read(bytes, m_manager.GetLayers())) return code;
        // Compared before the name is replaced. Loading the same path again still tells the view
        // of a change, but with false.
        const bool isOther = m_current.Compare(name) != 0;
        m_current = name;
        m_manager.GetView().OnStyleChanged(isOther);
        return z48Api::KNoError;
    });
}

bool CColorScheme::Write(z48PStream& stream, const CLayerTable& layers) {
    z48PDbDatabase database;
    if (!database.Attach(std::make_unique<z48PBinMem>(), 0, false)) return false;
    TWriteTable table;
    if (!table.Create(database, kTable, {.uniqueKeys = true})) return false;
    for (const CLayer& layer : layers) {
        for (const CLayerItem& item : layer.GetItems()) {
            TValueRecord record;
            record.original = item.GetDefaultValue();
            record.current = item.GetCurrentValue();
            if (!table.Insert(item.GetKey(), record)) return false;
        }
    }
    std::array<uint8_t, kCheckedSize> checked;
    // Flushed first, because both the check word and the copy below are taken from the database's
    // finished bytes.
    if (!database.Flush() || database.ReadAt(0, checked) != checked.size()) return false;
    // The steps joined by && run in this order, so Tell gives the place behind the check word: 68
    // in a stream that was at its start. Any short write makes the result false.
    const std::array<uint8_t, kCheckPosition> unused{};
    return stream.Write(unused.data(), unused.size()) == unused.size() && stream.Write(GetCheckWord(checked)) &&
           database.GetStream().CopyTo(stream, 0, stream.Tell(), 0);
}

EApiResult CColorScheme::Save(const z48Api::IString& path, bool overwrite) {
    const z48PWTextRef name = TextOf(path);
    if (!overwrite && z48PFileUtils::GetFileSize(name) >= 0) return z48Api::KAlreadyExists;
    return z48ApiImpl::CatchOutOfMemory([&] {
        z48PFileReplacement file(name);
        // Commit is reached only after everything was written.
        const bool isSaved = file.IsOpen() && Write(file.GetFile(), m_manager.GetLayers()) && file.Commit();
        return isSaved ? z48Api::KNoError : z48GetLastErrorCode();
    });
}

void CColorScheme::ResetToDefaults() {
    m_manager.Reset();
    // Asked before the path is cleared: true only when a loaded scheme is being left.
    const bool isOther = !m_current.IsEmpty();
    m_current.Clear();
    m_manager.GetView().OnStyleChanged(isOther);
}

int32_t CColorScheme::GetGroupsCount() const {
    return kLayerGroups;
}

const z48Api::IString& CColorScheme::GetGroupName(int32_t group) {
    Z48_ASSERT_AS(0 <= group && group < GetGroupsCount(), "0 <= nGroupIndex && nGroupIndex < GetGroupsCount()");
    using enum z48Api::ILayerManager::EGroup;
    // One string serves all calls, so the next call changes what an earlier reference shows. A
    // group other than these four gets an empty name.
    m_groupName.Text() = group == eRoads     ? u"ROADS"
                         : group == eAreas   ? u"AREAS"
                         : group == eCities  ? u"CITIES"
                         : group == eSymbols ? u"SYMBOLS"
                                             : u"";
    return m_groupName;
}

int32_t CColorScheme::GetGroupItemsCount(int32_t group) const {
    Z48_ASSERT_AS(0 <= group && group < GetGroupsCount(), "0 <= nGroupIndex && nGroupIndex < GetGroupsCount()");
    return CLayerTable::CountListed(group);
}

z48Api::ILayer* CColorScheme::GetGroupItem(int32_t group, int32_t item) {
    Z48_ASSERT_AS(0 <= item && item < GetGroupItemsCount(group),
                  "0 <= nItemIndex && nItemIndex < GetGroupItemsCount( nGroupIndex )");
    // The item counts only the listed layers of the group, so it has to be turned into the layer's
    // own index first.
    const int32_t layer = CLayerTable::FindListed(group, item);
    return layer < 0 ? nullptr : m_manager.GetLayers().Find(group, static_cast<uint32_t>(layer));
}

void CColorScheme::ApplyLinks() {
    CLayerTable& layers = m_manager.GetLayers();
    for (int32_t group = 0; group < GetGroupsCount(); ++group) {
        // Find gives null behind the last layer of a group, which ends the loop. A follower that
        // the walk reaches later hands on what it has just taken, so a chain in that order is
        // settled in one pass.
        for (uint32_t i = 0; const CLayer* const layer = layers.Find(group, i); ++i) {
            if (CLayer* const follower = layers.FindFollower(group, i)) follower->CopyStyle(*layer);
        }
    }
    // Once, after all copies, and with false because the scheme is still the same one.
    m_manager.GetView().OnStyleChanged(false);
}
