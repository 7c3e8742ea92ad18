/*
 * Turns traffic messages, links and road blocks into a compact stream of bytes and back. Each
 * Transfer function describes one kind of record for both directions: with a reader it fills the
 * record, with a writer it puts it out, and in both cases it leaves out what the record before
 * already tells. CTmcReader collects chunks, unpacks them if need be and decodes records as long
 * as there is room. CTmcWriter encodes one group after the other and begins a new piece when one
 * is full. The order of calls within a Transfer is the format itself, so moving one changes the
 * stream.
 */
#include "SearchSys/src/Traffic/TmcStream.h"

#include "Platform/Core/System.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/IO/ZLib.h"
#include "SearchSys/src/Common/ServerRecord.h"

namespace {

// Written as a byte before each group. Blocks also ends the reading, so its group has to come
// last.
enum EKind : uint8_t { Messages, Links, Blocks };

// The reader makes just this much space for each packed chunk, so the writer must not pack more
// into one.
constexpr uint32_t kBlockSize = 16384;                              // of records, which is then compressed
constexpr int64_t kStartOfTime = 631152000 * z48PTime::kPerSecond;  // 1990

// Records. Each field that is not there has the value of the record before; see ServerRecord.h.

TTrafficMessageEx MakeFirstMessage() {
    // The first record is told by its differences from this one, so reader and writer have to
    // begin with the same values. The same holds for the first block and the first link.
    TTrafficMessageEx message;
    message.position = {};
    return message;
}

TRoadBlock MakeFirstBlock() {
    return {.link = {0, TTileId::FromWord(INT32_MAX)}, .reduceFactor = 0, .message = 0, .tmcClass = 0};
}

TTmcLink MakeFirstLink() {
    return {.link = {0, TTileId::FromWord(0)}, .secondRecord = 0};
}

// A location that is told by the one before it: they often count up or down. Only the first five are.
constexpr size_t kNeighbours = 4;
constexpr uint16_t kCountsUp = 0x8000;
constexpr uint16_t GetNeighbourFlag(size_t index) {
    // Index 1 gives 0x0800 and index 4 gives 0x4000, just between the flag of the text, 0x0400,
    // and kCountsUp.
    return static_cast<uint16_t>(1 << (10 + index));
}

// The first step by one decides. In 7, 9, 8 the step from 7 to 9 says nothing and that from 9 to 8
// means down. Without such a step it is down too.
bool CountsUp(const z48std::vector<uint32_t>& locations) {
    for (size_t i = 1; i < std::min(locations.size(), kNeighbours + 1); ++i) {
        if (locations[i] == locations[i - 1] + 1) return true;
        if (locations[i] == locations[i - 1] - 1) return false;
    }
    return false;
}

template <class Record>
void TransferLocations(Record& record, z48std::vector<uint32_t>& locations) {
    // More than 255 locations are cut off, as the count is one byte. When reading, the count comes
    // from the stream and the resize makes the places to fill.
    auto count = static_cast<uint8_t>(std::min<size_t>(locations.size(), UINT8_MAX));
    record.template Field<uint8_t>(count);
    locations.resize(count);
    // When reading, the locations are still zeros here, so only the flag can tell the direction.
    const bool countsUp = record.Choose(kCountsUp, CountsUp(locations));
    for (size_t i = 0; i < count; ++i) {
        // Of 500, 501, 502, 510 the first and the last are written in full, and the two between
        // them take only a flag each.
        const uint32_t neighbour = i == 0 ? 0 : countsUp ? locations[i - 1] + 1 : locations[i - 1] - 1;
        const bool mayBeTold = i > 0 && i <= kNeighbours;
        if (mayBeTold && record.Is(GetNeighbourFlag(i), locations[i], neighbour)) continue;
        record.template Field<uint32_t>(locations[i]);
    }
}

template <class Record>
void TransferTime(Record& record, z48PTime& time) {
    // The stream counts milliseconds from 1990, so anything finer is lost.
    int64_t milliseconds = (time.GetMicroseconds() - kStartOfTime) / z48PTime::kPerMillisecond;
    record.template Field<int64_t>(milliseconds);
    // A damaged stream may give any number. Within this limit the product stays below half the
    // range of int64_t, and adding the start can't overflow either.
    constexpr int64_t kMost = INT64_MAX / z48PTime::kPerMillisecond / 2;
    milliseconds = std::clamp(milliseconds, -kMost, kMost);
    time = z48PTime(kStartOfTime + milliseconds * z48PTime::kPerMillisecond);
}

template <class Record>
void Transfer(Record& record, TTrafficMessageEx& message, const TTrafficMessageEx& previous) {
    // Compared with true and not with the record before, unlike the fields that follow.
    if (!record.Is(0x0001, message.isProcessed, true)) record.template Field<uint8_t>(message.isProcessed);
    if (!record.Is(0x0002, message.country, previous.country)) record.template Field<uint8_t>(message.country);
    record.template Field<int8_t>(message.direction);
    if (!record.Is(0x0004, message.category, previous.category)) record.template Field<uint8_t>(message.category);
    record.template Field<int32_t>(message.index);
    TransferLocations(record, message.locations);

    // No speed at all has a flag of its own, which counts more than the other.
    const bool isSameSpeed = record.Is(0x0010, message.speedEffect, previous.speedEffect);
    const bool isStandstill = record.Is(0x0008, message.speedEffect, uint8_t{0});
    if (!isSameSpeed && !isStandstill) record.template Field<uint8_t>(message.speedEffect);
    if (!record.Is(0x0020, message.vehicles, previous.vehicles)) record.template Field<uint8_t>(message.vehicles);
    TransferTime(record, message.time);
    if (!record.Is(0x0040, message.road, previous.road)) record.Text(message.road, 0x0080);
    if (!record.Is(0x0100, message.segment, previous.segment)) record.Text(message.segment, 0x0200);
    record.Text(message.text, 0x0400);

    // Only maxY and minX refer to the record before. The others refer to values of this record
    // that are already through, so the reader must have got those first.
    recti& box = message.box;
    record.Above(box.maxY, previous.box.maxY);
    record.Above(box.minX, previous.box.minX);
    record.Above(box.maxX, box.minX);
    record.Above(box.minY, box.maxY);
    record.Below(message.position.x, box.maxX);
    record.Below(message.position.y, box.minY);
    record.template Field<uint32_t>(message.areaKey);
}

// Numbers of links and tiles differ as signed ones.
template <class Record>
void TransferDifference(Record& record, uint32_t& value, uint32_t previous) {
    // As a signed number 0xFFFFFFFF is -1, so 5 lies only 6 above it instead of four billion
    // below.
    auto number = static_cast<int32_t>(value);
    record.Above(number, static_cast<int32_t>(previous));
    value = static_cast<uint32_t>(number);
}

template <class Record>
void Transfer(Record& record, TTmcLink& link, const TTmcLink& previous) {
    TransferDifference(record, link.link.record, previous.link.record);
    // There are three ways to tell the message. After 7, another 7 takes the first flag, 8 takes
    // the second, and 12 is written by its difference. The wrapped sum keeps the step defined at
    // the largest number.
    const bool isSameMessage = record.Is(0x01, link.message, previous.message);
    if (!isSameMessage && !record.Is(0x02, link.message, z48AddWrapped(previous.message, 1))) {
        record.Above(link.message, previous.message);
    }
    if (!record.Is(0x04, link.roadClass, previous.roadClass)) record.template Field<uint8_t>(link.roadClass);
    if (!record.Is(0x08, link.secondRecord, previous.secondRecord)) {
        TransferDifference(record, link.secondRecord, previous.secondRecord);
    }
    if (!record.Is(0x10, link.link.tile, previous.link.tile)) {
        // The word of the tile goes through a copy, which is turned back into an id for the
        // reader's sake. The mark isSent is not part of the stream.
        uint32_t tile = link.link.tile.GetWord();
        TransferDifference(record, tile, previous.link.tile.GetWord());
        link.link.tile = TTileId::FromWord(tile);
    }
}

template <class Record>
void Transfer(Record& record, TRoadBlock& block, const TRoadBlock& previous) {
    if (!record.Is(0x01, block.tmcClass, previous.tmcClass)) record.template Field<uint8_t>(block.tmcClass);
    if (!record.Is(0x02, block.link.record, previous.link.record)) {
        TransferDifference(record, block.link.record, previous.link.record);
    }
    if (!record.Is(0x04, block.reduceFactor, previous.reduceFactor)) record.template Field<float>(block.reduceFactor);
    if (!record.Is(0x08, block.message, previous.message)) record.template Field<int32_t>(block.message);
    if (!record.Is(0x10, block.uniqueId, previous.uniqueId)) record.Above(block.uniqueId, previous.uniqueId);
    if (!record.Is(0x20, block.vehicles, previous.vehicles)) record.template Field<int32_t>(block.vehicles);
    if (!record.Is(0x40, block.link.tile, previous.link.tile)) {
        uint32_t tile = block.link.tile.GetWord();
        // Written whole here, while links tell their tile by its difference.
        record.template Field<uint32_t>(tile);
        block.link.tile = TTileId::FromWord(tile);
    }
}

// Ties a kind of record to the width of its flags, the record that the first one is compared with,
// and the memory that it is charged for. Messages use all 16 flags; for the others 8 are enough.
template <class T>
struct TForm;
template <>
struct TForm<TTrafficMessageEx> {
    using TFlags = uint16_t;
    static TTrafficMessageEx MakeFirst() { return MakeFirstMessage(); }
    // Each gets an icon, and its place is looked up on the map of the world, which takes longer than reading it.
    static size_t GetSize(const TTrafficMessageEx& message) {
        constexpr size_t kMostMessages = 10000;
        const int64_t units =
            int64_t{message.road.GetLength()} + message.segment.GetLength() + message.text.GetLength();
        const size_t size = sizeof message + message.locations.size() * sizeof(uint32_t) +
                            static_cast<size_t>(units) * sizeof(char16_t);
        // Even a short message is charged 32 MB / 10000 = 3355 bytes, so that about 10000 of them
        // use up the room.
        return std::max(size, TTmcContent::kMostMemory / kMostMessages);
    }
};
template <>
struct TForm<TTmcLink> {
    using TFlags = uint8_t;
    static TTmcLink MakeFirst() { return MakeFirstLink(); }
    static size_t GetSize(const TTmcLink& link) { return sizeof link; }
};
template <>
struct TForm<TRoadBlock> {
    using TFlags = uint8_t;
    static TRoadBlock MakeFirst() { return MakeFirstBlock(); }
    static size_t GetSize(const TRoadBlock& block) { return sizeof block; }
};

// Reading

class CTmcReader {
public:
    // The room belongs to the caller's content, so several reads into the same content share it.
    CTmcReader(z48PStream& from, size_t& room)
        : m_from(from), m_isFile(from.GetType() != z48PStream::EType::Memory), m_room(room) {}

    bool Read(TTmcContent& content) {
        uint8_t flags = 0;
        if (!m_from.Read(flags)) return false;
        m_isCompressed = flags & TServerForm::kCompressed;
        // Each group tells its kind and its number of chunks. A kind that is not known passes only
        // when it has no chunks.
        for (uint8_t kind = Messages; kind != Blocks && !m_from.IsEOF();) {
            int32_t count = 0;
            if (!m_from.Read(kind) || !m_from.Read(count)) return false;
            const bool isRead = kind == Messages ? ReadGroup(count, content.messages, m_message)
                                : kind == Links  ? ReadGroup(count, content.links, m_link)
                                : kind == Blocks ? ReadGroup(count, content.blocks, m_block)
                                                 : count <= 0;
            if (!isRead) return false;
        }
        int32_t count = 0;
        // The writer encodes the user's messages as a group of their own with a fresh start, so
        // the differences must start afresh here too.
        m_message = MakeFirstMessage();
        return !m_isFile || (m_from.Read(count) && ReadGroup(count, content.userMessages, m_message));
    }

private:
    template <class T>
    bool ReadGroup(int32_t count, z48std::vector<T>& records, T& previous) {
        constexpr uint64_t kLeastFreeMemory = 0x28000;
        m_bytes.clear();
        for (int32_t i = 0; i < count; ++i) {
            // Asked again before each chunk, as the records read so far take memory themselves. On
            // failure they stay in the content.
            if (z48PSystem::GetFreeMemory() < kLeastFreeMemory || !ReadChunk()) return false;
            z48PByteCursor from(m_bytes);
            size_t end = 0;
            while (!from.AtEnd()) {
                T record;
                TRecordReader<typename TForm<T>::TFlags> reader(from);
                Transfer(reader, record, previous);
                // The chunk ends within this record. Since end still points behind the last whole
                // one, the cut bytes move to the front of m_bytes, and the next packed chunk
                // completes them.
                if (!from.Ok()) break;
                end = from.Position();
                const size_t size = TForm<T>::GetSize(record);
                if (size > m_room) return false;
                m_room -= size;
                // Has to be copied before the record is moved away, since the next one is told by
                // its differences from it.
                previous = record;
                records.push_back(std::move(record));
            }
            m_bytes.erase(m_bytes.begin(), m_bytes.begin() + static_cast<ptrdiff_t>(end));
        }
        return true;
    }

    // A packed one adds its bytes to those that the one before has left of its last record.
    bool ReadChunk() {
        int32_t length = 0;
        // Checked against the rest of the stream before any memory is taken, so a wrong length
        // can't ask for more than the stream holds.
        if (!m_from.Read(length) || length < 0 || length > m_from.GetRemaining()) return false;
        // An unpacked chunk overwrites m_bytes together with any rest in it, so it must end with a
        // whole record. Only packed ones may cut a record in two.
        z48std::vector<uint8_t>& to = m_isCompressed ? m_compressed : m_bytes;
        const auto size = static_cast<uint32_t>(length);
        if (!z48std::TryResize(to, size) || m_from.Read(to.data(), size) != size) return false;
        return !m_isCompressed || Inflate();
    }

    // The server frames them either way, whatever its flags say.
    bool Inflate() {
        // Gzip data begins with these two bytes.
        const bool isGzip = m_compressed.size() > 1 && m_compressed[0] == 0x1F && m_compressed[1] == 0x8B;
        const size_t before = m_bytes.size();
        uint32_t length = kBlockSize;
        // The bytes left over and a full block have to fit into the room, though they are not
        // charged to it; only records are.
        if (before + length > m_room || !z48std::TryResize(m_bytes, before + length)) return false;
        if (!z48PZip::UncompressBuffer(m_compressed.data(), static_cast<uint32_t>(m_compressed.size()),
                                       m_bytes.data() + before, length, isGzip)) {
            return false;
        }
        // By now length is what has really been unpacked, often less than a block for the last
        // chunk.
        m_bytes.resize(before + length);
        return true;
    }

    z48PStream& m_from;
    const bool m_isFile;
    size_t& m_room;
    bool m_isCompressed = false;
    TTrafficMessageEx m_message = MakeFirstMessage();
    TTmcLink m_link = MakeFirstLink();
    TRoadBlock m_block = MakeFirstBlock();
    z48std::vector<uint8_t> m_compressed;
    z48std::vector<uint8_t> m_bytes;  // that no record has been read from
};

// Writing

class CTmcWriter {
public:
    CTmcWriter(z48PStream& to, const TServerForm& form) : m_to(to), m_form(form), m_pieces(to) {}

    bool Write(const TTmcContent& content) {
        // The user's messages follow the closed content, without a kind, and only when it has not
        // been cut into pieces.
        return BeginPiece() && WriteGroup(Messages, content.messages) && WriteGroup(Links, content.links) &&
               WriteGroup(Blocks, content.blocks) && m_pieces.Close() &&
               (m_pieces.AreUsed() || WriteRecords(content.userMessages));
    }

private:
    bool BeginPiece() {
        m_pieceSize = 0;
        return m_pieces.Open() && m_to.Write(m_form.GetFlags());
    }

    template <class T>
    bool WriteGroup(EKind kind, const z48std::vector<T>& records) {
        std::span<const T> rest = records;
        if (!m_to.Write<uint8_t>(kind)) return false;
        while (!EncodeRecords(rest)) {
            // Each piece can be read by itself: it begins with its own flags, the kind of the
            // group is repeated, and EncodeRecords starts its differences anew.
            if (!WriteChunks() || !m_pieces.Close() || !BeginPiece() || !m_to.Write<uint8_t>(kind)) return false;
        }
        return WriteChunks();
    }

    template <class T>
    bool WriteRecords(const z48std::vector<T>& records) {
        std::span<const T> rest = records;
        return EncodeRecords(rest) && WriteChunks();
    }

    // As many as fit into the piece. False when others are left.
    template <class T>
    bool EncodeRecords(std::span<const T>& records) {
        m_bytes.clear();
        T previous = TForm<T>::MakeFirst();
        while (!records.empty()) {
            // Asked before a record is encoded, so the last one may go beyond the limit: with 1000
            // allowed and 990 used, one of 50 bytes still gets in and makes it 1040. A new piece
            // therefore takes at least one record, and the loop in WriteGroup gets on.
            if (m_pieces.AreUsed() && m_pieceSize + m_bytes.size() > m_form.GetMostBytes()) return false;
            TRecordWriter<typename TForm<T>::TFlags> writer(m_bytes);
            // A copy, because Transfer may change what it is given, such as cutting the locations,
            // and the content must stay as it is.
            T record = records.front();
            Transfer(writer, record, previous);
            previous = records.front();
            records = records.subspan(1);
        }
        return true;
    }

    bool WriteChunks() {
        // Counts the bytes before they are packed, so the limit of a piece applies to the unpacked
        // size.
        m_pieceSize += m_bytes.size();
        if (!m_form.compress) return m_to.Write(int32_t{1}) && WriteChunk(m_bytes);
        // Rounded up: 40000 bytes make 3 chunks, and an empty group makes none. Unpacked, there is
        // always one chunk, even an empty one.
        const size_t count = (m_bytes.size() + kBlockSize - 1) / kBlockSize;
        if (!m_to.Write(static_cast<int32_t>(count))) return false;
        for (std::span<const uint8_t> rest = m_bytes; !rest.empty();) {
            // Cuts without regard to where records end; the reader joins them again.
            const std::span<const uint8_t> block = rest.first(std::min<size_t>(rest.size(), kBlockSize));
            if (!CompressData(block, m_form.gzip, m_compressed) || !WriteChunk(m_compressed)) return false;
            rest = rest.subspan(block.size());
        }
        return true;
    }

    bool WriteChunk(std::span<const uint8_t> bytes) {
        const auto size = static_cast<uint32_t>(bytes.size());
        return m_to.Write(size) && m_to.Write(bytes.data(), size) == size;
    }

    z48PStream& m_to;
    const TServerForm m_form;
    CServerPieces m_pieces;
    size_t m_pieceSize = 0;
    z48std::vector<uint8_t> m_bytes;
    z48std::vector<uint8_t> m_compressed;
};

}  // namespace

bool ReadTmcContent(z48PStream& from, TTmcContent& content) {
    return CTmcReader(from, content.room).Read(content);
}

bool WriteTmcContent(z48PStream& to, const TTmcContent& content, const TServerForm& form) {
    return CTmcWriter(to, form).Write(content);
}
