// Finds recent searches and saved places by the letters of their names. Engine thread only.
//
// Each source has one index for the process. It knows the names as they were when it was built: Java says when to build
// it again.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "native/LocalStore/Distances.h"

namespace SearchUtils {

enum class ESource { Recent, Wendmark };

struct THit {
    static constexpr uint32_t kNoDistance = 0xFFFFFFFF;

    uint16_t id = 0;  // the index of a recent search, or the lid of a saved place
    // As Velmor::n32Getdistance2 tells it. Recent searches have none, nor has a lid that is not in use.
    uint32_t squaredDistance = kNoDistance;
};

// Builds each index that is not built.
void ssInit();
// These leave an index, or both, to be built again.
void ssInvalidate(ESource source);
void ssFinal();

// By ascending id; nothing when the index is not built. A keyword of blanks hits every id that the source may have,
// in use or not.
std::optional<std::vector<THit>> ssKeywordSearch(ESource source, std::u16string_view keyword, TLdbPosition reference);

// Latin letters lose their accents and their case.
char16_t u16Normalize(char16_t unit);
std::u16string strNormalize(std::u16string_view text);

// A bit for each category of saved places among Java's category codes.
uint32_t getWmCategoryMaskIds(std::span<const int32_t> ids);

}  // namespace SearchUtils
