// Cuts a free text into the tokens that are looked up in the index of locations.
#pragma once

#include "SearchSys/src/Common/MapRecords.h"

struct TSearchTokens {
    static constexpr size_t kMost = 10;

    z48std::vector<TLocationSearchToken> list;
    bool hasNumber = false;  // one of them may be that of a house
};

struct TTokenSource {
    z48PWTextRef text;
    // Not null in the passes that look for names in Han script character by character: the text as it was typed.
    z48PWTextRef characters{};
};
TSearchTokens SplitSearchTokens(const TTokenSource& source);

// The form in which a token is looked up. Only its first characters count.
struct TIndexWord {
    static constexpr int32_t kLongest = 11;

    explicit TIndexWord(const TLocationSearchToken& token);

    z48PWText<kLongest + 1> text;
    bool isCut = false;  // so it is the beginning of a word at most
};
