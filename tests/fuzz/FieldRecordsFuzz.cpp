// Places and pages, as the engine maker's web services answer them.
#include "Engine/GoogleSearch/GoogleLocalSearch.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CLocalSearchResultSet places;
    places.Read(z48PAString(z48PATextRef(reinterpret_cast<const char*>(data), size)));
    z48ApiImpl::CLandmarkImpl place;
    for (int32_t i = 0; places.FillResult(i, place, ISearchResultSource::kAllFields); ++i) place.GetMapPosition();
    return 0;
}
