// Takes the steps as the application does, and by them looks for all that a region's table has.
#pragma once

#include "tests/support/map/TestSearch.h"

// The scenarios that the application asks for.
namespace StepFor {
constexpr uint16_t kTree = 1, kParts = 16, kPartsByText = 17, kPlaces = 34, kPartsAndPlaces = 50, kHouse = 160;
constexpr uint16_t kCurrentArea = 2080, kPostcodes = 4130;
constexpr uint16_t kCountry = 0x2005, kTown = 8486, kStreet = 8742, kHouses = 8372, kCrossings = 9270;
constexpr uint16_t kAreas = 0x6104, kAreaPaths = 0xE104;
}  // namespace StepFor

class Steps {
public:
    using Names = std::vector<std::u16string>;

    explicit Steps(const SampleRegion& shown) : region(shown), search(shown) {}

    // The answer is the locations.
    std::vector<TLocationData> Run(uint16_t scenario, const TAdminData& area, const std::u16string& text = {});
    // With what the address mode, or a step for streets, has found.
    std::vector<TLocationData> Run(uint16_t scenario, const TLocationData& chosen, const std::u16string& text = {});
    // In guided mode.
    std::vector<TLocationData> FindHouse(const TLocationData& street, const std::u16string& number);
    const z48std::vector<TAdminData>& GetAreas() { return search.engine->GetResults().GetAdmins(); }
    // Of the areas and of the locations, the latter without their areas.
    Names GetAreaNames();
    static Names GetNames(std::span<const TLocationData> results);
    // Picks each from the list of the one before, beginning with the countries.
    std::optional<TAdminData> Descend(const Names& path);
    Names GetPath(int32_t district) const;

    const SampleRegion& region;
    TestSearch search;
    // What else the requests have.
    TSearchInput request{.type = TSearchInput::Step,
                         .place = region.junctions[0].position,
                         .resultMask = TSearchInput::Addresses,
                         .maxResults = 2000};
    TSearchInput last;  // as it was asked
};

struct StepTally {
    int32_t tried = 0;
    std::vector<std::string> faults{};
};
struct StepOutcome {
    StepTally areas, listedStreets, typedStreets, houses, addressStreets, listedHouses, crossings;
};
// Of the houses every so manyth is asked for by its number.
StepOutcome WalkAllSteps(Steps& steps, int32_t houseStride);
