// Asks the store which installed items have newer versions, and counts them at the items and at the folders above them.
//
// Engine thread only.
#pragma once

#include "Engine/Extras/Store/ContentItems.h"
#include "Platform/Internet/WebRequest.h"

class CContentStoreSession;

class CContentStoreUpdates final : private IWebRequestOwner {
public:
    CContentStoreUpdates(CContentStoreSession& session, CContentItems& items);

    z48Api::EApiResult AsyncCheck(z48Api::IProgressListener* listener);
    z48Api::EApiResult Cancel(z48Api::IProgressListener* listener) { return m_request.Cancel(listener); }

private:
    int32_t OnReply(int32_t code, IWebReply* reply) override;

    CContentStoreSession& m_session;
    CContentItems& m_items;
    CContentItems::TUpdates m_installed;  // that were asked about
    z48PWebRequest m_request;
};
