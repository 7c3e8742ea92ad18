// How else can a street be named where its name is too long? With its street word shortened as the country's signs do
// it, and with other words cut to their first letters.
#pragma once

#include <span>

#include "Platform/Text/DString.h"

using TNameForms = z48std::vector<z48PWString>;

struct TAbbreviationRules {
    uint8_t countryStyle = 0;
    // While the vehicle is followed, only the ten most common street words are looked for.
    bool isInHaste = false;

    bool operator==(const TAbbreviationRules&) const = default;
};

// The best form comes first. The name has two blanks between its words, as the forms have.
void MakeStreetNameAlternatives(z48PWTextRef name, const TAbbreviationRules& rules, TNameForms& forms);

// The forms of the names that were asked for, so that each name is worked on once. Engine thread only.
class CNameVariants {
public:
    // Good until the next call. Names in scripts whose words can't be cut have none, nor have those of the United
    // States.
    std::span<const z48PWString> Get(const z48PWString& name, const TAbbreviationRules& rules);

private:
    TAbbreviationRules m_rules;
    z48std::map<z48PWString, TNameForms> m_forms;
};
