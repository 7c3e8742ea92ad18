#include "Engine/ApiImpl/ServicesEndpointImpl.h"

namespace z48ApiImpl {
namespace {

// Used until the host names its own. Names below "example" never lead anywhere.
constexpr char16_t kServerHost[] = u"maps.zorva48.example";
constexpr char16_t kServicesHost[] = u"services.zorva48.example";
constexpr char16_t kServerPort[] = u"443";

}  // namespace

CServicesEndpointImpl::CServicesEndpointImpl() {
    SetServerAddress(nullptr, false);
    SetServicesHost(nullptr);
}

void CServicesEndpointImpl::SetServerAddress(const z48Api::IString* address, bool isExplicit) {
    const bool isGiven = address && address->GetLength() > 0;
    z48PWString text(isGiven ? address->GetData() : kServerHost);
    if (text.FindChar(u':') < 0) text.Append(u":").Append(kServerPort);
    m_serverAddress = CStringImpl(text);
    m_isExplicit = isGiven && isExplicit;
}

void CServicesEndpointImpl::SetServicesHost(const z48Api::IString* host) {
    const z48PWTextRef name = host && host->GetLength() > 0 ? host->GetData() : kServicesHost;
    m_servicesHost = CStringImpl(name);
    const z48PAString narrow(name);
    m_servicesUrl.Format("http://%s/zv48_services/rsrv.php", narrow.c_str());
    m_httpsServicesUrl.Format("https://%s/zv48_services/rsrv.php", narrow.c_str());
}

}  // namespace z48ApiImpl
