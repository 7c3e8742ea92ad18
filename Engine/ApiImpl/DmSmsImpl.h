// Places and routes as text messages. Each item has a line:
//
//     a location   "@Z48L1" and a checksum of two digits; name, provider, "52.52N 13.4E", description, street, postal
//                  code, city, two telephone numbers, web address; extra information, if any
//     a route      "@Z48R1" and the checksum; name, provider; label and coordinates of two to five points; extra
//                  information, if any, which is read only behind fewer than five points
#pragma once

#include "Engine/Api/LocationMessage.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48ApiImpl {

// Has no state.
class CDmSmsImpl final : public z48Api::DM, public z48PHeapObject {
    using ILandmarkList = z48Api::ILandmarkList;
    using IString = z48Api::IString;

public:
    z48Api::EApiResult serialize(IString& text, const ILandmarkList& landmarks, const IString& routeName,
                                 const IString& providerName, const IString& extraInfo) override;
    z48Api::EApiResult deserialize(ILandmarkList*& landmarks, IString& routeName, IString& providerName,
                                   IString& extraInfo, const IString& text) override;

    void deserializeFile(ILandmarkList& landmarks, IString& status, const IString& path) override;
    bool writeTestFile(const IString& path, const ILandmarkList& landmarks) override;
};

}  // namespace z48ApiImpl
