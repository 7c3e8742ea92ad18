// What a map tells of all its buildings, and the reading of those in its tiles.
//
//     unused (4)   the box that places count from (16)   languages (4), of which the low byte counts
//     three letters for each language   a table of compressed texts   cu32 categories up to the end
//
// Each building of a tile begins with its type (1) and a cu32 category. Engine thread only.
#pragma once

#include "Engine/MapRes/Buildings/BuildingNodeData.h"
#include "Platform/Text/LanguageCode.h"

class CBuildingDataset : public z48PHeapObject {
public:
    [[nodiscard]] bool Load(std::span<const uint8_t> section);

    const recti& GetOrigin() const { return m_origin; }
    std::span<const uint32_t> GetCategories() const { return m_categories; }

    // Texts have a field for each language of the dataset, parted by "|".
    void SelectLanguage(const TLanguageCode& wanted);
    static std::u16string_view GetTextField(std::u16string_view text, size_t language);
    // The best one that is not empty.
    std::u16string_view ChooseText(std::u16string_view text) const;

    enum class ELoad {
        Done,
        Damaged,  // what could be read is there, and the quarter asks for no more
        NotNow,   // the bytes or the memory can't be had; the quarter is empty
    };
    // Adds what the quarter lacks.
    [[nodiscard]] ELoad LoadNodeData(const IBuildingBytes& tile, TBuildingSubtile& quarter, bool withShapes) const;

private:
    class CQuarterReader;

    uint32_t FindCategory(uint32_t id) const;

    recti m_origin;
    z48std::vector<TLanguageCode> m_languages;
    z48std::vector<uint8_t> m_preference;  // of the languages, the best first
    z48std::vector<uint32_t> m_categories;
};
