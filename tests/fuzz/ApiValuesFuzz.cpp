/*
 * Reads a value from the input, writes it, reads that form back and writes it again, and aborts
 * unless both written forms agree byte for byte. The target picks one of seven kinds of value by
 * the first byte and gives the rest of the input to the Check of that kind.
 */
#include <algorithm>
#include <cstdlib>

#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/ContactInfoImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Platform/IO/MemStream.h"

namespace {

// What can be read and written has the same form from then on.
template <class T>
void Check(z48PBinMem& input) {
    T value, second;
    z48PBinMem form, again;
    // Input that is refused ends the check here; the rule binds what was read and written once.
    if (!value.ReadFromStream(input) || !value.WriteToStream(form)) return;
    form.SeekToBegin();
    if (!second.ReadFromStream(form) || !second.WriteToStream(again)) std::abort();
    const auto a = form.GetBytes(), b = again.GetBytes();
    if (!std::equal(a.begin(), a.end(), b.begin(), b.end())) std::abort();
}

}  // namespace

// The first byte chooses the kind of value.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace z48ApiImpl;
    static constexpr void (*kChecks[])(z48PBinMem&) = {
        Check<CAddressInfoImpl>,         Check<CContactInfoImpl>,      Check<CPolygonGeographicArea>,
        Check<CRectangleGeographicArea>, Check<CCircleGeographicArea>, Check<CQualifiedCoordinatesImpl>,
        Check<CTravelStatisticsImpl>,
    };
    if (size == 0) return 0;
    // The empty input has returned above, so size - 1 cannot wrap. A first byte of 9 gives 9 % 7 =
    // 2, the polygon.
    z48PBinMem input(data + 1, static_cast<uint32_t>(size - 1));
    kChecks[data[0] % std::size(kChecks)](input);
    return 0;
}
