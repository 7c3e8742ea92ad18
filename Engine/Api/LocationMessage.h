// Places and routes as a short text that people can send each other.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class DM {
public:
    static constexpr int32_t kExtensionId = 20091209;

    virtual ~DM() = default;

    // One landmark makes a location, more make a route of at most five points.
    virtual EApiResult serialize(IString& text, const ILandmarkList& landmarks, const IString& routeName,
                                 const IString& providerName, const IString& extraInfo) = 0;
    // Makes a list for the caller, also when the text can't be read.
    virtual EApiResult deserialize(ILandmarkList*& landmarks, IString& routeName, IString& providerName,
                                   IString& extraInfo, const IString& text) = 0;

    // For trying out: a text in a file, with the result in words.
    virtual void deserializeFile(ILandmarkList& landmarks, IString& status, const IString& path) = 0;
    virtual bool writeTestFile(const IString& path, const ILandmarkList& landmarks) = 0;
};

}  // namespace z48Api
