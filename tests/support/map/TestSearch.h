// A location engine on an installed region, in the phone's edition and with the English names of categories.
//
//     TestSearch search;  // the town
//     for (const TLocationData& found : search.Find(u"Seestrasse 12")) ...
//     search.Run({.type = TSearchInput::AroundPoint, .place = place});  // then search.engine->GetError(), ...
//
// The platform must run.
#pragma once

#include "SearchSys/src/Location/PRLocation.h"
#include "sample/map/SampleRegion.h"
#include "tests/support/map/CardTexts.h"
#include "tests/support/map/InstalledMap.h"
#include "tests/support/map/TestSearchSys.h"

class TestSearch : TestSearchSys {
public:
    static constexpr uint32_t kPhoneVariant = 0x600030;
    static constexpr uint32_t kOtherVariant = 0x100010;
    // The town's, written once.
    static const std::string& GetTownFile();

    TestSearch() : TestSearch(std::vector{GetTownFile()}) {}
    explicit TestSearch(const SampleRegion& region);
    explicit TestSearch(const std::vector<std::string>& regionFiles);
    ~TestSearch();

    // One more on the same map; all categories are wanted.
    std::unique_ptr<CLocationEngine> MakeEngine();
    // To its end. The results hold until the next search.
    const z48std::vector<TLocationData>& Run(const TSearchInput& input, IProgress* progress = nullptr);
    // A free text; without a place, from the middle of the map.
    const z48std::vector<TLocationData>& Find(const std::u16string& text, std::optional<vec2i> near = {});

    InstalledMap map;
    CardTexts strings;
    std::unique_ptr<CLocationEngine> engine;

private:
    const uint32_t m_variantBefore;
};

// For a search, or a step of one, on the test's own thread. The location files are listed.
struct TestSearchContext {
    // Its reference point is absolute, and it has no rectangle.
    explicit TestSearchContext(TestSearch& search, const TSearchInput& request = {});

    C3DFile file;
    TSearchInput input;
    TSearchStatus status;
    CSearchResults results;
    CSearchPatterns patterns;
    CSearchContext context;
};

// Until it is no longer busy.
void WaitFor(CLocationEngine& engine);
