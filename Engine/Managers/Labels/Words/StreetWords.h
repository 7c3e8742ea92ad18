// The words that street names begin and end with in nineteen countries of Europe, and how signs shorten them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

struct TStreetWord {
    enum EPlace : uint8_t { End = 0, Start = 1 };
    enum EForm : uint8_t { Whole = 0, Part = 1 };  // of a compound

    // Latin-1, with two blanks between words. A word that is not shortened is its own abbreviation.
    std::u16string_view word;
    std::u16string_view abbreviation;
    int32_t weight;  // larger for what is more common
    uint8_t group;   // see GetCountryStyle
    EPlace place;
    EForm form;
};

// By group, by place, and the weightier one first: negative when a comes before b.
constexpr int32_t CompareStreetWord(const TStreetWord& a, const TStreetWord& b) {
    if (a.group != b.group) return a.group - b.group;
    if (a.place != b.place) return a.place > b.place ? 1 : -1;
    return a.weight > b.weight ? -1 : a.weight < b.weight;
}

// The group whose words the country uses.
constexpr uint8_t kNoCountryStyle = 49;
uint8_t GetCountryStyle(int32_t country);

std::span<const TStreetWord> GetStreetWords(uint8_t group, TStreetWord::EPlace place);

// Writes the table to Data/Res/SLabels.dat on the storage card, for tools. The engine never reads it.
bool WriteStreetWordFile();
