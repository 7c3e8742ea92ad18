// Finds landmarks by a part of their texts. All texts are in memory, so that a search reads nothing.
#pragma once

#include <string>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/Landmark.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

inline constexpr int32_t kSearchedAddressFields[] = {
    z48Api::IAddressInfo::Street, z48Api::IAddressInfo::PostalCode, z48Api::IAddressInfo::City,
    z48Api::IAddressInfo::County, z48Api::IAddressInfo::State,      z48Api::IAddressInfo::Country,
};

// What a landmark is found by: its description, its name and those fields of its address, with a blank between
// the ones that it has.
z48PWString GetLandmarkSearchText(const z48Api::ILandmark& landmark);

class CLandmarksTextIndex {
public:
    void Add(const z48Api::ILandmark& landmark, int32_t id);
    void Remove(int32_t id);

    // Adds the ids of the landmarks whose text contains the other, without regard to case, in the order of the texts.
    // An empty text finds none.
    void Find(z48PWTextRef text, z48std::vector<int32_t>& ids) const;

private:
    using TUnits = std::basic_string<char16_t, std::char_traits<char16_t>, z48std::allocator<char16_t>>;

    struct TEntry {
        int32_t id;
        size_t start;  // of its text
    };
    static constexpr int32_t kRemoved = -1;  // the text only takes space

    void AddText(std::u16string_view text, int32_t id);
    std::u16string_view GetText(const TEntry& entry) const { return m_texts.c_str() + entry.start; }

    z48std::vector<TEntry> m_entries;  // in the order of addition, as their texts
    size_t m_removed = 0;
    // All texts one behind the other, each with a zero at its end. The second has them in lower case: searches run
    // through it in one go.
    TUnits m_texts;
    TUnits m_lower;
};
