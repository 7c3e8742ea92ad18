#include "Engine/Layers/ColorScheme.h"
#include "Engine/Layers/LayerTable.h"

// A damaged colour scheme is refused or read; it never brings a value of another type or leaves its file. The check
// word is put right first, so that the table is reached.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static CLayerTable layers;
    z48std::vector<uint8_t> file(data, data + size);
    if (size >= 100) {
        for (size_t i = 0; i < 4; ++i) {
            file[64 + i] = 0;
            for (size_t word = 68; word < 100; word += 4) file[64 + i] ^= file[word + i];
        }
    }
    if (CColorScheme::Read(file, layers) != z48Api::KNoError) return 0;
    for (const CLayer& layer : layers) {
        for (const CLayerItem& item : layer.GetItems()) {
            if (item.GetCurrentValue().GetType() != item.GetMinimumValue().GetType()) __builtin_trap();
            if (item.GetDefaultValue().GetType() != item.GetCurrentValue().GetType()) __builtin_trap();
        }
    }
    return 0;
}
