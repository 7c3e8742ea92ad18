/*
 * Reads a voice file: a header, an index of sound positions, and a block with language and names.
 * Open checks the header and notes where the payload begins, from which the other positions are
 * counted. ReadIndex has to come before GetSourceList, and ReadInfo before the names are asked
 * for. Both share one file position, so each seeks first.
 */
#include "Sound/Sound_BundleFile.h"

#include <algorithm>

#include "Engine/Utils/ContentHeader.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/StreamWindow.h"
#include "Sound/SoundItems.h"

namespace z48Api::Sound {

namespace {

// What the payload begins with: a word that tells nothing, the index, and the information.
constexpr int64_t kIndex = 2;
// One entry more than there are sounds, as a size is the difference of two neighbours: sound 110
// ends where entry 111 points.
constexpr size_t kIndexEntries = Bundle::kSoundCount + 1;
// 2 + 112 * 4 = 450 bytes behind the start of the payload.
constexpr int64_t kInfo = kIndex + kIndexEntries * sizeof(uint32_t);

// Three letters and a byte of no use.
int32_t ReadCode(z48PByteCursor& from) {
    // The mask keeps bits 0 to 23, so ReadInfo finds the last letter by shifting 16 bits.
    return static_cast<int32_t>(from.Read<uint32_t>() & 0xFFFFFF);
}

// Up to its zero, or to the end of the bytes.
void ReadName(z48PByteCursor& from, z48PWString& name) {
    name.Clear();
    while (from.Fits(1, sizeof(char16_t))) {
        const auto unit = static_cast<char16_t>(from.Read<uint16_t>());
        if (unit == 0) return;
        name.AppendChar(unit);
    }
}

}  // namespace

EApiResult Bundle::Open(z48PWTextRef path) {
    m_names[0].Clear();
    m_index.clear();
    const EApiResult result = m_file.Open(path, z48PBinFile::ReadOnly) ? ReadStart() : KNotFound;
    if (result == KNoError) return result;
    Z48_LOG(Error, "[Sound] Cannot open bundle %s, error=%d", z48PAString(path).c_str(), result);
    m_file.Close();
    return result;
}

EApiResult Bundle::ReadStart() {
    uint8_t header[TContentHeader::kSize];
    if (m_file.Read(header, sizeof header) != sizeof header) return KBadArgument;
    if (TContentHeader().Read(header) != TContentHeader::EForm::Valid) return KBadArgument;
    m_payload = m_file.Tell();
    uint16_t unused;
    // Only proves that the payload has a beginning. Its position was noted before this read.
    return m_file.Read(unused) ? KNoError : KBadArgument;
}

EApiResult Bundle::ReadIndex() {
    // Cleared first, so that a failed read leaves it empty and GetSourceList refuses to work.
    m_index.clear();
    if (!IsOpen()) return KNotAllowed;
    uint32_t offsets[kIndexEntries];
    if (!m_file.Seek(m_payload + kIndex, z48PStream::Begin) || m_file.Read(offsets, sizeof offsets) != sizeof offsets) {
        return KIoError;
    }
    if (!z48std::TryResize(m_index, kIndexEntries)) return KOutOfMemory;
    std::ranges::transform(offsets, m_index.begin(), [&](uint32_t offset) { return m_payload + offset; });
    return KNoError;
}

bool Bundle::IsVoice() {
    if (ReadInfo() || !HasInfo() || ReadIndex()) return false;
    const int64_t size = m_file.GetSize();
    // Order between neighbours is not looked at here; GetSourceList checks it for each sound it
    // uses.
    return m_index.front() < m_index.back() && std::ranges::all_of(m_index, [=](int64_t at) { return at <= size; });
}

EApiResult Bundle::GetSourceList(SourceList& sources, const CBundleSoundItem& sound) {
    if (m_index.empty()) return KNotAllowed;
    if (!sound.IsValid()) return KBadArgument;
    // Limiting the end to INT32_MAX keeps the casts to 32 bits below from losing anything.
    const int64_t end = std::min<int64_t>(m_file.GetSize(), INT32_MAX);
    sources.Clear();
    for (const uint16_t id : sound.GetSoundIds()) {
        // The id is tested first, because id + 1 has to be a valid place in the index, too.
        if (id >= kSoundCount || m_index[id] > m_index[id + 1] || m_index[id + 1] > end) return KBadArgument;
        const auto begin = static_cast<uint32_t>(m_index[id]);
        const auto size = static_cast<uint32_t>(m_index[id + 1] - m_index[id]);
        if (size == 0) continue;  // the others still tell the turn
        auto window = std::make_unique<CStreamWindow>(sound.GetMimeType(), m_file, begin, size);
        sources.Add(std::move(window));
    }
    return sources.GetCount() > 0 ? KNoError : KBadArgument;
}

EApiResult Bundle::ReadInfo() {
    if (!IsOpen()) return KNotAllowed;
    uint8_t bytes[128];
    if (!m_file.Seek(m_payload + kInfo, z48PStream::Begin) || m_file.Read(bytes, sizeof bytes) != sizeof bytes) {
        return KIoError;
    }
    // Two codes take 8 of the 128 bytes, which leaves 60 UTF-16 units for the four names with
    // their zeros.
    z48PByteCursor from(bytes);
    m_language.language = ReadCode(from);
    m_language.region = ReadCode(from);
    const int32_t lastLetter = m_language.region >> 16;
    // A region counts only when its third letter is a capital; with a zero there it is dropped.
    if (lastLetter < 'A' || lastLetter > 'Z') m_language.region = 0;
    m_language.Normalize(3);
    for (z48PWString& name : m_names) ReadName(from, name);
    return KNoError;
}

EApiResult Bundle::GetDisplayName(z48PWStringBase& name) const {
    if (!HasInfo()) return KNotAllowed;
    name = m_names[0];
    if (!m_names[1].IsEmpty()) (name += u" - ") += m_names[1];
    return KNoError;
}

}  // namespace z48Api::Sound
