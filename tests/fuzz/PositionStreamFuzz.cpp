// Damaged tracks. Their positions go the way of a phone's, and tracks grow at their end as others do.
#include <cstdlib>

#include "Engine/ApiImpl/Position/TimeIntervalImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "tests/fuzz/MemoryFile.h"
#include "tests/support/TestPositions.h"

namespace {

// Stands at the end of the way a position takes through CGpsSys, and checks what arrives there.
class Guidance final : public IGpsGuidance {
public:
    const Z48::TAdvancedLocation* GetSimulatedLocation() const override { return nullptr; }
    void GpsDataUpdated(const Z48::TAdvancedLocation& fix, bool) override {
        // Written as a negated "less than", so that NaN aborts too: it compares false with
        // anything. A fix that is not valid may hold any numbers.
        if (fix.isValid && !(std::abs(fix.latitude) < 91 && std::abs(fix.longitude) < 181)) std::abort();
    }
    void ResetFromGps() override {}
    void ClearVehiclePosition() override {}
    void SetGpsSourceKind(int32_t) override {}
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const MemoryFile file(data, size);
    z48ApiImpl::CPositionStream track;
    if (track.Open(z48PWString(file.Path().c_str())) != z48Api::KNoError) return 0;

    // Guidance and source are declared before gps, which is given their addresses, so they outlive
    // it.
    Guidance guidance;
    TestPositionSource source;
    CGpsSys gps;
    gps.SetGuidance(&guidance);
    gps.SetPositionSource(&source);
    for (int32_t i = 0; i < track.GetCount(); ++i) {
        const z48Api::IPosition* position = track.GetPosition(i);
        // Each index below the count has to give a position, even if that one is not valid.
        if (!position) std::abort();
        source.position = static_cast<const z48ApiImpl::CPositionImpl&>(*position);
        gps.ProcessFix(false, i % 2 == 0);
    }

    z48std::vector<vec2i> points;
    for (int32_t chunk = 0; chunk < track.GetChunkCount(); ++chunk) {
        const recti* box = track.GetChunkBox(chunk);
        if (!box || !track.GetChunkPoints(chunk, points, chunk % 2 == 0)) std::abort();
        for (const vec2i& point : points) {
            // The borders belong to the box, so a point right on one is fine.
            if (point.x < box->minX || point.x > box->maxX || point.y < box->minY || point.y > box->maxY) std::abort();
        }
    }
    z48ApiImpl::CTimeIntervalImpl replay(track);
    // Start may refuse the track, but once it accepts, the first update has to work.
    if (replay.Start(nullptr) == z48Api::KNoError && !replay.Update()) std::abort();

    // The old count is also the index of the position that is appended, which has to be valid
    // whatever came before it.
    const int32_t count = track.GetCount();
    if (track.Append(MakePosition(46.86, 7.2)) != z48Api::KNoError || track.GetCount() != count + 1) std::abort();
    if (!track.GetPosition(count)->IsValid()) std::abort();
    return 0;
}
