/*
 * Unpacks the string section of a map and then single names out of it. CStringReader::Load has to
 * succeed first: it reads the language list, the code tree and the dictionary, whose words are
 * themselves written in symbols of that tree. DecodeString then uses the bit widths derived from
 * the list and the dictionary to turn a stored name into wordings, and ChooseLanguage picks one of
 * them. Decoding leaves the reader unchanged; its results go into the caller's CDecodedName.
 */
#include "Engine/MapRes/Data/StringDecoder.h"

#include <algorithm>
#include <bit>
#include <bitset>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Log.h"

namespace {

constexpr uint32_t kGeneration = 210;  // of the format

// The next text of a row of texts that end in zeros.
bool ReadText(z48PByteCursor& from, z48PWString& text) {
    // The copy keeps the start, so that the units can be counted first and then copied in one go.
    const z48PByteCursor begin = from;
    uint32_t length = 0;
    while (from.Read<char16_t>() != 0) ++length;
    if (!from.Ok()) return false;
    char16_t* units = text.GetBuffer(length);
    if (!units) return false;
    std::memcpy(units, begin.Current(), length * sizeof(char16_t));
    text.ReleaseBuffer(length);
    return true;
}

}  // namespace

bool CMapLanguagesList::Load(z48PByteCursor& from, uint32_t generation) {
    *this = {};
    if (generation != kGeneration) {
        Z48_LOG(Error, "Invalid map language generation");
        return false;
    }
    // The stored size counts from the start of the string section: 2 + 4 + 2 bytes that
    // CStringReader::Load has read, then 4 + 2 + 1 read here.
    constexpr uint32_t kHeader = 15;
    const uint32_t size = from.Read<uint32_t>();
    const uint16_t counts = from.Read<uint16_t>();  // above: how many are secondary ones
    const uint8_t maxVariants = from.Read<uint8_t>();
    const uint32_t count = counts & 0xFF;
    z48PByteCursor codes(from.ReadBytes(count * sizeof(TLanguageCode)));
    const int64_t namesSize = int64_t{size} - kHeader - count * sizeof(TLanguageCode);
    // A size too small for header and codes gives a negative rest. It becomes a request that
    // cannot be met, so that the check below rejects the list.
    z48PByteCursor names(from.ReadBytes(namesSize < 0 ? UINT64_MAX : static_cast<uint64_t>(namesSize)));
    if (!from.Ok()) return false;

    m_entries.resize(count);
    for (TEntry& entry : m_entries) {
        constexpr int32_t kSecondary = 1 << 24;
        for (int32_t* word : {&entry.code.language, &entry.code.region, &entry.code.script, &entry.code.variant}) {
            *word = codes.Read<int32_t>();
        }
        // Bit 24 of the language word is a flag, no part of the code, and has to be gone before
        // the code is normalized.
        entry.isSecondary = entry.code.language & kSecondary;
        entry.code.language &= ~kSecondary;
        entry.code.Normalize(1);
    }
    // All first names are stored before all second ones. One that cannot be read does not make the
    // list fail.
    for (TEntry& entry : m_entries) ReadText(names, entry.name);
    for (TEntry& entry : m_entries) ReadText(names, entry.secondName);
    if (maxVariants > 0) {
        // A name stores the number of its further wordings less one: a maximum of 5 gives
        // bit_width(4) = 3 bits.
        m_countWidth = std::max<uint32_t>(1, std::bit_width(uint32_t{maxVariants} - 1));
        // Index 0 means an unknown language, so the values run from 0 to count: 4 languages take 3
        // bits, not 2.
        m_indexWidth = std::bit_width(count);
    }
    return true;
}

const CMapLanguagesList::TEntry* CMapLanguagesList::FindEntry(int32_t number) const {
    return number >= 2 && static_cast<size_t>(number) - 2 < m_entries.size() ? &m_entries[number - 2] : nullptr;
}

TLanguageCode CMapLanguagesList::GetLanguageCode(int32_t number) const {
    TLanguageCode code;
    if (number == 1) code.language = TLanguageCode::Pack("qaa");
    if (const TEntry* entry = FindEntry(number)) code = entry->code;
    code.Normalize(1);
    return code;
}

z48PWString CMapLanguagesList::GetName(int32_t number) const {
    if (const TEntry* entry = FindEntry(number)) return entry->name;
    constexpr int32_t kAutomatic = 1, kLocalNames = 2;
    const CStringResourceManager* texts = z48GetStringResourceManager();
    // Apart from 1, a number without an entry, even a negative one, reads as the automatic choice.
    return texts ? texts->GetText(number == 1 ? kLocalNames : kAutomatic) : z48PWString();
}

bool CStringReader::Load(z48PByteCursor from) {
    m_maxEncodedLength = from.Read<uint16_t>();
    const uint32_t generation = from.Read<uint32_t>();
    if (generation > 201) from.Read<uint16_t>();  // the longest text
    // Each part begins where the one before it ended, and the dictionary needs the code tree, so
    // this order is fixed.
    return m_languages.Load(from, generation) && m_codes.Load(from) && LoadDictionary(from);
}

bool CStringReader::LoadDictionary(z48PByteCursor& from) {
    constexpr uint32_t kHeader = 10;
    const uint32_t size = from.Read<uint32_t>();
    const uint32_t textSize = from.Read<uint32_t>();
    const uint32_t count = from.Read<uint16_t>();
    CBitCursor bits{z48PByteCursor(from.ReadBytes(size < kHeader ? UINT32_MAX : size - kHeader))};
    if (!from.Ok()) return false;

    m_words.clear();
    m_wordUnits.clear();
    // The width fits the count itself, not just the last index: 256 words take 9 bits.
    m_wordIndexWidth = std::max<uint32_t>(1, std::bit_width(count));
    // The words lie end to end without their zeros: "ab" and "c" become the units a, b, c and the
    // entries {0, 2} and {2, 1}.
    for (TWord word; m_words.size() < count && bits.Ok();) {
        const uint16_t symbol = m_codes.DecodeSymbol(bits);
        if (symbol != 0) {
            m_wordUnits.push_back(symbol);
            ++word.length;
            // The declared size, in bytes, bounds the units, so damaged data cannot go on filling
            // the list.
            if (m_wordUnits.size() > textSize / sizeof(char16_t)) bits.Fail();
        } else if (bits.Ok()) {
            m_words.push_back(word);
            word = {static_cast<uint32_t>(m_wordUnits.size()), 0};
        }
    }
    if (m_words.size() == count) return true;
    Z48_LOG(Error, "Loading dictionary: there are too few or too much words created");
    m_words.clear();
    return false;
}

// Appends the text, which may hold words of the dictionary, and a zero.
bool CStringReader::DecodeText(CBitCursor& from, z48std::vector<char16_t>& units) const {
    // The limit applies to this text alone, as the buffer may already hold earlier ones.
    const size_t end = units.size() + kMaxText;
    const bool hasWords = from.ReadBit();
    while (from.Ok()) {
        if (hasWords && from.ReadBit()) {
            const uint32_t index = from.ReadBits(m_wordIndexWidth);
            if (index >= m_words.size()) {
                Z48_LOG(Error, "Invalid dictionary index (unDictIndex(%i) >= m_nWords(%i))", index,
                        static_cast<uint32_t>(m_words.size()));
                return false;
            }
            const auto word = m_wordUnits.begin() + m_words[index].begin;
            // A word is cut where the limit falls: after 570 units, one of 10 adds 5.
            const size_t length = std::min<size_t>(m_words[index].length, end - units.size());
            units.insert(units.end(), word, word + static_cast<std::ptrdiff_t>(length));
            continue;
        }
        const uint16_t symbol = m_codes.DecodeSymbol(from);
        if (symbol == 0) break;
        // Symbols beyond the limit are still decoded, because the next text begins only after the
        // closing zero.
        if (units.size() < end) units.push_back(symbol);
    }
    units.push_back(0);
    return from.Ok();
}

bool CStringReader::DecodeString(const z48PByteCursor& from, CDecodedName& name) const {
    z48std::vector<TNameVariant>& variants = name.m_variants;
    z48std::vector<char16_t>& units = name.m_units;
    variants.clear();
    units.clear();

    // The head tells the languages, and which of the wordings have a form for the voice.
    CBitCursor bits(from);
    const auto readLanguage = [&] { return static_cast<uint8_t>(bits.ReadBits(m_languages.m_indexWidth)); };
    const bool isMultilingual = bits.ReadBit();
    const bool hasVoices = bits.ReadBit();
    // Sets bit 0 only: the default wording has no flag of its own and follows hasVoices. The count
    // takes at most 8 bits, so there are up to 256 further wordings.
    std::bitset<1 + 256> hasVoice(hasVoices);
    variants.push_back({readLanguage(), {}, {}});
    const uint32_t others = isMultilingual ? 1 + bits.ReadBits(m_languages.m_countWidth) : 0;
    for (uint32_t i = 1; i <= others; ++i) {
        variants.push_back({readLanguage(), {}, {}});
        hasVoice[i] = hasVoices && bits.ReadBit();
    }
    bool isSound = bits.Ok();
    for (const TNameVariant& variant : variants) {
        // The index width can hold more than there are languages, such as 7 with 4 of them.
        // ChooseLanguage relies on this check when it looks up entries.
        if (variant.language <= m_languages.m_entries.size()) continue;
        Z48_LOG(Error, "Invalid language index : unLang( %d )", variant.language);
        isSound = false;
    }

    for (size_t i = 0; i < variants.size() && isSound; ++i) {
        isSound = DecodeText(bits, units) && (!hasVoice[i] || DecodeText(bits, units));
    }
    if (!isSound) {
        variants.clear();
        return false;
    }
    // The references are set only now, since the buffer may have moved while it grew. Each text
    // ends at its first zero; neither symbols nor dictionary words put one inside.
    const char16_t* text = units.data();
    for (size_t i = 0; i < variants.size(); ++i) {
        variants[i].text = text;
        text += variants[i].text.size() + 1;
        if (!hasVoice[i]) continue;
        variants[i].voice = text;
        text += variants[i].voice.size() + 1;
    }
    return true;
}

// Needs at least one variant, decoded by this reader. Language 0 has no entry, so getCode must not
// be called for it.
const TNameVariant& CStringReader::ChooseLanguage(std::span<const TNameVariant> variants,
                                                  const TLanguageCode& wanted) const {
    const auto getCode = [&](const TNameVariant& variant) { return m_languages.m_entries[variant.language - 1].code; };
    const TNameVariant& usual = variants.front();
    const bool isKnown = usual.language != 0;
    const bool isLatin = isKnown && getCode(usual).script == TLanguageCode::Pack("Latn");

    int32_t bestScore = isKnown ? TLanguageCode::MatchScore(wanted, getCode(usual)) : 0;
    // Two languages that serve equally badly: the one that is no transliteration is better.
    if (bestScore == 2 && variants.size() == 2 && variants[1].language != 0 && getCode(variants[1]).variant == 0) {
        // With 2 against 2 the default would win the tie; from 0, the other wording wins with its
        // 2, unless the default is in Latin script.
        bestScore = 0;
    }
    const TNameVariant* best = &usual;
    for (const TNameVariant& variant : variants.subspan(1)) {
        if (variant.language == 0) continue;
        const TLanguageCode code = getCode(variant);
        int32_t score =
            isKnown ? TLanguageCode::BestScore(wanted, code, getCode(usual)) : TLanguageCode::MatchScore(wanted, code);
        // A Latin default gives way only to a score above 2.
        if (isLatin && score <= 2) score = 0;
        // On a tie the earlier wording stays, which favours the default.
        if (score <= bestScore) continue;
        bestScore = score;
        best = &variant;
    }
    return *best;
}
