/*
 * Checks how a text of key=value pairs fills a map, and what a second text does to a map already
 * filled. Print flattens the map to key[value] in map order, so one comparison covers keys, values
 * and count.
 */
#include "Platform/Internet/KeyValueText.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

class KeyValueText : public PlatformTest {};

std::string Print(const z48PStringMap& pairs) {
    std::string text;
    for (const auto& [key, value] : pairs) text += std::string(key.c_str()) + '[' + value.c_str() + ']';
    return text;
}

}  // namespace

TEST_F(KeyValueText, ReadsPairs) {
    const struct {
        const char* text;
        // Keys and bare values become lower case, while a closed pair of quotes keeps case and
        // spaces. Words before the first key are dropped, but "lost" after a value joins the next
        // key. Of two equal keys the later wins.
        const char* pairs;
    } cases[] = {
        {"ok ID=7 Name=OLD", "id[7]name[old]"},
        {"language=eng", "language[eng]"},
        {"a=1 b=2", "a[1]b[2]"},
        {"no pair here", ""},
        {"", ""},
        {"=", ""},
        {"name=\"Old Town\" id=7", "id[7]name[Old Town]"},
        {"id=7 name=\"Old Town\"", "id[7]name[Old Town]"},
        {"id=7 name=\"Old Town", "id[7]name[\"old town]"},
        {"a=\"x\"", "a[x]"},
        {"a=1 lost b=2", "a[1]lost b[2]"},
        {"a=1 a=2\r", "a[2]"},
        {"a= b=2", "a[]b[2]"},
    };
    for (const auto& [text, expected] : cases) {
        z48PStringMap pairs;
        ParseKeyValueText(pairs, text);
        EXPECT_EQ(Print(pairs), expected) << text;
    }
}

TEST_F(KeyValueText, KeepsWhatTheTextDoesNotName) {
    z48PStringMap pairs;
    ParseKeyValueText(pairs, "12:AB;15:cd", ';', ':');
    ParseKeyValueText(pairs, "15:ef", ';', ':');
    EXPECT_EQ(Print(pairs), "12[ab]15[ef]");
    EXPECT_EQ(GetMapValue(pairs, "16"), "");
    // Looking up the absent "16" has not inserted it.
    EXPECT_EQ(pairs.size(), 2u);
}
