/*
 * Encodes names in up to three languages as bits, with a dictionary of frequent words and codes
 * for the symbols. It takes two rounds: Encode is called for all names to count words and symbols,
 * MakeCodes then fixes dictionary and codes, and Encode is called again for the real bytes.
 * GetSection comes last, because it stores the codes, the dictionary and the greatest lengths met
 * in both rounds.
 */
#include "sample/map/NameCoder.h"

#include <algorithm>
#include <bit>

#include "Platform/Text/LanguageCode.h"

namespace {

// The numbers by which names tell their languages.
enum ELanguage : uint32_t { German = 1, French = 2, English = 3, LanguageCount = 3 };
constexpr uint32_t kLanguageBits = std::bit_width(uint32_t{LanguageCount});
constexpr uint32_t kMostVariants = 2;  // beside the default text
constexpr uint32_t kVariantBits = 1;

// A dictionary word begins a text or follows a blank.
std::u16string GetWordAt(const std::u16string& text, size_t at) {
    // In "Post office" places 0 and 5 give words, the others nothing. A place at a blank gives an
    // empty word as well.
    if (at > 0 && text[at - 1] != u' ') return {};
    return text.substr(at, text.find(u' ', at) - at);
}

}  // namespace

void NameCoder::WriteText(BitWriter& to, const std::u16string& text) {
    m_longestText = std::max(m_longestText, text.size());
    const auto findWord = [&](size_t at) { return std::find(m_words.begin(), m_words.end(), GetWordAt(text, at)); };
    bool hasWords = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const std::u16string word = GetWordAt(text, i);
        if (word.size() > 3) ++m_wordUses[word];
        // Before MakeCodes the dictionary is empty, so this stays false in the first round.
        hasWords |= !word.empty() && findWord(i) != m_words.end();
    }
    // Texts without dictionary words save the flag that otherwise goes before each symbol or word.
    to.Write(hasWords, 1);
    for (size_t i = 0; i < text.size();) {
        const auto word = findWord(i);
        const bool isWord = hasWords && !GetWordAt(text, i).empty() && word != m_words.end();
        if (hasWords) to.Write(isWord, 1);
        if (isWord) {
            // The width comes from the count of words, not from the last index: 4 words take 3
            // bits.
            to.Write(static_cast<uint32_t>(word - m_words.begin()), std::bit_width(m_words.size()));
            i += word->size();
        } else {
            m_symbols.Write(to, text[i++]);
        }
    }
    // The closing 0 is a symbol like the others and needs its flag too.
    if (hasWords) to.Write(0, 1);
    m_symbols.Write(to, 0);
}

std::string NameCoder::Encode(const SampleName& name) {
    BitWriter to;
    const bool hasFrench = !name.french.empty();
    const bool hasEnglish = !name.english.empty();
    const bool hasVoice = !name.voice.empty();
    const auto writeLanguage = [&](ELanguage language) {
        to.Write(language, kLanguageBits);
        // A voice text exists for German alone, so the other languages say that they have none.
        if (hasVoice && language != German) to.Write(0, 1);
    };
    to.Write(hasFrench || hasEnglish, 1);
    to.Write(hasVoice, 1);
    writeLanguage(German);
    // Holds the number of further languages less one. German and English without a voice give 1,
    // 0, 1 in two bits, 0, 3 in two bits: 7 bits before the texts.
    if (hasFrench || hasEnglish) to.Write(hasFrench && hasEnglish, kVariantBits);
    if (hasFrench) writeLanguage(French);
    if (hasEnglish) writeLanguage(English);
    // The texts carry no language of their own, so their order must follow that of the languages
    // above, with the voice right behind the German text.
    WriteText(to, name.german);
    if (hasVoice) WriteText(to, name.voice);
    if (hasFrench) WriteText(to, name.french);
    if (hasEnglish) WriteText(to, name.english);
    m_longestName = std::max(m_longestName, to.GetBytes().size());
    return to.GetBytes();
}

void NameCoder::MakeCodes() {
    std::vector<std::pair<uint32_t, std::u16string>> words;
    for (const auto& [word, uses] : m_wordUses) {
        if (uses > 2) words.push_back({uses, word});
    }
    // Reverse iterators put the most used words first, so the cut to 100 drops the rarest.
    std::sort(words.rbegin(), words.rend());
    words.resize(std::min<size_t>(words.size(), 100));

    uint32_t length = 0;
    // The first round lets the coder count the symbols of the dictionary as well; the codes are
    // then made, and the second round writes with them.
    for (const bool learning : {true, false}) {
        BitWriter bits;
        for (const auto& [uses, word] : words) {
            for (const char16_t unit : word) m_symbols.Write(bits, unit);
            m_symbols.Write(bits, 0);
            length += learning ? static_cast<uint32_t>(word.size()) : 0;
        }
        if (learning) {
            m_symbols.MakeCodes();
            continue;
        }
        m_dictionary = ByteWriter()
                           .Write<uint32_t>(static_cast<uint32_t>(10 + bits.GetBytes().size()))
                           .Write<uint32_t>(2 * length)
                           .Write<uint16_t>(static_cast<uint16_t>(words.size()))
                           .WriteBytes(bits.GetBytes())
                           .bytes;
    }
    // Filled last and in the order of the dictionary, since WriteText stores places in this list.
    for (const auto& [uses, word] : words) m_words.push_back(word);
}

std::string NameCoder::GetSection() const {
    ByteWriter names;
    for (const char16_t* name : {u"Deutsch", u"Français", u"English", u"German", u"French", u"English"})
        names.WriteText(name).Write<char16_t>(0);
    ByteWriter languages;
    // Counted from the start of the section: 8 bytes that precede this block, 7 for its own first
    // fields, the language codes and the names. The record of the symbols begins there.
    languages.Write<uint32_t>(static_cast<uint32_t>(15 + 16 * LanguageCount + names.bytes.size()));
    languages.Write<uint16_t>(LanguageCount).Write<uint8_t>(kMostVariants);
    // The order matches the language numbers 1, 2 and 3 that Encode writes.
    for (const char* code : {"deu", "fra", "eng"}) {
        languages.Write<TLanguageCode>({TLanguageCode::Pack(code), 0, TLanguageCode::Pack("Latn"), 0});
    }
    languages.WriteBytes(names.bytes);

    // The longest text counts one more for its closing 0.
    return ByteWriter()
        .Write<uint16_t>(static_cast<uint16_t>(m_longestName))
        .Write<uint32_t>(210)
        .Write<uint16_t>(static_cast<uint16_t>(m_longestText + 1))
        .WriteBytes(languages.bytes)
        .WriteBytes(m_symbols.GetRecord())
        .WriteBytes(m_dictionary)
        .bytes;
}
