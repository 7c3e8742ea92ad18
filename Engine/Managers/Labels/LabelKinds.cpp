#include "Engine/Managers/Labels/LabelKinds.h"

#include <algorithm>
#include <span>

namespace {

constexpr auto kNone = TLabelKindInfo::EShape::None, kPoint = TLabelKindInfo::EShape::Point,
               kLine = TLabelKindInfo::EShape::Line, kArea = TLabelKindInfo::EShape::Area;

// By the number of the kind.
// clang-format off
constexpr TLabelKindInfo kKindTable[] = {
    {"NULL", kNone, 0, -1, 255},  // 0
    {"CNVS", kNone, 0, 99, 1},
    {"BGND", kArea, 0, 99, 1},
    {"ISL1", kArea, 1, 3, 1},
    {"PRK1", kArea, 6, 42, 1},
    {"BLD1", kArea, 7, 52, 1},
    {"SND1", kArea, 0, 98, 1},
    {"URBN", kArea, 3, 16, 1},
    {"SPC1", kArea, 6, 54, 1},
    {"GRN1", kArea, 6, 41, 1},
    {"MRS1", kArea, 0, 46, 1},  // 10
    {"PCC1", kArea, 6, 47, 1},
    {"WDL1", kArea, 2, 48, 1},
    {"GCS1", kArea, 6, 45, 1},
    {"CEM1", kArea, 6, 49, 1},
    {"PMN1", kArea, 6, 50, 1},
    {"NAR1", kArea, 2, 43, 1},
    {"PKS1", kArea, 12, 44, 1},
    {"DYW1", kArea, 0, 51, 1},
    {"HTH1", kArea, 0, 99, 1},
    {"IND1", kArea, 4, 53, 1},  // 20
    {"IND2", kArea, 4, 53, 1},
    {"PAG1", kArea, 0, 99, 1},
    {"BGR1", kArea, 0, 99, 1},
    {"CENS", kArea, 0, 99, 1},
    {"W050", kArea, 9, 36, 1},
    {"W040", kArea, 9, 37, 1},
    {"W030", kArea, 9, 38, 1},
    {"W020", kArea, 9, 39, 1},
    {"W010", kArea, 10, 40, 1},
    {"W000", kArea, 9, 99, 1},  // 30
    {"BRD1", kArea, 0, 7, 1},
    {"BRD2", kArea, 0, 6, 1},
    {"BRD4", kArea, 0, 5, 1},
    {"BRD3", kArea, 14, 4, 1},
    {"R000", kLine, 0, 99, 0},
    {"R005", kLine, 8, 32, 0},
    {"R010", kLine, 7, 31, 0},
    {"R015", kLine, 6, 30, 0},
    {"R020", kLine, 5, 29, 0},
    {"R030", kLine, 4, 28, 0},  // 40
    {"R040", kLine, 3, 27, 0},
    {"R050", kLine, 3, 26, 0},
    {"R060", kLine, 2, 25, 0},
    {"R070", kLine, 2, 24, 0},
    {"R080", kLine, 1, 23, 0},
    {"R090", kLine, 0, 22, 0},
    {"R100", kLine, 0, 21, 0},
    {"TRNF", kLine, 10, 99, 0},
    {"FERY", kLine, 9, 33, 0},
    {"TUNL", kLine, 10, 99, 0},  // 50
    {"TOLL", kLine, 3, 99, 3},
    {"RAIL", kArea, 16, 34, 1},
    {"1WAY", kLine, 2, 99, 3},
    {"CLRD", kLine, 0, 99, 0},
    {"RDNR", kLine, 0, 99, 3},
    {"FRWY", kPoint, 0, 11, 3},
    {"FORM", kLine, 0, 99, 255},
    {"RNRE", kLine, 15, 18, 5},
    {"RNRA", kLine, 16, 17, 5},
    {"RNRN", kLine, 17, 19, 5},  // 60
    {"RNRC", kLine, 18, 20, 5},
    {"HNRS", kLine, 0, 35, 3},
    {"ROUT", kLine, 0, 99, 0},
    {"INDN", kNone, 0, 99, 255},
    {"URB9", kPoint, 0, 1, 2},
    {"URB7", kPoint, 1, 8, 2},
    {"URB5", kPoint, 2, 9, 2},
    {"URB4", kPoint, 3, 13, 2},
    {"URB3", kPoint, 3, 12, 2},
    {"URB1", kPoint, 4, 14, 2},  // 70
    {"URB0", kPoint, 4, 15, 2},
    {"ZIP4", kNone, 0, 99, 255},
    {"ZIP5", kNone, 0, 99, 255},
    {"DUM0", kNone, 0, 99, 255},
    {"DEMC", kNone, 0, 99, 255},
    {"DEMS", kNone, 0, 99, 255},
    {"DEML", kNone, 0, 99, 255},
    {"DEM0", kNone, 0, 99, 255},
    {"DEM1", kNone, 0, 99, 255},
    {"DEM2", kNone, 0, 99, 255},  // 80
    {"DEM3", kNone, 0, 99, 255},
    {"DEM4", kNone, 0, 99, 255},
    {"DEM5", kNone, 0, 99, 255},
    {"DEM6", kNone, 0, 99, 255},
    {"DEM7", kNone, 0, 99, 255},
    {"DEM8", kNone, 0, 99, 255},
    {"GRID", kNone, 0, 99, 255},
    {"INFO", kNone, 0, 99, 255},
    {"EXTR", kNone, 1, -1, 4},
    {"LMKS", kNone, 1, -1, 4},  // 90
    {"LMK", kNone, 1, -1, 4},
    {"LOGO", kNone, 1, 17, 4},
    {"NAM1", kNone, 4, 99, 3},
    {"MCOL", kNone, 0, 99, 255},
    {"MLEG", kNone, 0, 99, 255},
    {"MICO", kNone, 0, 99, 255},
    {"EXNM", kNone, 1, 10, 3},
    {"IMLO", kNone, 0, 16, 4},
    {"WAYP", kNone, 10, -5, 3},
    {"TUAR", kNone, 0, 99, 255},  // 100
    {"GPSA", kNone, 0, 99, 255},
    {"RBLK", kNone, 0, 3, 255},
    {"WCIT", kNone, 1, 101, 4},
    {"WLND", kNone, 1, -2, 4},
    {"WWAT", kNone, 9, 103, 4},
    {"SCIT", kNone, 1, 104, 4},
    {"UNDF", kNone, 0, 99, 255},
};
// clang-format on
static_assert(std::size(kKindTable) == static_cast<size_t>(ELabelKind::Capital) + 2);

// By the layers of their group.
constexpr uint8_t kRoadKinds[] = {47, 45, 43, 41, 40, 39, 38, 37, 36, 49, 0, 50};
constexpr uint8_t kAreaKinds[] = {2, 3, 9, 7, 20, 21, 9, 5, 5, 27, 29, 52, 17, 34, 34};
constexpr uint8_t kCityKinds[] = {65, 66, 67, 69, 71};
constexpr uint8_t kSymbolKinds[] = {97, 56, 53};
constexpr uint8_t kPoiKinds[] = {98, 0, 92, 0, 98, 98};
constexpr std::span<const uint8_t> kKindsOfGroups[kLayerGroups] = {kRoadKinds, {},           {},       kAreaKinds,
                                                                   kCityKinds, kSymbolKinds, kPoiKinds};

constexpr ELabelKind kNumberKinds[] = {ELabelKind::CountyNumber, ELabelKind::EuropeanNumber, ELabelKind::MotorwayNumber,
                                       ELabelKind::NationalNumber};

}  // namespace

const TLabelKindInfo& GetKindInfo(ELabelKind kind) {
    return kKindTable[std::min(static_cast<size_t>(kind), std::size(kKindTable) - 1)];
}

ELabelKind GetLabelKind(ELayerGroup group, uint32_t layer, bool isRoadNumber) {
    if (group == ELayerGroup::eRoads && isRoadNumber) return kNumberKinds[layer < std::size(kNumberKinds) ? layer : 0];
    if (static_cast<uint32_t>(group) >= kLayerGroups || layer >= kKindsOfGroups[group].size()) return ELabelKind::None;
    return static_cast<ELabelKind>(kKindsOfGroups[group][layer]);
}
