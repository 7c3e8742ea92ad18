#include "tests/support/map/TestSearch.h"

#include "sample/map/StoredMap.h"
#include "tests/support/map/OpenedMap.h"

const std::string& TestSearch::GetTownFile() {
    static const std::string file = MakeRegionFile(OpenedMap::GetSampleMap());
    return file;
}

TestSearch::TestSearch(const SampleRegion& region) : TestSearch(std::vector{MakeRegionFile(SampleMap(region))}) {}

TestSearch::TestSearch(const std::vector<std::string>& regionFiles)
    : map(regionFiles), m_variantBefore(z48Platform::GetAppVariant()) {
    if (!map.IsOpen()) std::abort();
    z48Platform::SetAppVariant(kPhoneVariant);
    engine = MakeEngine();
}

TestSearch::~TestSearch() {
    engine.reset();
    z48Platform::SetAppVariant(m_variantBefore);
}

std::unique_ptr<CLocationEngine> TestSearch::MakeEngine() {
    std::unique_ptr<CLocationEngine> made = CLocationEngine::Create();
    if (!made || !made->Init(&map.reader, &strings, map.reader.GetMapId(), false)) std::abort();
    made->SetCategoryFilter(CLocationEngine::kAllCategories, true);
    return made;
}

const z48std::vector<TLocationData>& TestSearch::Run(const TSearchInput& input, IProgress* progress) {
    if (!engine->StartSearch(input, progress)) std::abort();
    WaitFor(*engine);
    return engine->GetResults().GetItems();
}

const z48std::vector<TLocationData>& TestSearch::Find(const std::u16string& text, std::optional<vec2i> near) {
    return Run({.text = text.c_str(), .place = near.value_or(map.reader.GetMapRect().GetCenter())});
}

TestSearchContext::TestSearchContext(TestSearch& search, const TSearchInput& request)
    : file(search.map.reader.GetMapId()),
      input(request),
      context(input, status, results, (file.Init(&search.map.reader, &search.strings), file), patterns, nullptr) {
    if (IsPlaceSet(request.place)) {
        input.absolutePlace = request.place;
        input.place = file.ToMapRelative(request.place);
    }
    if (!context.LoadFiles(IMapLocationFiles::kAnyCountry)) std::abort();
}

void WaitFor(CLocationEngine& engine) {
    while (!engine.WaitForEnd(1000)) {
    }
}
