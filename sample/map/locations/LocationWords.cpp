// A location is found by the words of its own name, by those of its districts and its postcode, and a point of interest
// also by its street and by a word for its category.
#include <algorithm>
#include <cstdio>
#include <set>
#include <tuple>

#include "Engine/MapRes/Data/MapDB.h"
#include "Platform/Text/Script.h"
#include "sample/map/locations/Locations.h"

namespace {

using WordSet = std::set<std::string>;

std::vector<std::u16string> SplitAtAny(const std::u16string& text, const char16_t* separators) {
    std::vector<std::u16string> parts;
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find_first_of(separators, begin), text.size());
        if (end > begin) parts.push_back(text.substr(begin, end - begin));
        begin = end + 1;
    }
    return parts;
}

std::u16string ToSearchForm(const std::u16string& text) {
    z48PWString form(text.c_str());
    CMapDB::NormalizeName(form, false);
    return form.c_str();
}

std::string ToIndexWord(const std::u16string& form) {
    return z48PAString(z48PWTextRef(form)).c_str();
}

// A search cuts its text first and folds it then, so that "l'Église" is one word with a blank in it; who types the
// blank has two. Names in Han script end their parts with these characters, and are typed without blanks.
void AddWordsOf(const std::u16string& text, WordSet& words) {
    for (const char16_t* separators : {u" <>;[](),-", u" <>;[](),-./"}) {
        for (const std::u16string& part : SplitAtAny(text, separators)) {
            const std::u16string form = ToSearchForm(part);
            if (!form.empty()) words.insert(ToIndexWord(form));
            for (const std::u16string& word : SplitAtAny(form, u" ")) words.insert(ToIndexWord(word));
            // "McDonald's" is typed "mcdonalds", too.
            std::u16string joined = part;
            if (std::erase_if(joined, [](char16_t unit) { return unit == u'\'' || unit == u'’'; }) > 0) {
                const std::u16string joinedForm = ToSearchForm(joined);
                if (!joinedForm.empty()) words.insert(ToIndexWord(joinedForm));
            }
        }
    }
    // Postcodes such as "98-102" are searched for as they are typed.
    if (text.find_first_not_of(u"0123456789-") == text.npos && !text.empty()) words.insert(ToIndexWord(text));
    const size_t road = text.find_first_of(u"路街道");
    if (road != text.npos && text.ends_with(u'段')) {
        words.insert({ToIndexWord(text.substr(0, road + 1)), ToIndexWord(text.substr(road + 1))});
    }
}

WordSet GetWordsOf(const SampleName& name) {
    WordSet words;
    AddWordsOf(name.german, words);
    AddWordsOf(name.french, words);
    return words;
}

class WordIndexWriter {
public:
    explicit WordIndexWriter(SampleMap& map) : m_map(map) {}

    void Add(const SampleLocation& location) {
        WordSet own = GetWordsOf(*location.name);
        if (location.links) {
            AddWordsOf(m_map.region.streets[m_map.region.links[location.links->front()].street].number, own);
        }
        for (const std::string& word : own) m_words[word].push_back({&location, true});
        // An area is not found by lying in itself.
        const SampleDistrict& district = m_map.region.districts[location.district];
        const bool isDistrict =
            location.locationClass == SampleLocation::Area && district.name.german == location.name->german;
        WordSet around = GetWordsAround(isDistrict ? district.parent : location.district);
        if (location.locationClass != SampleLocation::Postcode) {
            AddWordsOf(m_map.region.GetPostcode(location.district), around);
        }
        if (location.IsPoi()) AddWordsOf(location.point->street, around);
        for (const std::string& word : around) m_words[word].push_back({&location, false});
        if (location.IsPoi()) AddPoiWords(location);
    }

    SampleWordIndex Write() {
        ByteWriter table;
        std::string entries;
        for (auto& [word, items] : m_words) {
            table.Write<uint32_t>(static_cast<uint32_t>(entries.size()));
            entries += WriteWord(word) + WriteItems(items);
        }
        return {table.bytes, entries};
    }

private:
    struct Item {
        const SampleLocation* location;
        bool isOwnName;
        uint8_t position = 0;  // of a single character in the name, from 1 on

        auto GetOrder() const { return std::tuple(!isOwnName, location->cells[0], location->offset, position); }
    };

    // Of a district and those above it.
    const WordSet& GetWordsAround(int32_t district) {
        const auto [at, isNew] = m_wordsAround.try_emplace(district);
        if (isNew && district >= 0) {
            at->second = GetWordsOf(m_map.region.districts[district].name);
            const WordSet& above = GetWordsAround(m_map.region.districts[district].parent);
            at->second.insert(above.begin(), above.end());
        }
        return at->second;
    }

    void AddPoiWords(const SampleLocation& poi) {
        char word[16];
        std::snprintf(word, sizeof word, "z48pt%03d", poi.point->category);
        m_words[word].push_back({&poi, false});
        if (const uint8_t kind = GetSubCategory(*poi.point)) {
            std::snprintf(word, sizeof word, "z48ft%03d", kind);
            m_words[word].push_back({&poi, false});
        }
        const std::u16string& name = poi.name->german;
        for (size_t i = 0; i < name.size(); ++i) {
            if (IsCJKChar(name[i]))
                m_words[ToIndexWord({name[i]})].push_back({&poi, true, static_cast<uint8_t>(i + 1)});
        }
    }

    std::string WriteWord(const std::string& word) {
        BitWriter bits;
        for (size_t i = 0; i <= word.size(); i += 2) {
            const auto first = static_cast<uint8_t>(i < word.size() ? word[i] : 0);
            const auto second = static_cast<uint8_t>(i + 1 < word.size() ? word[i + 1] : 0);
            m_map.wordCodes.Write(bits, static_cast<uint16_t>(first | second << 8));
        }
        m_map.limits.indexWord = std::max(m_map.limits.indexWord, bits.GetBytes().size());
        return bits.GetBytes();
    }

    // In blocks, one for each cell; first those that have the word in their own names.
    std::string WriteItems(std::vector<Item>& items) const {
        std::ranges::sort(items, {}, &Item::GetOrder);
        ByteWriter to;
        const Item* before = nullptr;
        for (const Item& item : items) {
            const SampleLocation& location = *item.location;
            const bool goesOn = before && before->isOwnName == item.isOwnName;
            const uint32_t cells = location.cells[0] - (goesOn ? before->location->cells[0] : 0);
            if (goesOn && cells == 0) {
                to.WriteCompact((location.offset - before->location->offset) << 1);
            } else {
                // The first needs no bit to begin a block: it tells whether the steps of a search have a use for the
                // word.
                to.WriteCompact(location.offset << 1 | (before || item.isOwnName));
                to.WriteCompact(cells << 1 | item.isOwnName);
            }
            WriteTraits(item, to);
            before = &item;
        }
        return to.bytes;
    }

    void WriteTraits(const Item& item, ByteWriter& to) const {
        const SampleLocation& location = *item.location;
        if (location.locationClass == SampleLocation::Area) {
            constexpr uint32_t kFirstProvince = 6;  // what is larger than a municipality
            const SampleDistrict::ELevel level = m_map.region.districts[location.district].level;
            const uint32_t province = level < SampleDistrict::Municipality ? kFirstProvince + level : 0;
            to.Write<uint8_t>(static_cast<uint8_t>(location.point->type << 5 | province << 1));
        } else if (location.locationClass == SampleLocation::NumberedStreet) {
            // Its rank: shorter names come first.
            to.Write<uint8_t>(static_cast<uint8_t>(item.isOwnName ? location.name->german.size() : 0));
        } else if (location.IsPoi()) {
            to.Write<uint8_t>(static_cast<uint8_t>(location.point->category << 1 | (item.position > 0)));
            if (item.position > 0) to.Write<uint8_t>(item.position);
        }
    }

    SampleMap& m_map;
    std::map<std::string, std::vector<Item>> m_words;
    std::map<int32_t, WordSet> m_wordsAround;
};

}  // namespace

SampleWordIndex WriteWordIndex(SampleMap& map, const std::vector<SampleLocation>& locations) {
    WordIndexWriter writer(map);
    for (const SampleLocation& location : locations) writer.Add(location);
    return writer.Write();
}
