// Places and pages, as the engine maker's web services answer them.
#include "Engine/GoogleSearch/GoogleLocalSearch.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CLocalSearchResultSet places;
    places.Read(z48PAString(z48PATextRef(reinterpret_cast<const char*>(data), size)));
    for (int32_t i = 0; i < places.GetCount(); ++i) places.GetResult(i)->GetMapPosition();
    return 0;
}
