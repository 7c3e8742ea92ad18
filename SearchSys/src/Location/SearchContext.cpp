/*
 * Ties one search to its request, map and outcome, and turns what goes wrong into an error that
 * the status keeps. AddItem and SelectFile report through Fail, whereas LoadFiles leaves that to
 * its caller. The rest works out what area a search covers and converts between map units, the
 * measuring plane and metres. IsOutsideLocationsArea judges the files listed at that moment, so
 * LoadFiles comes first.
 */
#include "SearchSys/src/Location/SearchContext.h"

#include "Platform/Core/Exception.h"
#include "Platform/Core/Numbers.h"

CSearchContext::CSearchContext(TSearchInput& request, TSearchStatus& outcome, CSearchResults& found, C3DFile& file,
                               CSearchPatterns& textPatterns, IProgress* sink)
    : input(request),
      status(outcome),
      results(found),
      map(file),
      reader(*file.GetReader()),
      files(*reader.GetLocationFiles()),
      patterns(textPatterns),
      progress(sink),
      edition(z48Platform::GetEdition()) {}

// If memory runs out after a cancel, the status says SearchCancelled and not NoMemoryForSearch.
bool CSearchContext::Fail(TAlgErrors error) {
    status.nError = error;
    if (status.bCancel) status.nError = TAlgErrors::SearchCancelled;
    Z48_RAISE(excExternal, 0);
    return false;
}

// A limit noted earlier survives: after TooManyFound, a call with false gives NoneOfTooMany, and a
// later one with true gives TooManyFound again.
void CSearchContext::SetHint(bool hasFound) {
    using enum TAlgErrors;
    const bool isLimited = status.nHint == TooManyFound || status.nHint == NoneOfTooMany;
    status.nHint = hasFound ? (isLimited ? TooManyFound : Found) : (isLimited ? NoneOfTooMany : NoneFound);
}

bool CSearchContext::AddItem(const TLocationData& item) {
    return results.AddItem(item) || Fail(TAlgErrors::NoMemoryForSearch);
}

bool CSearchContext::LoadFiles(int32_t countryId) {
    return files.Load(countryId, IsPlaceSet(input.absolutePlace) ? &input.absolutePlace : nullptr);
}

bool CSearchContext::SelectFile(int32_t index) {
    return files.Select(index) || Fail(TAlgErrors::SearchFailed);
}

bool CSearchContext::GetSearchRect(recti& rect) const {
    rect = {};
    const vec2i size = map.GetFrame().GetSize();
    const auto clamp = [&](const vec2d& place) {
        return vec2i(std::max(std::min(z48Round<int32_t>(place.x), size.x), 0),
                     std::max(std::min(z48Round<int32_t>(place.y), size.y), 0));
    };
    // A rectangle wholly off the map still answers true, but both corners land on the same edge:
    // on a map 1000 wide, 1200 to 1500 becomes 1000 to 1000. Callers check for that.
    if (!input.rect.IsDegenerate()) {
        rect = {clamp(vec2d(input.rect.GetMin())), clamp(vec2d(input.rect.GetMax()))};
        return true;
    }
    if (!IsPlaceSet(input.place)) return false;
    const CWGS84Utils& distances = map.GetDistances();
    const vec2d centre = distances.ConvertMapToMeters(vec2d(input.place));
    // The square is laid out in the plane, where lengths are even; with a factor of 0.8, the
    // 100000 metres are 125000 units to each side.
    const double half = FromMetres(kMaxPoiDistance);
    rect = {clamp(distances.ConvertMetersToMap(centre - half)), clamp(distances.ConvertMetersToMap(centre + half))};
    return true;
}

bool CSearchContext::IsOutsideLocationsArea() const {
    recti rect;
    if (input.absolutePlace.x == INT32_MAX || !GetSearchRect(rect) || rect.IsDegenerate()) return false;
    // A rectangle that reaches to the edge of a file has not left it.
    rect = map.ToAbsolute(rect);
    return !files.IsInsideLocationsArea({rect.GetMin(), rect.GetMax() - 1});
}

int32_t CSearchContext::GetDistanceM(const vec2i& place) const {
    return IsPlaceSet(input.absolutePlace) ? CWGS84Utils::GetExactDistM(input.absolutePlace, place) : INT32_MAX;
}

// With a factor of 0.8, a length of 1000 is 800 metres, and FromMetres(800) gives 1000 back. Only
// this direction caps results too large for the type.
int32_t CSearchContext::ToMetres(int32_t length) const {
    return z48Saturate<int32_t>(length * map.GetDistances().GetDistanceFactor());
}

int32_t CSearchContext::FromMetres(int32_t metres) const {
    return z48Round<int32_t>(metres / map.GetDistances().GetDistanceFactor());
}
