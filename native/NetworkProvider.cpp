/*
 * Tells one listener whether the device is online. Connect asks the platform once and reports the
 * answer, while NotifyConnectivityChange passes on changes that its caller has noticed. Both need
 * SetListener first; without a listener they only log, and Connect also returns an error.
 */
#include "native/NetworkProvider.h"

#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Util.h"

using namespace z48Api;
using Velmor::CLogTick;

// Null is logged but stored all the same, which detaches the former listener.
void NetworkProvider::SetListener(INetworkListener* listener) {
    const CLogTick log("NetworkProvider::SetListener");
    if (!listener) BRIDGE_LOG("listener is null");
    m_pNetworkListener = listener;
}

EApiResult NetworkProvider::Connect() {
    const CLogTick log("NetworkProvider::Connect");
    if (!m_pNetworkListener) {
        BRIDGE_LOG("m_pNetworkListener is null");
        return KNotAttached;
    }
    const EApiResult result = Util::IsConnectionAvailable() ? KNoError : KNoConnectivity;
    BRIDGE_LOG("connectivity %s", result == KNoError ? "available" : "is not available");
    // The listener hears the result before Connect returns it, so its callback runs inside this
    // call.
    m_pNetworkListener->OnConnectionRequestCompleted(result);
    return result;
}

EApiResult NetworkProvider::Disconnect() {
    const CLogTick log("NetworkProvider::Disconnect");
    return KNoError;
}

bool NetworkProvider::AccessPointsAvailable() {
    const CLogTick log("NetworkProvider::AccessPointsAvailable");
    return true;
}

void NetworkProvider::NotifyConnectivityChange(bool isAvailable) const {
    BRIDGE_LOG("isConnectionAvailable:%d", isAvailable);
    if (!m_pNetworkListener) {
        BRIDGE_LOG("m_pNetworkListener is null");
    } else if (isAvailable) {
        // A regained connection arrives as a completed request, even if Connect was not called; a
        // loss takes the other callback.
        m_pNetworkListener->OnConnectionRequestCompleted(KNoError);
    } else {
        m_pNetworkListener->OnNetworkFailed(KNetworkLost);
    }
}
