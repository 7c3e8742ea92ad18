#include "Engine/Managers/Labels/Words/StreetWords.h"

#include <algorithm>

#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"

namespace {

using enum TStreetWord::EPlace;
using enum TStreetWord::EForm;

constexpr TStreetWord kStreetWords[] = {
#include "Engine/Managers/Labels/Words/StreetWords.inc"
};

static_assert(std::is_sorted(std::begin(kStreetWords), std::end(kStreetWords),
                             [](const TStreetWord& a, const TStreetWord& b) { return CompareStreetWord(a, b) < 0; }));

// The place of a country in this list is its style.
constexpr uint8_t kCountryOfStyle[] = {2,   5,   11,  14,  15,  21,  33,  27,  20,  38,  207, 56,  55,  82,
                                       57,  198, 67,  72,  73,  70,  226, 81,  84,  85,  53,  98,  104, 99,
                                       106, 123, 124, 125, 118, 142, 141, 127, 133, 152, 162, 172, 173, 177,
                                       184, 178, 193, 194, 206, 219, 224, 0,   227, 232, 241};
static_assert(kCountryOfStyle[kNoCountryStyle] == 0);

// The file: the size of the pool, the pool of texts that end in a zero, and records of 16 bytes. Those of each group
// and place, even when there are none, follow a record that no word is weightier than.
class CStreetWordExport {
public:
    void Add(const TStreetWord& word) {
        AddNumber(m_records, AddPooledString(word.word));
        AddNumber(m_records, AddPooledString(word.abbreviation));
        AddNumber(m_records, static_cast<uint32_t>(word.weight));
        m_records.insert(m_records.end(), {word.group, word.place, word.form, 0});
    }

    z48std::vector<uint8_t> GetBytes() const {
        z48std::vector<uint8_t> bytes;
        AddNumber(bytes, static_cast<uint32_t>(m_pool.size()));
        bytes.insert(bytes.end(), m_pool.begin(), m_pool.end());
        bytes.insert(bytes.end(), m_records.begin(), m_records.end());
        return bytes;
    }

private:
    static void AddNumber(z48std::vector<uint8_t>& bytes, uint32_t number) {
        for (const int shift : {0, 8, 16, 24}) bytes.push_back(static_cast<uint8_t>(number >> shift));
    }

    uint32_t AddPooledString(std::u16string_view text) {
        const auto [entry, isNew] = m_offsets.try_emplace(text, static_cast<uint32_t>(m_pool.size()));
        if (isNew) {
            for (const char16_t letter : text) m_pool.push_back(static_cast<uint8_t>(letter));
            m_pool.push_back(0);
        }
        return entry->second;
    }

    z48std::map<std::u16string_view, uint32_t> m_offsets;
    z48std::vector<uint8_t> m_pool;
    z48std::vector<uint8_t> m_records;
};

}  // namespace

uint8_t GetCountryStyle(int32_t country) {
    const uint8_t* const found = std::find(std::begin(kCountryOfStyle), std::end(kCountryOfStyle), country);
    return found != std::end(kCountryOfStyle) ? static_cast<uint8_t>(found - kCountryOfStyle) : kNoCountryStyle;
}

std::span<const TStreetWord> GetStreetWords(uint8_t group, TStreetWord::EPlace place) {
    const auto [first, last] =
        std::equal_range(std::begin(kStreetWords), std::end(kStreetWords), TStreetWord{{}, {}, 0, group, place, Whole},
                         [](const TStreetWord& a, const TStreetWord& b) {
                             return std::pair(a.group, a.place) < std::pair(b.group, b.place);
                         });
    return {first, last};
}

bool WriteStreetWordFile() {
    CStreetWordExport table;
    for (uint8_t group = 0; group <= std::end(kStreetWords)[-1].group; ++group) {
        if (GetStreetWords(group, End).empty() && GetStreetWords(group, Start).empty()) continue;
        for (const TStreetWord::EPlace place : {End, Start}) {
            table.Add({u" ", u"", INT32_MAX, group, place, Whole});
            for (const TStreetWord& word : GetStreetWords(group, place)) table.Add(word);
        }
    }
    const z48std::vector<uint8_t> bytes = table.GetBytes();
    z48PWString folder;
    if (z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary) < 0) return false;
    z48PFileReplacement file(folder + u"Data/Res/SLabels.dat");
    const auto size = static_cast<uint32_t>(bytes.size());
    return file.IsOpen() && file.GetFile().Write(bytes.data(), size) == size && file.Commit();
}
