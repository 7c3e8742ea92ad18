// The web location service: the phone registers there and gets pages to show, which can talk back to the engine.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IWLBSItem {
public:
    virtual ~IWLBSItem() = default;
    virtual int32_t GetType() const = 0;
    // Null, or a position that the page is to know.
    virtual const IString& GetUrl(const ICoordinates* position) = 0;
    virtual bool HasFlag(int32_t bit) const = 0;
};

class IWLBSListener {
public:
    enum class ECommand : int32_t { Synckeys = 2, Close = 3 };

    virtual ~IWLBSListener() = default;
    virtual void OnCommand(ECommand command) = 0;
    virtual void OnResult(IList<IWLBSItem>& items) = 0;
    virtual void OnError(int32_t code) = 0;
};

class IWLBSService {
public:
    static constexpr int32_t kExtensionId = 20100720;

    virtual ~IWLBSService() = default;
    // Commands of the pages are taken while there is a listener.
    virtual EApiResult SetListener(IWLBSListener* listener) = 0;
    virtual IWLBSListener* GetListener() const = 0;

    // What is null is not told.
    virtual bool SendRequest(const IString& manufacturer, const IString& model, const TScreenSize* screen,
                             const ICoordinates* position, const ICoordinates* lastPosition) = 0;
    virtual bool Cancel() = 0;
};

}  // namespace z48Api
