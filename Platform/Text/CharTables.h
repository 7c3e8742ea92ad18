// The tables behind Platform/Text/Script.h and Platform/Text/Folding.h: which script a unit belongs to and what it
// becomes when texts are matched. They are built in; a resource file can replace them before anything else runs.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48MemMgr.h"

struct z48PCharTables : z48PHeapObject {
    struct TScriptRange {
        int32_t script;  // "Latn", packed as in TLanguageCode
        uint16_t first;
        uint16_t last;
    };
    static constexpr size_t kScriptRanges = 283;
    static constexpr size_t kFoldedUnits = 0x2000;  // those beyond are never folded

    std::array<TScriptRange, kScriptRanges> scripts;  // ascending
    std::array<char16_t, kFoldedUnits> folded;        // u' ' for what is neither letter nor digit

    static const z48PCharTables& Get() { return *s_current; }

    // From the bytes of a file like Data/Res/StrOps.dat. False when they are malformed; nothing changes then.
    static bool Replace(std::span<const uint8_t> file);
    static void Restore();

private:
    static const z48PCharTables* s_current;
};

namespace StrOps {

// Takes the tables from Data/Res/StrOps.dat on the storage card. No other thread may be using them.
bool Load();
// Back to the built-in tables.
void Done();

}  // namespace StrOps
