// The stores of the user's landmarks, as one view of the map sees them. Engine thread only.
#pragma once

#include <compare>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/Route.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

namespace z48ApiImpl {
class CLandmarkImpl;
enum class ELandmarkFields : uint8_t;
}  // namespace z48ApiImpl

struct TLandmarkKey {
    int32_t id = -1;  // in a private store, whose landmarks have none, the place in its list
    int32_t storeId = -1;

    constexpr auto operator<=>(const TLandmarkKey&) const = default;
};

class ILandmarkSources {
public:
    using TDisplayMode = z48Api::ILandmarkDisplayCustomization::TDisplayMode;
    using TIds = z48std::vector<int32_t>;

    virtual const z48Api::ICategoryFilter& GetShown() const = 0;
    virtual TDisplayMode GetDisplayMode(int32_t storeId) const = 0;
    // Another one whenever what has been read may be out of date, or no longer to be shown.
    virtual uint32_t GetRevision() const = 0;

    // What is found is added to the ids. A store that isn't there, or whose landmarks others draw, has none.
    [[nodiscard]] virtual bool FindInEnvelope(int32_t storeId, const z48PEnvelopei& area, TIds& ids) = 0;
    [[nodiscard]] virtual bool GetCategories(const TLandmarkKey& key, TIds& ids) = 0;
    [[nodiscard]] virtual bool Read(const TLandmarkKey& key, z48ApiImpl::ELandmarkFields fields,
                                    z48ApiImpl::CLandmarkImpl& landmark) = 0;

protected:
    ~ILandmarkSources() = default;
};
