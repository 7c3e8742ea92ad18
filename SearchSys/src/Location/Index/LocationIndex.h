// The index of the location file that is selected: its words, in their order, and for each the locations that it is a
// word of.
//
// The list of a word falls into blocks, one for each cell of the map. The blocks of locations that have the word in
// their own names come first; the others only lie in an area of that name.
#pragma once

#include <array>

#include "SearchSys/src/Location/SearchContext.h"

// A location among those of all files.
struct TLocationKey {
    uint32_t file = 0;
    uint32_t offset = 0;

    auto operator<=>(const TLocationKey&) const = default;
};

// The records of a file are ordered by these.
enum class ELocationClass : uint8_t { Area, Other, Postcode, NumberedStreet, LinkedStreet, ImportantPoi, SimplePoi };
constexpr size_t kLocationClasses = 7;

struct TLocIndexEntry {
    uint32_t nOffset = 0;     // of its list among the words
    uint32_t nSize = 0;       // bytes; none in a step of a search when the word is not meant for steps
    uint8_t nWordLength = 0;  // bytes of UTF-8
};

struct TOffsetItem {
    static constexpr uint8_t kNoPosition = 255;

    uint32_t offset = 0;  // of the location's record
    uint32_t cell = 0;    // see C3DFile::GetTileCentre
    bool isBaseName = false;
    ELocationClass locationClass = ELocationClass::Area;
    // The byte that areas, numbered streets and points of interest have; 0 for the others.
    uint8_t trait = 0;
    uint8_t wordPosition = kNoPosition;  // in the name of a point of interest

    uint8_t GetAreaKind() const { return trait >> 5; }
    uint8_t GetPoiCategory() const { return trait >> 1; }
};

// Everything here has set the search's error when it answers false.
class CLocationIndex {
public:
    explicit CLocationIndex(CSearchContext& context) : m_context(context) {}

    // The entries of the word, or of all that begin with it.
    [[nodiscard]] bool Find(z48PWTextRef word, bool exact, TLocIndexRange& range);
    [[nodiscard]] bool ReadLocIndexEntry(int32_t number, TLocIndexEntry& entry);
    // Also one whose word is not meant for steps.
    [[nodiscard]] bool ReadWholeEntry(int32_t number, TLocIndexEntry& entry);
    // That of the entry which was read last.
    const z48PAString& GetWord() const { return m_word; }
    // The locations of a word in all files, in their order. Another file is selected afterwards.
    [[nodiscard]] bool FillOffsetList(z48PATextRef word, bool exact, z48std::vector<TLocationKey>& keys);

private:
    CSearchContext& m_context;
    z48std::vector<uint8_t> m_coded;
    z48PAString m_word;
    bool m_isForSteps = false;
};

//     COffsetList list(context, entry);
//     while (list.Next()) use(list.Get());
//     if (list.HasFailed()) return false;
class COffsetList {
public:
    COffsetList(CSearchContext& context, const TLocIndexEntry& entry);
    COffsetList(const COffsetList&) = delete;

    // Some old maps tell cells by their distance from the last one only in the blocks of base names.
    void TakeAllBlocksAsBaseNames() { m_hasOnlyBaseNames = true; }

    bool Next();
    const TOffsetItem& Get() const { return m_item; }
    // The list is damaged, or the search has been cancelled.
    bool HasFailed() const { return m_hasFailed; }

private:
    bool Refill();
    void ReadBlock();
    ELocationClass GetClass(uint32_t offset) const;
    bool Fail();

    CSearchContext& m_context;
    const TLocationFile& m_file;
    uint32_t m_position;  // of the window
    uint32_t m_unread;    // bytes behind it
    z48PByteCursor m_from;
    TOffsetItem m_item;
    bool m_isFirst = true;
    bool m_hasOnlyBaseNames = false;
    bool m_hasFailed = false;
    std::array<uint8_t, 4096> m_window;
};
