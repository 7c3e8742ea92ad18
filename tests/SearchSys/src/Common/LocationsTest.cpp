// The location search on the sample map: its index, its records, and how names and house numbers are compared.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "Platform/CompactInt.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

class Locations : public PlatformTest {
protected:
    Locations() { m_file.Init(&m_reader, nullptr); }

    // The locations that the entries of the index lead to.
    std::set<uint32_t> ReadEntries(const TLocIndexRange& range) {
        std::set<uint32_t> locations;
        for (int32_t entry = range.nLowIndex; entry <= range.nHighIndex; ++entry) {
            const std::string bytes = ReadEntry(entry);
            z48PByteCursor from(bytes.data(), bytes.size());
            z48PAString word;
            EXPECT_TRUE(m_reader.GetNameCodes().DecodeText(from, word));
            uint32_t location = 0;
            while (!from.AtEnd()) {
                const uint32_t step = DecodeCompactInt(from);
                if (step & 1) DecodeCompactInt(from);
                location = (step & 1 ? 0 : location) + (step >> 1);
                from.Skip(1);
                locations.insert(location);
            }
            EXPECT_TRUE(from.Ok());
        }
        return locations;
    }

    std::string ReadEntry(int32_t entry) {
        const std::string& index = GetSection(TMapDataTypes::LocationIndex);
        const std::string& words = GetSection(TMapDataTypes::LocationWords);
        const auto begin = [&](size_t i) {
            return 4 * i == index.size() ? words.size() : z48LoadUnaligned<uint32_t>(index.data() + 4 * i);
        };
        return words.substr(begin(entry), begin(entry + 1) - begin(entry));
    }
    const std::string& GetSection(TMapDataTypes kind) {
        std::string& bytes = m_sections[kind];
        bytes.resize(static_cast<size_t>(m_reader.map.regionParts[kind].size));
        std::span<uint8_t> to(reinterpret_cast<uint8_t*>(bytes.data()), bytes.size());
        m_reader.ReadMapData(to, 0, kind, {});
        return bytes;
    }

    MapReader m_reader;
    const SampleRegion& m_region = m_reader.map.files.region;
    C3DFile m_file{m_reader.GetMapId()};
    std::map<TMapDataTypes, std::string> m_sections;
};

std::u16string ToText(z48PWTextRef text) {
    return std::u16string(text.View());
}

TEST_F(Locations, EveryWordOfAStreetLeadsToIt) {
    for (const SampleStreet& street : m_region.streets) {
        if (street.name.IsEmpty()) continue;
        z48PWString name(street.name.german.c_str());
        CMapDB::NormalizeName(name, false);
        z48std::deque<z48PWString> words;
        name.Split(&words, u" ", true);
        for (const z48PWString& word : words) {
            TLocIndexRange exact, prefix;
            ASSERT_TRUE(m_file.SearchLocIndexTable(word, exact, true, false));
            ASSERT_EQ(exact.nLowIndex, exact.nHighIndex) << ToText(word).size();
            ASSERT_TRUE(m_file.SearchLocIndexTable(word.Left(2), prefix, false, false));
            EXPECT_LE(prefix.nLowIndex, exact.nLowIndex);
            EXPECT_GE(prefix.nHighIndex, exact.nHighIndex);

            TLocRecord record;
            bool isFound = false;
            for (const uint32_t location : ReadEntries(exact)) {
                bool matches = false;
                ASSERT_EQ(m_file.ReadLocationData(location, {}, record, matches), IReader::Success);
                isFound |= ToText(record.text).find(street.name.german) != std::u16string::npos;
            }
            EXPECT_TRUE(isFound);
        }
    }
}

}  // namespace
