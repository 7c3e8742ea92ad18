// Searches for texts and for areas in a region file whose location files, their ranges and its tree of areas are
// damaged. Seeds are small regions from abroad, which have every class of location between them.
#include "Engine/StringRes/UIString.h"
#include "Platform/IO/ByteCursor.h"
#include "SearchSys/src/Location/Nearby/AreasAtPoint.h"
#include "SearchSys/src/Location/Steps/StepSearch.h"
#include "SearchSys/src/Location/Text/FullTextSearch.h"
#include "tests/support/map/InstalledMap.h"

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

class CCategoryNames final : public IUIString {
    z48PWString GetText(int32_t id) const override { return id % 4 == 2 ? u"Hotel/Inn" : u""; }
    TLanguageCode GetLanguage() const override { return {}; }
};

// On this thread: one of its own for each search would take most of the time.
CSearchResults Search(C3DFile& file, TSearchInput input) {
    static CSearchPatterns patterns;
    TSearchStatus status;
    CSearchResults results;
    CSearchContext context(input, status, results, file, patterns, nullptr);
    context.country = patterns.PrepareSearchString(input, context.files);
    if (input.resultMask == TSearchInput::OnlyAreas) {
        CAreasAtPoint(context).SearchAdminAroundPoint();
    } else if (input.type == TSearchInput::Step) {
        CStepSearch(context).SearchLocationsStep();
    } else {
        CFullTextSearch(context).SearchLocationsMultiMap();
    }
    if (status.nError != TAlgErrors::None && results.GetItemCount() > 0) abort();
    return results;
}

// In the first country, and then with the first street that is found there.
void TakeSteps(C3DFile& file, const vec2i& place, const char16_t* text, uint8_t choice) {
    using enum TSearchInput::EScenario;
    TSearchInput input{.type = TSearchInput::Step,
                       .text = text,
                       .absolutePlace = place,
                       .resultMask = choice & 2 ? TSearchInput::Pois : TSearchInput::Addresses,
                       .area = {},
                       .options = choice};
    const auto take = [&](uint16_t scenario) {
        input.scenario = scenario;
        return Search(file, input);
    };
    constexpr uint16_t kAddress = AddressMode | TextForPlaces | AllNames;
    take(TextForAreas);
    take(AddressMode | SubAreas | PlacesWithoutText);
    take(SubAreas | TextForPlaces);
    take(kAddress | AddressPlaces | AddressAreas | AreaPaths);
    CSearchResults streets = take(kAddress | AddressStreets);
    if (streets.GetItemCount() == 0) return;

    const TLocationData& street = streets.GetItems()[0];
    input.area.offset = street.linkOrArea;
    input.area.country = static_cast<uint32_t>(street.tileOrCountry);
    input.area.level = street.subCategory;
    input.absolutePlace = street.position;
    input.text = u"1\rWhitehall";
    take(HouseNumbers);
    take(kAddress | HouseNumbers);
    take(kAddress | Crossings);
}

void SearchAll(CQTMapLoader& map, uint8_t choice) {
    static constexpr const char16_t* kTexts[] = {
        u"10 Downing Street London",
        u"SW1A1AA",
        u"wh lo",
        u"hotel",
        u"Mall<ISO>GBR<\\ISO>",
        u"Mall United Kingdom",
        u"台灣臺北市中山區中山北路二段39號",
        u"Nanjing section 2 12",
        u"晶華",
        u"中山",
    };
    z48Platform::SetAppVariant(choice & 1 ? 0x600030 : 0x100010);
    CCategoryNames names;
    C3DFile file(map.GetMapId());
    file.Init(&map, &names);
    const vec2i london(-12760, 5150340), taipei(12152330, 2505430);
    const vec2i place = map.GetMapRect().Contains(london) ? london : taipei;
    // Without a rectangle, which would let the search fall back on the tiles.
    for (const char16_t* text : kTexts) {
        Search(file, {.order = static_cast<uint8_t>(choice >> 4 & 1),
                      .text = text,
                      .absolutePlace = place,
                      .maxDistance = 1000,
                      .options = choice});
    }
    Search(file, {.absolutePlace = place, .resultMask = TSearchInput::OnlyAreas});
    TakeSteps(file, place, place == london ? u"wh" : u"中山北路", choice);
}

}  // namespace

// The rest of the file stays as it is, and where it is. Its last byte chooses the options.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t, unsigned seed) {
    constexpr size_t kLocationTable = TContentHeader::kSize + 12, kCountriesEnd = TContentHeader::kSize + 24;
    if (size < kCountriesEnd + sizeof(uint32_t)) return size;
    const size_t begin = z48LoadUnaligned<uint32_t>(data + kLocationTable);
    const size_t end = z48LoadUnaligned<uint32_t>(data + kCountriesEnd);
    if (begin >= end || end > size) return size;
    // A small part at a time, since a byte that is put in or taken out moves all behind it.
    const size_t at = begin + seed % (end - begin), count = std::min<size_t>(end - at, 8);
    LLVMFuzzerMutate(data + at, count, count);
    if (seed % 16 == 0) data[size - 1] = static_cast<uint8_t>(seed >> 8);
    return size;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isReady = z48Platform::Init();
    if (!isReady) abort();
    if (size == 0) return 0;
    InstalledMap map({std::string(data, data + size - 1)});
    if (map.IsOpen()) SearchAll(map.reader, data[size - 1]);
    return 0;
}
