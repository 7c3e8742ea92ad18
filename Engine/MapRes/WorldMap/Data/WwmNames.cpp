/*
 * Turns a name id into text in a chosen language. The id is a byte offset into the table of
 * variants, from which ReadVariants fills m_variants with languages and text places. GetName picks
 * one by score and has ReadText fetch it, while GetMatchingNameVariant reads the texts to compare
 * their beginnings. Languages must be loaded before names are asked for, or all variants count as
 * native. Loading the texts is optional: without it ReadText goes to the database for each one.
 * Every lookup overwrites m_variants.
 */
#include "Engine/MapRes/WorldMap/Data/WwmNames.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/Text/Folding.h"
#include "Platform/Text/SString.h"

namespace {

constexpr uint32_t kNoName = UINT32_MAX;
// Stands for the native language of a name. ISO 639 reserves qaa for private use, so it cannot
// clash with a real language.
constexpr TLanguageCode kNative{TLanguageCode::Pack("qaa"), 0, 0, 0};
constexpr int32_t kFullMatch = 12;

// Texts are cut there.
constexpr size_t kMaxTextBytes = 400;

TLanguageCode MakeCode(z48PATextRef tag) {
    TLanguageCode code = TLanguageCode::FromString(tag);
    code.Normalize(0);
    return code;
}

// Languages, regions and scripts are stored as letters of five bits each.
char Letter(char first, uint32_t word, uint32_t shift) {
    return static_cast<char>(first + (word >> shift & 31));
}

// "eng", "eng-GBR", "srp-Latn-2" or all of them.
TLanguageCode ReadLanguage(z48PByteCursor& from) {
    // Three letters from the top bits down, then bit 0 tells whether a region follows. 0x234C
    // holds 4, 13 and 6, which is "eng", and ends there; 0x234D is the same with a region after
    // it.
    const uint32_t language = from.Read<uint16_t>();
    z48PAText<24> tag;
    for (const uint32_t shift : {11, 6, 1}) tag.AppendChar(Letter('a', language, shift));
    if (!(language & 1)) return MakeCode(tag);

    const uint32_t region = from.Read<uint16_t>();
    const char letters[] = {'-', Letter('A', region, 11), Letter('A', region, 6), Letter('A', region, 1), 0};
    if (std::strcmp(letters, "-AAQ") != 0) tag.Append(letters);  // that stands for none
    if (!(region & 1)) return MakeCode(tag);

    // Here the letters run from the lowest bits up, unlike those above. The fourth sits in bits 1
    // to 5 of the extra byte, whose bit 0 picks the suffix.
    const uint32_t script = from.Read<uint16_t>(), last = from.Read<uint8_t>();
    tag.AppendChar('-').AppendChar(Letter('A', script, 0)).AppendChar(Letter('a', script, 5));
    tag.AppendChar(Letter('a', script, 10)).AppendChar(Letter('a', last, 1));
    tag.Append(last & 1 ? "-1" : "-2");
    return MakeCode(tag);
}

// The units up to the first zero.
template <class Char>
z48PTextRef<Char> CopyText(std::span<const uint8_t> bytes, std::span<Char> units) {
    const size_t count = std::min(bytes.size() / sizeof(Char), units.size());
    // Copied instead of cast, since a text may start at an odd address, where a char16_t must not
    // be read.
    if (count > 0) std::memcpy(units.data(), bytes.data(), count * sizeof(Char));
    return {units.data(), count};
}

}  // namespace

bool CWwmNames::LoadLanguages() {
    const TWwmTable& table = m_database.GetHeader().languages;
    m_languages.clear();
    if (table.count == 0) return true;
    z48std::vector<uint8_t> bytes;
    if (!m_database.ReadTable(table.offset, table.size, bytes, kNoMemory)) return false;
    z48PByteCursor from(bytes);
    const uint32_t count = from.Read<uint16_t>();
    // A language takes at least two bytes, so a damaged count is refused before memory is reserved
    // for entries that the table cannot hold.
    if (!from.Fits(count, sizeof(uint16_t))) return false;
    m_languages.reserve(count);
    for (uint32_t i = 0; i < count; ++i) m_languages.push_back(ReadLanguage(from));
    return from.Ok();
}

bool CWwmNames::LoadTexts() {
    const TWwmTable& table = m_database.GetHeader().texts;
    return m_database.ReadTable(table.offset, table.size, m_texts, kNoMemory);
}

bool CWwmNames::ReadText(uint32_t offset, EMarkedPart markedPart, z48PWStringBase& text) {
    uint8_t buffer[kMaxTextBytes];
    std::span<const uint8_t> bytes;
    if (!m_texts.empty()) {
        // An offset behind the end is pulled back to it. That leaves no bytes, so the call fails
        // below instead of reading past the vector.
        const size_t start = std::min<size_t>(offset, m_texts.size());
        bytes = std::span(m_texts).subspan(start, std::min(kMaxTextBytes, m_texts.size() - start));
    } else {
        bytes = m_database.ReadUpTo(uint64_t{m_database.GetHeader().texts.offset} + offset, buffer);
    }
    if (bytes.empty()) {
        Z48_LOG(Error, "%s", CWwmDatabase::GetErrorText(EWwmError::Text));
        return false;
    }
    if (m_areUtf8) {
        char units[kMaxTextBytes - 1];
        text.AssignA(CopyText<char>(bytes, units));
    } else {
        char16_t units[kMaxTextBytes / 2 - 1];
        text.Assign(CopyText<char16_t>(bytes, units));
    }
    markedPart == EMarkedPart::Remove ? StrOps::RemoveMarkedPart(text) : StrOps::StripMarkers(text);
    return true;
}

TLanguageCode CWwmNames::GetLanguageCode(uint32_t index) const {
    // Indices count from 1. With three languages, 3 is the last one, while 0 and 4 both give the
    // native code.
    return index > 0 && index <= m_languages.size() ? m_languages[index - 1] : kNative;
}

bool CWwmNames::HasNames(uint32_t nameId) const {
    // An area without a name has the id -1, which is this same value once it is unsigned.
    return nameId != kNoName && m_database.GetHeader().nameVariants.size != 0;
}

// The languages of all variants, then the places of their texts, each but the first as the distance from the one
// before.
bool CWwmNames::ReadVariants(uint32_t nameId) {
    // Room for the count byte and the 255 variants it can tell at most, each with two bytes of
    // language and four of place: 1531 bytes.
    uint8_t buffer[1 + 255 * (sizeof(uint16_t) + sizeof(uint32_t))];
    const uint64_t position = uint64_t{m_database.GetHeader().nameVariants.offset} + nameId;
    z48PByteCursor from(m_database.ReadUpTo(position, buffer));
    m_variants.resize(from.Read<uint8_t>());
    for (TVariant& variant : m_variants) variant.language = GetLanguageCode(from.Read<uint16_t>());
    uint32_t text = 0;
    for (TVariant& variant : m_variants) {
        const bool isFirst = &variant == m_variants.data();
        // Distances may be negative. The sum wraps as unsigned, so 500 followed by -20 gives 480.
        text += isFirst ? DecodeCompactInt(from) : static_cast<uint32_t>(ReadPackedInt(from));
        variant.text = text;
    }
    // One check at the end covers all reads above. A name without variants is refused too, which
    // lets GetName take the front element unasked.
    if (from.Ok() && !m_variants.empty()) return true;
    Z48_LOG(Error, "%s", CWwmDatabase::GetErrorText(EWwmError::Text));
    return false;
}

bool CWwmNames::GetName(uint32_t nameId, const TLanguageCode& language, EMarkedPart markedPart, z48PWStringBase& name) {
    name.Clear();
    if (!HasNames(nameId)) return true;
    if (!ReadVariants(nameId)) return false;
    // The first variant is the answer when nothing fits better. A single variant needs no scoring,
    // and among equal scores the earlier one stays.
    const TVariant* best = &m_variants.front();
    int32_t bestScore = -1;
    for (const TVariant& variant : m_variants) {
        if (bestScore >= kFullMatch || m_variants.size() == 1) break;
        const int32_t score = TLanguageCode::MatchScore(language, variant.language);
        if (score <= bestScore) continue;
        bestScore = score;
        best = &variant;
    }
    return ReadText(best->text, markedPart, name);
}

bool CWwmNames::GetMatchingNameVariant(uint32_t nameId, z48PWTextRef beginning, const TLanguageCode& language,
                                       z48PWStringBase& name) {
    if (!HasNames(nameId)) {
        name.Clear();
        return true;
    }
    if (!ReadVariants(nameId)) return false;
    static const TLanguageCode kEnglish = MakeCode("eng");
    int32_t bestPriority = 0;
    z48PWString text;
    for (const TVariant& variant : m_variants) {
        // Marked parts are still in the text when it is compared. A text that cannot be read ends
        // the search, even if name already holds an earlier match.
        if (!ReadText(variant.text, EMarkedPart::Keep, text)) return false;
        if (StrOps::CompareMappedN(text, beginning, static_cast<uint32_t>(beginning.size())) != 0) continue;
        // Ranks the variant: 4 for the wanted language, 3 for English, 2 for native, 1 for the
        // rest. English and native must score strictly higher to take over, so an English variant
        // keeps 4 when English is wanted. One that scores 0 for the wanted language and 12 for
        // English gets 3.
        int32_t score = std::max(0, TLanguageCode::MatchScore(language, variant.language));
        int32_t priority = score >= 1 ? 4 : 0;
        if (const int32_t asEnglish = TLanguageCode::MatchScore(kEnglish, variant.language); asEnglish > score) {
            priority = 3;
            score = asEnglish;
        }
        if (TLanguageCode::MatchScore(kNative, variant.language) > score) {
            priority = 2;
        } else if (priority == 0) {
            priority = 1;
        }
        // Among equal ranks the first match stays. The lowest rank is 1, so the first match always
        // beats the initial 0.
        if (priority <= bestPriority) continue;
        bestPriority = priority;
        name.Assign(text);
    }
    return true;
}
