#include "Engine/ApiImpl/Countries/CountryCodes.h"

#include <algorithm>

namespace z48ApiImpl {

namespace {

struct TNetworkCountry {
    int16_t number;
    char code[4];
};

// By number. Of two countries that share one, the last is answered.
constexpr TNetworkCountry kNetworks[] = {
    {202, "GRC"}, {204, "NLD"}, {206, "BEL"}, {208, "FRA"}, {212, "MCO"}, {213, "AND"}, {214, "ESP"}, {216, "HUN"},
    {218, "BIH"}, {219, "HRV"}, {220, "SRB"}, {222, "ITA"}, {225, "VAT"}, {226, "ROU"}, {228, "CHE"}, {230, "CZE"},
    {231, "SVK"}, {232, "AUT"}, {234, "GBR"}, {235, "GBR"}, {238, "DNK"}, {240, "SWE"}, {242, "NOR"}, {244, "FIN"},
    {246, "LTU"}, {247, "LVA"}, {248, "EST"}, {250, "RUS"}, {255, "UKR"}, {257, "BLR"}, {259, "MDA"}, {260, "POL"},
    {262, "DEU"}, {266, "GIB"}, {268, "PRT"}, {270, "LUX"}, {272, "IRL"}, {274, "ISL"}, {276, "ALB"}, {278, "MLT"},
    {280, "CYP"}, {282, "GEO"}, {283, "ARM"}, {284, "BGR"}, {286, "TUR"}, {288, "FRO"}, {290, "GRL"}, {292, "SMR"},
    {293, "SVN"}, {294, "MKD"}, {295, "LIE"}, {297, "MNE"}, {302, "CAN"}, {308, "SPM"}, {310, "USA"}, {311, "USA"},
    {312, "USA"}, {313, "USA"}, {314, "USA"}, {315, "USA"}, {316, "USA"}, {330, "PRI"}, {332, "VIR"}, {334, "MEX"},
    {338, "JAM"}, {340, "GLP"}, {340, "MTQ"}, {342, "BRB"}, {344, "ATG"}, {346, "CYM"}, {348, "VGB"}, {350, "BMU"},
    {352, "GRD"}, {354, "MSR"}, {356, "KNA"}, {358, "LCA"}, {360, "VCT"}, {362, "ANT"}, {363, "ABW"}, {364, "BHS"},
    {365, "AIA"}, {366, "DMA"}, {368, "CUB"}, {370, "DOM"}, {372, "HTI"}, {374, "TTO"}, {376, "TCA"}, {400, "AZE"},
    {401, "KAZ"}, {402, "BTN"}, {404, "IND"}, {405, "IND"}, {410, "PAK"}, {412, "AFG"}, {413, "LKA"}, {414, "MMR"},
    {415, "LBN"}, {416, "JOR"}, {417, "SYR"}, {418, "IRQ"}, {419, "KWT"}, {420, "SAU"}, {421, "YEM"}, {422, "OMN"},
    {424, "ARE"}, {425, "ISR"}, {426, "BHR"}, {427, "QAT"}, {428, "MNG"}, {429, "NPL"}, {430, "ARE"}, {431, "ARE"},
    {432, "IRN"}, {434, "UZB"}, {436, "TJK"}, {437, "KGZ"}, {438, "TKM"}, {440, "JPN"}, {441, "JPN"}, {450, "KOR"},
    {452, "VNM"}, {454, "HKG"}, {455, "MAC"}, {456, "KHM"}, {457, "LAO"}, {460, "CHN"}, {466, "TWN"}, {467, "PRK"},
    {470, "BGD"}, {472, "MDV"}, {502, "MYS"}, {505, "AUS"}, {510, "IDN"}, {514, "TLS"}, {515, "PHL"}, {520, "THA"},
    {525, "SGP"}, {528, "BRN"}, {530, "NZL"}, {534, "MNP"}, {535, "GUM"}, {536, "NRU"}, {537, "PNG"}, {539, "TON"},
    {540, "SLB"}, {541, "VUT"}, {542, "FJI"}, {543, "WLF"}, {544, "ASM"}, {545, "KIR"}, {546, "NCL"}, {547, "PYF"},
    {548, "COK"}, {549, "WSM"}, {550, "FSM"}, {551, "MHL"}, {552, "PLW"}, {602, "EGY"}, {603, "DZA"}, {604, "MAR"},
    {605, "TUN"}, {606, "LBY"}, {607, "GMB"}, {608, "SEN"}, {609, "MRT"}, {610, "MLI"}, {611, "GIN"}, {612, "CIV"},
    {613, "BFA"}, {614, "NER"}, {615, "TGO"}, {616, "BEN"}, {617, "MUS"}, {618, "LBR"}, {619, "SLE"}, {620, "GHA"},
    {621, "NGA"}, {622, "TCD"}, {623, "CAF"}, {624, "CMR"}, {625, "CPV"}, {626, "STP"}, {627, "GNQ"}, {628, "GAB"},
    {629, "COG"}, {631, "AGO"}, {632, "GNB"}, {633, "SYC"}, {634, "SDN"}, {635, "RWA"}, {636, "ETH"}, {637, "SOM"},
    {638, "DJI"}, {639, "KEN"}, {640, "TZA"}, {641, "UGA"}, {642, "BDI"}, {643, "MOZ"}, {645, "ZMB"}, {646, "MDG"},
    {647, "REU"}, {648, "ZWE"}, {649, "NAM"}, {650, "MWI"}, {651, "LSO"}, {652, "BWA"}, {653, "SWZ"}, {654, "COM"},
    {655, "ZAF"}, {657, "ERI"}, {702, "BLZ"}, {704, "GTM"}, {706, "SLV"}, {708, "HND"}, {710, "NIC"}, {712, "CRI"},
    {714, "PAN"}, {716, "PER"}, {722, "ARG"}, {724, "BRA"}, {730, "CHL"}, {732, "COL"}, {734, "VEN"}, {736, "BOL"},
    {738, "GUY"}, {740, "ECU"}, {742, "GUF"}, {744, "PRY"}, {746, "SUR"}, {748, "URY"}, {750, "FLK"},
};
static_assert(std::ranges::is_sorted(kNetworks, {}, &TNetworkCountry::number));

constexpr struct {
    char code[4];
    int16_t icon;
} kFlags[] = {
    {"ABW", 709}, {"AFG", 697}, {"AGO", 703}, {"AIA", 704}, {"ALB", 699}, {"AND", 702}, {"ANT", 852}, {"ARE", 928},
    {"ARG", 707}, {"ARM", 708}, {"ASM", 701}, {"ATA", 705}, {"ATF", 773}, {"ATG", 706}, {"AUS", 710}, {"AUT", 711},
    {"AZE", 712}, {"BDI", 732}, {"BEL", 718}, {"BEN", 720}, {"BFA", 731}, {"BGD", 715}, {"BGR", 730}, {"BHR", 714},
    {"BHS", 713}, {"BIH", 724}, {"BLR", 717}, {"BLZ", 719}, {"BMU", 721}, {"BOL", 723}, {"BRA", 727}, {"BRB", 716},
    {"BRN", 729}, {"BTN", 722}, {"BVT", 726}, {"BWA", 725}, {"CAF", 738}, {"CAN", 735}, {"CCK", 743}, {"CHE", 909},
    {"CHL", 740}, {"CHN", 741}, {"CIV", 750}, {"CMR", 734}, {"COG", 746}, {"COK", 748}, {"COL", 744}, {"COM", 745},
    {"CPV", 736}, {"CRI", 749}, {"CUB", 752}, {"CXR", 742}, {"CYM", 737}, {"CYP", 753}, {"CZE", 754}, {"DEU", 777},
    {"DJI", 756}, {"DMA", 757}, {"DNK", 755}, {"DOM", 758}, {"DZA", 700}, {"ECU", 759}, {"EGY", 760}, {"ERI", 763},
    {"ESH", 940}, {"ESP", 902}, {"EST", 764}, {"ETH", 765}, {"FIN", 769}, {"FJI", 768}, {"FLK", 766}, {"FRA", 770},
    {"FRO", 767}, {"FSM", 839}, {"FXX", 770}, {"GAB", 774}, {"GBR", 929}, {"GEO", 776}, {"GHA", 778}, {"GIB", 779},
    {"GIN", 788}, {"GLP", 783}, {"GMB", 775}, {"GNB", 787}, {"GNQ", 762}, {"GRC", 780}, {"GRD", 782}, {"GRL", 781},
    {"GTM", 785}, {"GUF", 771}, {"GUM", 784}, {"GUY", 789}, {"HKG", 794}, {"HMD", 791}, {"HND", 793}, {"HRV", 751},
    {"HTI", 790}, {"HUN", 795}, {"IDN", 798}, {"IND", 797}, {"IOT", 728}, {"IRL", 801}, {"IRN", 799}, {"IRQ", 800},
    {"ISL", 796}, {"ISR", 803}, {"ITA", 804}, {"JAM", 805}, {"JOR", 808}, {"JPN", 806}, {"KAZ", 809}, {"KEN", 810},
    {"KGZ", 815}, {"KHM", 733}, {"KIR", 811}, {"KNA", 882}, {"KOR", 813}, {"KOS", 944}, {"KWT", 814}, {"LAO", 816},
    {"LBN", 818}, {"LBR", 820}, {"LBY", 821}, {"LCA", 883}, {"LIE", 822}, {"LKA", 903}, {"LSO", 819}, {"LTU", 823},
    {"LUX", 824}, {"LVA", 817}, {"MAC", 825}, {"MAR", 845}, {"MCO", 841}, {"MDA", 840}, {"MDG", 827}, {"MDV", 830},
    {"MEX", 838}, {"MHL", 833}, {"MKD", 826}, {"MLI", 831}, {"MLT", 832}, {"MMR", 847}, {"MNE", 843}, {"MNG", 842},
    {"MNP", 860}, {"MOZ", 846}, {"MRT", 835}, {"MSR", 844}, {"MTQ", 834}, {"MUS", 836}, {"MWI", 828}, {"MYS", 829},
    {"MYT", 837}, {"NAM", 848}, {"NCL", 853}, {"NER", 856}, {"NFK", 859}, {"NGA", 857}, {"NIC", 855}, {"NIU", 858},
    {"NLD", 851}, {"NOR", 861}, {"NPL", 850}, {"NRU", 849}, {"NZL", 854}, {"OMN", 862}, {"PAK", 863}, {"PAN", 866},
    {"PCN", 871}, {"PER", 869}, {"PHL", 870}, {"PLW", 864}, {"PNG", 867}, {"POL", 872}, {"PRI", 874}, {"PRK", 812},
    {"PRT", 873}, {"PRY", 868}, {"PSE", 865}, {"PYF", 772}, {"QAT", 875}, {"REU", 876}, {"ROU", 877}, {"RUS", 878},
    {"RWA", 879}, {"SAU", 890}, {"SDN", 904}, {"SEN", 891}, {"SGP", 895}, {"SHN", 881}, {"SJM", 906}, {"SLB", 898},
    {"SLE", 894}, {"SLV", 761}, {"SMR", 888}, {"SOM", 899}, {"SPM", 885}, {"SRB", 892}, {"STP", 889}, {"SUR", 905},
    {"SVK", 896}, {"SVN", 897}, {"SWE", 908}, {"SWZ", 907}, {"SYC", 893}, {"SYR", 910}, {"TCA", 924}, {"TCD", 739},
    {"TGO", 917}, {"THA", 915}, {"TJK", 912}, {"TKL", 918}, {"TKM", 923}, {"TLS", 916}, {"TON", 919}, {"TTO", 920},
    {"TUN", 921}, {"TUR", 922}, {"TUV", 925}, {"TWN", 911}, {"TZA", 913}, {"UGA", 926}, {"UKR", 927}, {"UMI", 931},
    {"URY", 932}, {"USA", 930}, {"UZB", 933}, {"VAT", 792}, {"VCT", 886}, {"VEN", 935}, {"VGB", 937}, {"VIR", 938},
    {"VNM", 936}, {"VUT", 934}, {"WLF", 939}, {"WSM", 887}, {"YEM", 941}, {"ZAF", 900}, {"ZAR", 747}, {"ZMB", 942},
    {"ZWE", 943},
};

}  // namespace

std::string_view FindCountryOfNetwork(int32_t mobileCountryCode) {
    const auto behind = std::ranges::upper_bound(kNetworks, mobileCountryCode, {}, &TNetworkCountry::number);
    return behind != kNetworks && behind[-1].number == mobileCountryCode ? behind[-1].code : "";
}

std::optional<int32_t> FindFlagIcon(std::string_view code) {
    for (const auto& flag : kFlags) {
        if (code == flag.code) return flag.icon;
    }
    return std::nullopt;
}

}  // namespace z48ApiImpl
