// The client of the web location service: registers the phone there, which answers with pages to show, and takes the
// commands of those pages. See WLBSResponder.h for their way back.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/WebLocation.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Platform/Internet/WebRequest.h"
#include "Platform/Text/StringImpl.h"
#include "WebLBS/WLBSResponder.h"

namespace z48Api {
class IServicesManager;
}

class CWLBSItem final : public z48Api::IWLBSItem {
public:
    int32_t GetType() const override { return type; }
    // With a position, valid until the next call.
    const z48Api::IString& GetUrl(const z48Api::ICoordinates* position) override;
    bool HasFlag(int32_t bit) const override { return bit >= 0 && bit < 32 && (flags >> bit & 1); }

    int32_t type = 0;
    z48ApiImpl::CStringImpl url;
    uint32_t flags = 0;

private:
    z48ApiImpl::CStringImpl m_urlWithPosition;
};

class CWLBSService final : public z48PHeapObject,
                           public z48Api::IWLBSService,
                           private IWLBSRequestListener,
                           private IWebRequestOwner {
    using IWLBSListener = z48Api::IWLBSListener;

public:
    explicit CWLBSService(z48Api::IServicesManager& engine) : m_engine(engine) {}
    // The listener of a request that runs hears that it was cancelled.
    ~CWLBSService() override;

    // KNotListening when this device refuses its pages a way to the engine, or when they have one already. The listener
    // counts all the same.
    z48Api::EApiResult SetListener(IWLBSListener* listener) override;
    IWLBSListener* GetListener() const override { return m_listener; }

    // False without a listener, who is the one to be told.
    bool SendRequest(const z48Api::IString& manufacturer, const z48Api::IString& model,
                     const z48Api::TScreenSize* screen, const z48Api::ICoordinates* position,
                     const z48Api::ICoordinates* lastPosition) override;
    // The listener is told before this returns.
    bool Cancel() override;

private:
    void OnServerRequest(const TWLBSParameters& parameters) override;
    int32_t OnReply(int32_t code, IWebReply* reply) override;
    bool ReadItems(const z48PAString& text);

    z48Api::IServicesManager& m_engine;
    IWLBSListener* m_listener = nullptr;
    std::unique_ptr<CWLBSResponder> m_server;  // while there is a listener
    z48ApiImpl::CListImpl<z48Api::IWLBSItem, CWLBSItem> m_items;
    z48PWebRequest m_request{*this, 250};
};
