/*
 * Keeps landmarks as records in a database table, each under its id as the key, and beside it a
 * text index in memory that the first complete search leaves behind. Insert, Update and Remove
 * change the table first and the index only after that has worked, so a failed write leaves the
 * index as it was. Open works out the last id from the keys, and Insert counts on from there.
 */
#include "Engine/Landmarks/LandmarksTable.h"

#include <cstring>

#include "Platform/Core/Exception.h"
#include "Platform/IO/StreamBase.h"

using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::ELandmarkFields;

namespace {

// Holds the landmark by reference, so the landmark must outlive it. The fields limit only what is
// loaded; saving takes no notice of them.
class CLandmarkRecord final : public z48PDbRecord {
public:
    explicit CLandmarkRecord(CLandmarkImpl& landmark, ELandmarkFields fields = ELandmarkFields::All)
        : m_landmark(landmark), m_fields(fields) {}

    bool Load(z48PStream& stream) override { return m_landmark.Read(stream, m_fields); }
    bool Save(z48PStream& stream) override { return m_landmark.WriteToStream(stream); }

private:
    CLandmarkImpl& m_landmark;
    const ELandmarkFields m_fields;
};

}  // namespace

bool CLandmarksTable::Create(z48PDbDatabase& database) {
    return CLandmarkStoreTable::Create(database, kName, {.uniqueKeys = true, .clusterSize = 512});
}

bool CLandmarksTable::Open(z48PDbDatabase& database) {
    m_texts.reset();
    if (!CLandmarkStoreTable::Open(database, kName, kLandmarkStoreCache)) return false;
    // Bit by bit the highest number that is not above all keys: the last key.
    m_lastId = 0;
    // With 6 as the last key, 8 finds nothing and is dropped, 4 and then 6 find a key and stay, 7
    // finds none: 6 is left. An empty table leaves 0.
    for (uint32_t bit = 1u << 31; bit; bit >>= 1) {
        if (FindFrom(m_lastId | bit)) m_lastId |= bit;
    }
    return true;
}

bool CLandmarksTable::WriteOwnerHeader(z48PStream& stream) {
    return stream.Write(kVersion, sizeof kVersion) == sizeof kVersion;
}
bool CLandmarksTable::ReadOwnerHeader(z48PStream& stream) {
    return stream.Read(m_version, sizeof m_version) == sizeof m_version;
}
bool CLandmarksTable::CheckOwnerHeader() {
    return std::memcmp(m_version, kVersion, sizeof kVersion) == 0;
}

bool CLandmarksTable::Insert(CLandmarkImpl& landmark) {
    // The next even number: 6 gives 8, and so does an odd 7. At the top of the range the sum wraps
    // to 0, which is refused like all that an int32_t can't hold.
    const uint32_t id = (m_lastId | 1) + 1;
    if (id == 0 || id > INT32_MAX) return false;
    CLandmarkRecord record(landmark);
    if (!CLandmarkStoreTable::Insert(id, record)) {
        Z48_RAISE(excFileWrite, 1);
        return false;
    }
    // Moved on only now, so a failed insert uses up no id.
    m_lastId = id;
    landmark.SetId(static_cast<int32_t>(id));
    UpdateText(landmark);
    return true;
}

bool CLandmarksTable::Update(CLandmarkImpl& landmark) {
    const int32_t id = landmark.GetId();
    const auto it = Find(static_cast<uint32_t>(id));
    CLandmarkRecord record(landmark);
    if (!it) return Z48_REFUSE();
    if (!WriteRecord(it, record)) {
        Z48_RAISE(excFileWrite, 0);
        return false;
    }
    // The index can't change an entry in place: the old one is struck out and the text added anew
    // under the same id.
    if (m_texts) m_texts->Remove(id);
    UpdateText(landmark);
    return true;
}

void CLandmarksTable::UpdateText(const CLandmarkImpl& landmark) {
    try {
        if (m_texts) m_texts->Add(landmark, landmark.GetId());
    } catch (const std::bad_alloc&) {
        // The throw may have come between the entries and their texts, which must stay in step.
        // The table is already written, so the index is given up and the next search builds
        // another.
        m_texts.reset();
    }
}

bool CLandmarksTable::Remove(int32_t id) {
    if (!Has(id)) return Z48_REFUSE();
    if (!Delete(static_cast<uint32_t>(id))) {
        Z48_RAISE(excFileAccess, 0);
        return false;
    }
    if (m_texts) m_texts->Remove(id);
    return true;
}

bool CLandmarksTable::Read(int32_t id, CLandmarkImpl& landmark, ELandmarkFields fields) {
    const auto it = Find(static_cast<uint32_t>(id));
    CLandmarkRecord record(landmark, fields);
    if (!it) return Z48_REFUSE();
    if (!ReadRecord(it, record)) {
        Z48_RAISE(excFileAccess, 0);
        return false;
    }
    landmark.SetId(id);
    return true;
}

template <class Visit>
bool CLandmarksTable::ForEach(Visit visit) {
    // An iterator that meets an unreadable node ends as it does behind the last key. Only the rise
    // of this counter tells the two apart.
    const uint32_t lostBefore = GetLostNodes();
    uint32_t count = 0;
    for (auto it = Begin(); it; it.Next(), ++count) visit(it);
    if (GetLostNodes() != lostBefore) return false;
    SetCount(count);  // a damaged header may have told another
    return true;
}

bool CLandmarksTable::GetIds(z48std::vector<int32_t>& ids) {
    return ForEach([&ids](const Iterator& it) { ids.push_back(static_cast<int32_t>(it.GetKey())); });
}

bool CLandmarksTable::FindText(z48PWTextRef text, z48std::vector<int32_t>& ids) {
    if (m_texts) {
        m_texts->Find(text, ids);
        return true;
    }
    CLandmarksTextIndex texts;
    CLandmarkImpl landmark;
    CLandmarkRecord record(landmark);
    bool areRead = true;
    const bool isComplete = ForEach([&](const Iterator& it) {
        if (ReadRecord(it, record)) {
            texts.Add(landmark, static_cast<int32_t>(it.GetKey()));
        } else {
            areRead = false;
        }
    });
    // Comes before the check below, so that the caller gets the hits among the readable landmarks
    // even when the answer is false.
    texts.Find(text, ids);
    // An index with gaps is not kept: the card may come back.
    if (!isComplete || !areRead) return false;
    m_texts = std::move(texts);
    return true;
}
