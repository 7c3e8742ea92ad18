/*
 * Finds a category's string id by binary search in one of two constant tables chosen by kind.
 */
#include "Platform/Text/ObjectTypeNames.h"

#include <algorithm>
#include <span>

namespace {

struct TName {
    int32_t code;
    int32_t stringId;
};

// Ascending by code.
constexpr TName kNames[] = {{1, 558}, {2, 390}, {7, 568}, {14, 565}, {16, 516}, {43, 309}, {1102, 405}};
// Must ascend by code too, as the same search runs over it. Code 2 gives 743 here and 390 in the
// other table.
constexpr TName kNamesOfKinds9And20[] = {{1, 681}, {2, 743}, {7, 716}, {37, 768}, {39, 757}, {40, 758}};

}  // namespace

int32_t GetObjectTypeStringId(int32_t code, int32_t kind) {
    if (code == 1101) code = 1111;  // the same category
    const std::span<const TName> names = kind == 9 || kind == 20 ? std::span<const TName>(kNamesOfKinds9And20) : kNames;
    const auto name = std::lower_bound(names.begin(), names.end(), code,
                                       [](const TName& entry, int32_t wanted) { return entry.code < wanted; });
    // The search stops at the first entry not below the code: 3 lands on 7, hence the test for
    // equality.
    return name != names.end() && name->code == code ? name->stringId : -1;
}
