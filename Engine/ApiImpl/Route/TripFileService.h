// Lists of places as trip files, wherever the host keeps them.
#pragma once

#include "Engine/Api/RoutesFolder.h"
#include "Platform/Text/DString.h"

class IWaypointsEng;

namespace z48ApiImpl {

// Has no state: each call builds a trip of its own, and nothing is kept between calls.
class CTripFileService final : public z48Api::ITripFileService, public z48PHeapObject {
public:
    z48Api::EApiResult Load(z48Api::ILandmarkList& waypoints, const z48Api::IString& path) override;
    z48Api::EApiResult Load(z48Api::ILandmarkList*& waypoints, const z48Api::IString& path) override;
    z48Api::EApiResult Save(const z48Api::IString& path, const z48Api::ILandmarkList& waypoints,
                            bool overwrite) override;
};

// For callers that hold a trip already. KAlreadyExists stands for the save's Exists result; other
// failures give the platform's last error.
z48Api::EApiResult SaveTrip(const IWaypointsEng& trip, z48PWTextRef path, bool overwrite);

}  // namespace z48ApiImpl
