// What a map is opened with, and the names, houses and tile headers that are read with it afterwards.
#include "Engine/MapRes/Data/HouseNumbers.h"
#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Engine/MapRes/Data/StringDecoder.h"
#include "Engine/QTMap/Data/TileHeader.h"
#include "Platform/Text/SString.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PByteCursor input(data, size);
    // The first two bytes say how long the section is, cut to what is left: 500 with 98 bytes
    // behind it gives 98.
    const uint32_t sectionSize = input.Read<uint16_t>();
    const std::span<const uint8_t> section = input.ReadBytes(std::min<size_t>(sectionSize, input.Remaining()));

    CMapBaseValues values;
    // Readers get copies of the cursor, because the same rest is read in several ways. The loop
    // over house numbers comes last, as it uses up input itself.
    z48PByteCursor baseValues = input;
    values.Read(baseValues);
    TTileHeader header;
    header.Read({input.Current(), input.Remaining()}, size % 2);

    CStringReader names;
    if (names.Load(z48PByteCursor(section))) {
        const TLanguageCode wanted = TLanguageCode::FromString("fra");
        CDecodedName name;
        // Tries a name at each byte of the rest, not just where one ends.
        for (z48PByteCursor from = input; !from.AtEnd(); from.Skip(1)) {
            if (names.DecodeString(from, name)) names.ChooseLanguage(name.GetVariants(), wanted);
        }
    }
    CHuffman codes;
    // The section that was tried as names is now tried as a code tree.
    z48PByteCursor tree(section);
    if (codes.Load(tree)) {
        z48PAText<100> word;
        for (z48PByteCursor from = input; codes.DecodeText(from, word) && !from.AtEnd();) continue;
    }
    while (!input.AtEnd()) ReadHouseNumbers(input);
    return 0;
}
