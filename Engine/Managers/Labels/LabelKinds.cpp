/*
 * Answers what kind of label a layer of the map carries, and which properties that kind has.
 * GetLabelKind goes from group and layer through small tables of kind numbers to an ELabelKind;
 * GetKindInfo uses the number of the kind as an index into kKindTable. The order of the rows, the
 * values of the enum and the bytes in the small tables therefore have to agree, and a row put in
 * the middle would shift all that follow. The static_assert checks only the number of rows: one
 * for each number up to Capital, and a last one for everything beyond. All of it is constant data,
 * so there is nothing to set up.
 */
#include "Engine/Managers/Labels/LabelKinds.h"

#include <algorithm>
#include <span>

namespace {

// By the number of the kind.
// clang-format off
constexpr TLabelKindInfo kKindTable[] = {
    {"NULL", 0, -1, 255},  // 0
    {"CNVS", 0, 99, 1},
    {"BGND", 0, 99, 1},
    {"ISL1", 1, 3, 1},
    {"PRK1", 6, 42, 1},
    {"BLD1", 7, 52, 1},
    {"SND1", 0, 98, 1},
    {"URBN", 3, 16, 1},
    {"SPC1", 6, 54, 1},
    {"GRN1", 6, 41, 1},
    {"MRS1", 0, 46, 1},  // 10
    {"PCC1", 6, 47, 1},
    {"WDL1", 2, 48, 1},
    {"GCS1", 6, 45, 1},
    {"CEM1", 6, 49, 1},
    {"PMN1", 6, 50, 1},
    {"NAR1", 2, 43, 1},
    {"PKS1", 12, 44, 1},
    {"DYW1", 0, 51, 1},
    {"HTH1", 0, 99, 1},
    {"IND1", 4, 53, 1},  // 20
    {"IND2", 4, 53, 1},
    {"PAG1", 0, 99, 1},
    {"BGR1", 0, 99, 1},
    {"CENS", 0, 99, 1},
    {"W050", 9, 36, 1},
    {"W040", 9, 37, 1},
    {"W030", 9, 38, 1},
    {"W020", 9, 39, 1},
    {"W010", 10, 40, 1},
    {"W000", 9, 99, 1},  // 30
    {"BRD1", 0, 7, 1},
    {"BRD2", 0, 6, 1},
    {"BRD4", 0, 5, 1},
    {"BRD3", 14, 4, 1},
    {"R000", 0, 99, 0},
    {"R005", 8, 32, 0},
    {"R010", 7, 31, 0},
    {"R015", 6, 30, 0},
    {"R020", 5, 29, 0},
    {"R030", 4, 28, 0},  // 40
    {"R040", 3, 27, 0},
    {"R050", 3, 26, 0},
    {"R060", 2, 25, 0},
    {"R070", 2, 24, 0},
    {"R080", 1, 23, 0},
    {"R090", 0, 22, 0},
    {"R100", 0, 21, 0},
    {"TRNF", 10, 99, 0},
    {"FERY", 9, 33, 0},
    {"TUNL", 10, 99, 0},  // 50
    {"TOLL", 3, 99, 3},
    {"RAIL", 16, 34, 1},
    {"1WAY", 2, 99, 3},
    {"CLRD", 0, 99, 0},
    {"RDNR", 0, 99, 3},
    {"FRWY", 0, 11, 3},
    {"FORM", 0, 99, 255},
    {"RNRE", 15, 18, 5},
    {"RNRA", 16, 17, 5},
    {"RNRN", 17, 19, 5},  // 60
    {"RNRC", 18, 20, 5},
    {"HNRS", 0, 35, 3},
    {"ROUT", 0, 99, 0},
    {"INDN", 0, 99, 255},
    {"URB9", 0, 1, 2},
    {"URB7", 1, 8, 2},
    {"URB5", 2, 9, 2},
    {"URB4", 3, 13, 2},
    {"URB3", 3, 12, 2},
    {"URB1", 4, 14, 2},  // 70
    {"URB0", 4, 15, 2},
    {"ZIP4", 0, 99, 255},
    {"ZIP5", 0, 99, 255},
    {"DUM0", 0, 99, 255},
    {"DEMC", 0, 99, 255},
    {"DEMS", 0, 99, 255},
    {"DEML", 0, 99, 255},
    {"DEM0", 0, 99, 255},
    {"DEM1", 0, 99, 255},
    {"DEM2", 0, 99, 255},  // 80
    {"DEM3", 0, 99, 255},
    {"DEM4", 0, 99, 255},
    {"DEM5", 0, 99, 255},
    {"DEM6", 0, 99, 255},
    {"DEM7", 0, 99, 255},
    {"DEM8", 0, 99, 255},
    {"GRID", 0, 99, 255},
    {"INFO", 0, 99, 255},
    {"EXTR", 1, -1, 4},
    {"LMKS", 1, -1, 4},  // 90
    {"LMK", 1, -1, 4},
    {"LOGO", 1, 17, 4},
    {"NAM1", 4, 99, 3},
    {"MCOL", 0, 99, 255},
    {"MLEG", 0, 99, 255},
    {"MICO", 0, 99, 255},
    {"EXNM", 1, 10, 3},
    {"IMLO", 0, 16, 4},
    {"WAYP", 10, -5, 3},
    {"TUAR", 0, 99, 255},  // 100
    {"GPSA", 0, 99, 255},
    {"RBLK", 0, 3, 255},
    {"WCIT", 1, 101, 4},
    {"WLND", 1, -2, 4},
    {"WWAT", 9, 103, 4},
    {"SCIT", 1, 104, 4},
    {"UNDF", 0, 99, 255},
};
// clang-format on
static_assert(std::size(kKindTable) == static_cast<size_t>(ELabelKind::Capital) + 2);

// By the layers of their group.
constexpr uint8_t kRoadKinds[] = {47, 45, 43, 41, 40, 39, 38, 37, 36, 49, 0, 50};
// The position is the layer and the value the kind. Several layers may share one, as layers 2 and
// 6 do with Green, so a kind does not lead back to a single layer.
constexpr uint8_t kAreaKinds[] = {2, 3, 9, 7, 20, 21, 9, 5, 5, 27, 29, 52, 17, 34, 34};
// Five layers for seven kinds of places: Town and Village have no layer of their own here, and
// layer 3 gives SmallTown.
constexpr uint8_t kCityKinds[] = {65, 66, 67, 69, 71};
constexpr uint8_t kSymbolKinds[] = {97, 56, 53};
// A 0 is None and holds the place of a layer without labels, so that those after it keep their
// positions.
constexpr uint8_t kPoiKinds[] = {98, 0, 92, 0, 98, 98};
// Indexed by the value of ELayerGroup. An empty span has the size 0, so each layer of such a group
// fails the range check in GetLabelKind and gives None.
constexpr std::span<const uint8_t> kKindsOfGroups[kLayerGroups] = {kRoadKinds, {},           {},       kAreaKinds,
                                                                   kCityKinds, kSymbolKinds, kPoiKinds};

constexpr ELabelKind kNumberKinds[] = {ELabelKind::CountyNumber, ELabelKind::EuropeanNumber, ELabelKind::MotorwayNumber,
                                       ELabelKind::NationalNumber};

}  // namespace

const TLabelKindInfo& GetKindInfo(ELabelKind kind) {
    // Undefined is 110, but the last row is 107; the limit brings it there, along with the unnamed
    // numbers from 107 on.
    return kKindTable[std::min(static_cast<size_t>(kind), std::size(kKindTable) - 1)];
}

ELabelKind GetLabelKind(ELayerGroup group, uint32_t layer, bool isRoadNumber) {
    // This comes first because the layer means something else for a number: 2 is a MotorwayNumber
    // here, but kind 43, a class of road, in the table of roads. A layer past the end counts as 0,
    // a CountyNumber.
    if (group == ELayerGroup::eRoads && isRoadNumber) return kNumberKinds[layer < std::size(kNumberKinds) ? layer : 0];
    // The group is checked before it serves as an index. The cast makes a negative value large, so
    // the same comparison catches it.
    if (static_cast<uint32_t>(group) >= kLayerGroups || layer >= kKindsOfGroups[group].size()) return ELabelKind::None;
    return static_cast<ELabelKind>(kKindsOfGroups[group][layer]);
}
