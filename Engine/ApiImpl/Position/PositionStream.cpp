/*
 * Keeps a recorded track in a file: a header of 16 bytes, then records of equal size, so that a
 * record is found from its index alone. Open has to succeed before the other methods have a file
 * to work on. Append adds at the end; reading goes through ForEachRecord, either for one position
 * by way of Decode or for many places at once. For the map, the track is cut into chunks of kChunk
 * records with a box around each, built on first demand and then kept up by Append.
 */
#include "Engine/ApiImpl/Position/PositionStream.h"

#include <algorithm>
#include <new>
#include <utility>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

constexpr char kMagic[] = {'A', 'S', 'P', 'S'};
constexpr int64_t kHeaderSize = 16, kTimeStepOffset = 12;
// Append refuses more than this, while a record keeps at most the first 12.
constexpr int32_t kMostSatellites = 32;

}  // namespace

// --- The file

EApiResult CPositionStream::Open(z48PWTextRef path) try {
    const bool isNew = z48PFileUtils::GetFileSize(path) < 0;
    TFailure failure;
    if (!m_file.Open(path, isNew ? z48PBinFile::CreateReadWrite : z48PBinFile::ReadWrite)) {
        failure = {KBadArgument, "invalid input", 0};
    } else {
        failure = isNew ? WriteHeader() : ReadHeader();
    }
    if (failure.code == KNoError) return KNoError;
    m_file.Close();
    // A new file with half a header would be refused at the next Open, so it is removed.
    if (isNew) z48PFileUtils::DeleteFile(path);
    Z48_LOG(Error, "CPositionStream::Open(%s) - %s error, position(%d).", z48PAString(path).c_str(), failure.text,
            failure.step);
    return failure.code;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

CPositionStream::TFailure CPositionStream::ReadHeader() {
    char magic[sizeof kMagic];
    if (m_file.Read(magic, sizeof magic) != sizeof magic) return {z48GetLastErrorCode(), "I/O", 1};
    if (!std::ranges::equal(magic, kMagic)) return {KIoError, "I/O", 2};
    if (!m_file.Read(m_version)) return {z48GetLastErrorCode(), "I/O", 3};
    if (m_version > PositionRecord::kVersion) return {KBadArgument, "I/O", 3};
    if (!m_file.Read(m_recordSize)) return {z48GetLastErrorCode(), "I/O", 4};
    // The lower bound also keeps the division below from zero, and the upper one lets a record fit
    // the buffer in Append.
    if (m_recordSize < PositionRecord::kSmallest || m_recordSize > PositionRecord::kLargest) {
        return {KIoError, "I/O", 5};
    }
    if (!m_file.Read(m_timeStep)) return {z48GetLastErrorCode(), "I/O", 6};
    // An incomplete record at the end is not counted: with records of 89 bytes, a file of 234
    // gives (234 - 16) / 89 = 2, and the next Append writes over the rest.
    m_count = z48Saturate<int32_t>((m_file.GetSize() - kHeaderSize) / m_recordSize);
    return {};
}

CPositionStream::TFailure CPositionStream::WriteHeader() {
    const bool isWritten = m_file.Write(kMagic, sizeof kMagic) == sizeof kMagic && m_file.Write(m_version) &&
                           m_file.Write(m_recordSize) && m_file.Write(m_timeStep) && m_file.Flush();
    return isWritten ? TFailure() : TFailure{z48GetLastErrorCode(), "I/O", 12};
}

int64_t CPositionStream::GetOffset(int32_t index) const {
    return kHeaderSize + int64_t{index} * m_recordSize;
}

// --- Growing

EApiResult CPositionStream::Append(const IPosition& position) try {
    const ICoordinates& place = position.GetQualifiedCoordinates().GetCoordinates();
    if (!position.IsValid() || !place.IsValid() || position.GetSatellites().GetCount() > kMostSatellites) {
        return KBadArgument;
    }
    // Fixes of the same moment, and a clock that was set back, tell nothing of how often they come.
    const int64_t time = position.GetSatelliteTime().GetTimeMs();
    const int64_t step = m_lastTimeMs ? time - *m_lastTimeMs : 0;
    // The header holds the shortest step seen: with 1000 stored, fixes at 5000 and 5500 lower it
    // to 500. A fix without a predecessor has a step of 0 and changes nothing.
    if (step > 0 && step < m_timeStep) {
        m_timeStep = static_cast<uint32_t>(step);
        if (!m_file.Seek(kTimeStepOffset, z48PStream::Begin) || !m_file.Write(m_timeStep)) return z48GetLastErrorCode();
    }
    m_lastTimeMs = time;

    std::array<uint8_t, PositionRecord::kLargest> buffer;
    const std::span<uint8_t> record = std::span(buffer).first(m_recordSize);
    PositionRecord::Write(position, m_version, record);
    // Seeks each time, because the header and the reading methods move the same file position.
    const bool isWritten = m_file.Seek(GetOffset(m_count), z48PStream::Begin) &&
                           m_file.Write(record.data(), m_recordSize) == m_recordSize && m_file.Flush();
    if (!isWritten) return z48GetLastErrorCode();  // the next one takes its place
    if (m_hasChunks) AddToChunks(m_count, PositionRecord::ReadPlace(record));
    // Raised once the record is written, and before the listeners are called, so they can read it.
    ++m_count;

    z48PWalkList<ITrackListener>::CCursor listeners(m_listeners);
    while (ITrackListener* listener = listeners.Next()) listener->OnTrackChanged();
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

// --- Reading

// Whoever goes back and forth between two neighbours reads each once.
CPositionImpl* CPositionStream::Decode(int32_t index) const {
    TDecoded& last = m_decoded[0];
    // Two slots are kept, and a miss overwrites the one not used last. After 4 and 5, asking for 4
    // swaps it back to the front without reading. The result points into the first slot, so the
    // next call for another index replaces what it shows.
    if (last.index != index) std::swap(last, m_decoded[1]);
    if (last.index == index && index >= 0) return &last.position;
    bool isRead = false;
    // Marked empty first, because Read changes the position even when it fails.
    last.index = -1;
    ForEachRecord(index, 1, [&](std::span<const uint8_t> record) {
        isRead = PositionRecord::Read(record, m_version, last.position);
    });
    if (!isRead) return nullptr;
    last.index = index;
    return &last.position;
}

bool CPositionStream::ForEachRecord(int32_t first, int32_t count,
                                    const std::function<void(std::span<const uint8_t>)>& visit) const {
    constexpr int32_t kRecordsAtOnce = 500;
    if (first < 0 || count > m_count - first || !m_file.Seek(GetOffset(first), z48PStream::Begin)) return false;
    // One buffer serves all batches: 1200 records are read as 500, 500 and 200. A span given to
    // visit holds until the next batch overwrites it, and a failed read may come after some
    // visits.
    z48std::vector<uint8_t> batch(static_cast<size_t>(std::min(count, kRecordsAtOnce)) * m_recordSize);
    while (count > 0) {
        const int32_t taken = std::min(count, kRecordsAtOnce);
        const uint32_t size = static_cast<uint32_t>(taken) * m_recordSize;
        if (m_file.Read(batch.data(), size) != size) return false;
        for (uint32_t at = 0; at < size; at += m_recordSize) visit(std::span(batch).subspan(at, m_recordSize));
        count -= taken;
    }
    return true;
}

int32_t CPositionStream::FindFirstValidPosition() const {
    for (int32_t i = 0; i < m_count; ++i) {
        const CPositionImpl* position = Decode(i);
        if (!position) return -1;
        if (position->isValid) return i;
    }
    return -1;
}

int32_t CPositionStream::FindPositionBefore(int32_t index, z48PTime time, bool& hasPassedEnd) const {
    hasPassedEnd = false;
    for (; index + 1 < m_count; ++index) {
        const CPositionImpl* next = Decode(index + 1);
        // Finds the last record before time, as long as times rise; the one at the starting index
        // is not checked. From index 0 with times 10, 20 and 30, asking for 25 gives 1, for 20
        // gives 0, and for 40 gives 2 with hasPassedEnd set.
        if (!next || next->satelliteTime.GetTime() >= time) return index;
    }
    hasPassedEnd = true;
    return index;
}

// --- The track on the map

void CPositionStream::AddListener(ITrackListener& listener) {
    if (!m_listeners.Add(&listener)) throw std::bad_alloc();
}

// A box at (0, 0) is one like others here, not an empty one.
void CPositionStream::AddToChunks(int32_t index, const vec2i& place) {
    const auto grow = [&place](recti& box) {
        box = {std::min(box.minX, place.x), std::min(box.minY, place.y), std::max(box.maxX, place.x),
               std::max(box.maxY, place.y)};
    };
    // The first record of a chunk also widens the box before it, so the line between the two
    // chunks lies inside a box.
    if (!m_chunks.empty()) grow(m_chunks.back());
    if (index % kChunk == 0) m_chunks.push_back({place.x, place.y, place.x, place.y});
}

bool CPositionStream::BuildChunkIndex() {
    if (m_hasChunks) return true;
    // Drops what an attempt that failed midway has left.
    m_chunks.clear();
    m_chunks.reserve(static_cast<size_t>(GetChunkCount()));
    int32_t index = 0;
    m_hasChunks = ForEachRecord(
        0, m_count, [&](std::span<const uint8_t> record) { AddToChunks(index++, PositionRecord::ReadPlace(record)); });
    return m_hasChunks;
}

const recti* CPositionStream::GetChunkBox(int32_t chunk) {
    // The box lies in m_chunks, which Append can enlarge, so the pointer is good until then.
    return BuildChunkIndex() && chunk >= 0 && chunk < std::ssize(m_chunks) ? &m_chunks[static_cast<size_t>(chunk)]
                                                                           : nullptr;
}

bool CPositionStream::GetChunkPoints(int32_t chunk, z48std::vector<vec2i>& points, bool endsOnly) {
    if (chunk < 0 || chunk >= GetChunkCount()) return false;
    // Takes one point more, the first of the next chunk, so that neighbouring chunks join; the
    // last chunk has none to add.
    const int32_t first = chunk * kChunk, count = std::min(m_count - first, kChunk + 1);
    const auto add = [&](std::span<const uint8_t> record) { points.push_back(PositionRecord::ReadPlace(record)); };
    points.clear();
    // A single point is given once, not as both ends.
    if (!endsOnly || count < 2) return ForEachRecord(first, count, add);
    return ForEachRecord(first, 1, add) && ForEachRecord(first + count - 1, 1, add);
}

// --- The places

ICoordinates* CPositionStream::CCoordinatesList::Get(int32_t index) {
    CPositionImpl* position = m_stream.Decode(index);
    return position ? &position->coordinates.GetCoordinates() : nullptr;
}

const ICoordinates* CPositionStream::CCoordinatesList::Get(int32_t index) const {
    return const_cast<CCoordinatesList*>(this)->Get(index);
}

EApiResult CPositionStream::CCoordinatesList::Get(ICoordinates& item, int32_t index) const try {
    if (index < 0 || index >= GetCount()) return KBadArgument;
    const ICoordinates* place = Get(index);
    if (!place) return z48GetLastErrorCode();
    // Copied, so the item outlasts the next Decode.
    item.Assign(*place);
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

}  // namespace z48ApiImpl
