/*
 * Keeps the landmarks, the index of their places and the categories of a store in one database
 * file, and changes these tables together. A new store is drafted in memory and then written to
 * its path as a whole; an existing one counts as open only when all its tables could be opened.
 * Adding, moving and removing a landmark take their steps in a fixed order, and a scope exit
 * restores the index or the landmark table when a later step fails. MakePublic flushes by itself,
 * the landmark changes do not.
 */
#include "Engine/Landmarks/LandmarksDatabase.h"

#include <cstring>
#include <memory>

#include "Platform/Core/Exception.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Db/db_file.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"

using namespace z48ApiImpl;

namespace {

constexpr char kSignature[10] = {'B', 'R', 'I', 'S', 'E', 'L', '.', 'L', 'M', 'K'};
constexpr uint32_t kVersion = 4;
constexpr char16_t kPublic[] = u"pbl";
constexpr char16_t kPrivate[] = u"prv";

// The system codes by which an error record tells that it was the spatial index that failed.
constexpr int32_t kNotPlaced = 2;
constexpr int32_t kNotMoved = 1;

// Where the landmark will lie when it is read again: coordinates lose digits in the file.
TLandmarkSpot GetStoredSpot(const CLandmarkImpl& landmark) {
    // The position is written to memory and read back, which gives the same rounding as the file.
    // The index and a landmark read later then agree on the place, and Remove can find it by that.
    // If writing fails, the unrounded position is used.
    CCoordinatesImpl position = landmark.GetQualifiedCoordinates().GetCoordinates();
    z48PBinMem stream(0u);
    if (position.WriteToStream(stream) && stream.SeekToBegin()) position.ReadFromStream(stream);
    return {landmark.GetId(), GeoCoordinatesToVec2i(position)};
}

}  // namespace

CLandmarksDatabase::CFile::~CFile() {
    // Closing has to happen here: once this destructor is done, the header is gone and virtual
    // calls no longer reach WriteOwnerHeader of this class.
    z48PTryStep([this] { Close(); });
}

bool CLandmarksDatabase::CFile::ReadOwnerHeader(z48PStream& stream) {
    char signature[sizeof kSignature];
    uint32_t version, reserved;
    if (stream.Read(signature, sizeof signature) != sizeof signature ||
        std::memcmp(signature, kSignature, sizeof signature) != 0 || !stream.Read(version) || version != kVersion ||
        !stream.Read(reserved)) {
        return false;
    }
    z48PWString access;
    // Marks where the two strings begin. Each takes a four-byte length and two bytes per
    // character: "Home" and "pbl" need 2 * (4 + 4 + 3) = 22 bytes, and a header whose strings took
    // another number is refused.
    const int64_t start = stream.Tell();
    if (!stream.Read(header.name) || !stream.Read(access)) return false;
    // Written again it must take the same space.
    const int64_t size = 2 * (sizeof(uint32_t) + header.name.GetLength() + access.GetLength());
    header.isPublic = access == kPublic;
    return (header.isPublic || access == kPrivate) && stream.Tell() == start + size && stream.Read(header.ownerTag) &&
           stream.Read(header.storeId);
}

// The order of the fields must stay that of ReadOwnerHeader, with the zero in the place of the
// reserved value.
bool CLandmarksDatabase::CFile::WriteOwnerHeader(z48PStream& stream) {
    const z48PWText<16> access(header.isPublic ? kPublic : kPrivate);
    return stream.Write(kSignature, sizeof kSignature) == sizeof kSignature && stream.Write(kVersion) &&
           stream.Write(uint32_t{0}) && stream.Write(header.name) && stream.Write(access) &&
           stream.Write(header.ownerTag) && stream.Write(header.storeId);
}

bool CLandmarksDatabase::Create(z48PWTextRef path, const TLandmarkStoreHeader& header) {
    CLandmarksDatabase draft;
    return draft.BeginDraft(header) && draft.SaveDraft(path);
}

bool CLandmarksDatabase::BeginDraft(const TLandmarkStoreHeader& header) {
    m_file.header = header;
    if (m_file.Attach(std::make_unique<z48PBinMem>(0u), 0, false) && m_landmarks.Create(m_file) &&
        m_places.Create(m_file) && m_categories.Create(m_file)) {
        return true;
    }
    Z48_RAISE(excAccessDenied, 1);
    return false;
}

bool CLandmarksDatabase::SaveDraft(z48PWTextRef path) {
    // The copy below is taken from the stream, so the tables must have reached it first.
    if (!m_file.Flush()) {
        Z48_RAISE(excAccessDenied, 1);
        return false;
    }
    z48PDbFile::DeleteUndoFile(path);  // of one that was there before
    z48PFileReplacement target;
    if (!target.Open(path)) {
        Z48_RAISE(excFileOpen, 0);
        return false;
    }
    // An empty one can be made again: the first start makes several, and a slow card is not waited for.
    const bool isEmpty = m_landmarks.GetCount() == 0;
    if (!m_file.GetStream().CopyTo(target.GetFile(), 0, 0, 0) ||
        !(isEmpty ? target.CommitUnsynced() : target.Commit())) {
        Z48_RAISE(excFileAccess, 0);
        return false;
    }
    return true;
}

bool CLandmarksDatabase::Open(z48PWTextRef path, bool readOnly) {
    // Tries to open for writing first, unless only reading is wanted, and then falls back to
    // reading. Success therefore does not mean that the store can be changed.
    if ((readOnly || !m_file.Open(path, false)) && !m_file.Open(path, true)) return false;
    if (OpenTables()) return true;
    Discard();
    return false;
}

bool CLandmarksDatabase::OpenTables() {
    // Two causes are recorded already.
    const auto fail = [](z48PException::PTypes cause, const char16_t* message) {
        const z48PException* error = z48PSystem::GetLastError();
        const bool isKnown =
            error && (error->type == z48PException::excWrongVersion || error->type == z48PException::excMemory);
        if (!isKnown) z48PRaise(cause, 0, __LINE__, Z48_SOURCE, message);
        return false;
    };
    // An older error would otherwise pass for one of this opening and could keep fail from
    // recording its own cause.
    z48PSystem::ClearLastError();
    if (!m_file.HasTable(CLandmarksTable::kName)) {
        return fail(z48PException::excInvalidValue, u"Error: Table doesn't exist");
    }
    if (!m_landmarks.Open(m_file)) return fail(z48PException::excFileRead, nullptr);
    if (!m_file.HasTable(CLandmarksSpatialIndex::kName)) {
        return fail(z48PException::excInvalidValue, u"Error: Spatial index table doesn't exist");
    }
    if (!m_places.Open(m_file)) return fail(z48PException::excFileAccess, u"Error: Table opening error");
    return m_categories.Open(m_file);
}

bool CLandmarksDatabase::MakePublic() {
    const TLandmarkStoreHeader old = m_file.header;
    // WriteHeader takes its values from this header, so it is changed before writing and set back
    // when any step fails.
    m_file.header.isPublic = true;
    m_file.header.ownerTag = -1;
    if (IsOpen() && !m_file.is_read_only() && m_file.WriteHeader() && Flush()) return true;
    m_file.header = old;
    return false;
}

bool CLandmarksDatabase::ReadLandmark(int32_t id, CLandmarkImpl& landmark, ELandmarkFields fields) {
    if (!m_landmarks.Read(id, landmark, fields)) return false;
    landmark.SetStoreId(GetHeader().storeId);
    return true;
}

bool CLandmarksDatabase::GetCategoryLandmark(int32_t categoryId, int32_t index, z48Api::ILandmark& landmark) {
    const CLandmarksCategoriesTable::TIds* members = m_categories.GetMembers(categoryId);
    if (!members || index < 0 || index >= std::ssize(*members)) return false;
    // Read into a local first, so that a failed read leaves the caller's landmark untouched.
    CLandmarkImpl found;
    if (!ReadLandmark((*members)[static_cast<size_t>(index)], found)) return false;
    landmark.Assign(found);
    return true;
}

bool CLandmarksDatabase::AddLandmark(CLandmarkImpl& landmark) {
    // Worked out before the insertion, while there is nothing to undo yet. The id is filled in
    // afterwards, since Insert gives it.
    TLandmarkSpot spot = GetStoredSpot(landmark);
    if (!m_landmarks.Insert(landmark)) return false;
    spot.id = landmark.GetId();
    bool isPlaced = false;
    // Runs on a false result as well as on an exception from the index, so no landmark stays in
    // the table without a place.
    const z48PScopeExit undo([&] {
        if (!isPlaced) z48PTryStep([&] { m_landmarks.Remove(spot.id); });
    });
    isPlaced = m_places.Insert(spot);
    if (!isPlaced) Z48_RAISE(excExternal, kNotPlaced);
    return isPlaced;
}

void CLandmarksDatabase::PutBack(const TLandmarkSpot& spot) {
    z48PTryStep([&] {
        // The old place goes in only after RemoveAnywhere has succeeded; otherwise the landmark
        // could end up with two places.
        if (m_places.RemoveAnywhere(spot.id)) m_places.Insert(spot);
    });
}

bool CLandmarksDatabase::UpdateLandmark(CLandmarkImpl& landmark) {
    // One that can't be read any more can still be replaced and removed.
    CLandmarkImpl old;
    // When the old landmark can't be read, from is just the spot of an empty one, so each use of
    // it is tied to hasOld.
    const bool hasOld = m_landmarks.Read(landmark.GetId(), old);
    const TLandmarkSpot from = GetStoredSpot(old), to = GetStoredSpot(landmark);
    // Both are rounded as in the file, so a shift too small to be stored counts as no move and
    // leaves the index alone.
    if (hasOld && from.place == to.place) return m_landmarks.Update(landmark);

    // The landmark comes last: as long as it tells the old place, another try moves it.
    bool isChanged = false;
    const z48PScopeExit undo([&] {
        if (!isChanged && hasOld) PutBack(from);
    });
    // Looks at the known old place first. If that is unknown or the entry isn't there, the index
    // is searched by id alone.
    const bool isUnplaced = (hasOld && m_places.Remove(from)) || m_places.RemoveAnywhere(landmark.GetId());
    if (!isUnplaced || !m_places.Insert(to)) {
        Z48_RAISE(excFileWrite, kNotMoved);
        return false;
    }
    isChanged = m_landmarks.Update(landmark);
    return isChanged;
}

bool CLandmarksDatabase::RemoveLandmark(int32_t id) {
    CLandmarkImpl old;
    const bool hasOld = m_landmarks.Read(id, old);
    const TLandmarkSpot spot = GetStoredSpot(old);
    bool isRemoved = false;
    // Only the place can be put back. Categories that RemoveFromAll has already taken away are not
    // restored.
    const z48PScopeExit undo([&] {
        if (!isRemoved && hasOld) PutBack(spot);
    });
    // The landmark goes last: its id is given out again, and must then find nothing left.
    const bool isUnplaced = (hasOld && m_places.Remove(spot)) || m_places.RemoveAnywhere(id);
    if (!isUnplaced || !m_categories.RemoveFromAll(id)) {
        Z48_RAISE(excFileAccess, 0);
        return false;
    }
    isRemoved = m_landmarks.Remove(id);
    return isRemoved;
}
