// "Hotel" also means all hotels. The index has a word for each category of points of interest and for each of their
// kinds; a token stands for those whose names, in the user's language, have it as a word.
#pragma once

#include "SearchSys/src/Common/3DFile.h"

class CCategoryWords {
public:
    explicit CCategoryWords(const C3DFile& map) : m_map(map) {}

    // Unless it is to be exact, four letters and more may be the beginning of a word.
    void AddCategoryIndexWords(TLocationSearchToken& token, bool exact);

private:
    // The words of all names in the form in which they are searched, each behind a line feed.
    struct TNames {
        const char16_t* format;
        z48PWString words{};
        z48std::vector<int32_t> ends{};  // of those of each name
    };

    void Read(TNames& names, int32_t firstText, int32_t lastText) const;

    const C3DFile& m_map;
    TNames m_categories{u"z48pt%03d"};
    TNames m_subCategories{u"z48ft%03d"};
};
