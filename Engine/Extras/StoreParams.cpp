#include "Engine/Extras/StoreParams.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Network.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LanguageImpl.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/System.h"
#include "Platform/Text/TextCodec.h"

namespace {

constexpr int32_t kShop = 9;
constexpr int32_t kProtocolVersion = 3;
// The versions of each type of content that this engine reads: type, oldest, newest.
constexpr char kSupportedContent[] =
    "2:1:4;4:2:2;5:6:7;7:1:1;8:1:1;9:1:2;10:6:6;11:7:7;12:1:2;13:1:1;14:1:1;15:4:5;18:3:3;19:2:2;23:1:1;";

// Of the host; written while no session is open.
int32_t customValue = 0;

class CParamWriter {
public:
    explicit CParamWriter(z48PAString& request) : m_request(request) {}

    void Plain(const char* key, z48PATextRef value) { m_request.Append(" ").Append(key).Append("=").Append(value); }
    void Number(const char* key, int64_t value) {
        z48PAString text;
        text.Format("%lld", static_cast<long long>(value));
        Plain(key, text);
    }
    void Text(const char* key, z48PATextRef value) { Plain(key, BytesToHexString(value)); }
    void Text(const char* key, const z48Api::IString& value) { Text(key, z48PAString(z48ApiImpl::TextOf(value))); }

private:
    z48PAString& m_request;
};

z48PAString GetLanguageText() {
    const CStringResourceManager* const strings = z48GetStringResourceManager();
    z48ApiImpl::CLanguageImpl language;
    if (strings) language.SetParts(strings->GetCurrentLanguage().code);
    return language.ToTextA();
}

z48PAString GetMapVersions(const IOnlineEngine& engine) {
    z48PAString versions;
    if (const CInstalledMapsList* const maps = engine.GetInstalledMaps()) maps->GetInstalledMapVersions(versions);
    return versions;
}

}  // namespace

void AppendCommonParams(const IOnlineEngine& engine, z48PAString& request) {
    const z48Api::ICommonSettings& settings = engine.GetSettings();
    const z48Api::INetworkProvider* const network = settings.GetNetworkProvider();
    z48PAString version;
    version.Format("%i.%i.%s", z48GetVersionMajor(), z48GetVersionMinor(), z48PSystem::GetBuildTag());

    CParamWriter params(request);
    params.Number("shop", kShop);
    params.Text("lang", GetLanguageText());
    params.Number("kver", kProtocolVersion);
    params.Plain("sup_ver", kSupportedContent);
    params.Text("devid", z48Platform::GetSystem()->GetApplicationId());
    if (network) {
        params.Text("simop", network->GetSimOperator());
        params.Text("netname", network->GetNetworkOperator());
    } else {
        params.Text("simop", "000000");
        params.Text("netname", "Unknown");
    }
    params.Text("app_name", settings.GetApplicationName());
    params.Text("app_ver", version);
    params.Number("app_var", z48Platform::GetAppVariant());
    params.Text("sdk_name", "Z48SDK_NewApi");
    params.Plain("sdk_ver", z48PSystem::GetBuildTag());
    params.Text("sdk_client", z48Platform::GetEdition().storeName);
    params.Text("platform", "Android");
    params.Plain("av_map_ver", GetMapVersions(engine));
    if (network) {
        params.Number("mcc_home", network->GetSimMobileCountryCode());
        params.Number("mcc_roaming", network->GetMobileCountryCode());
    }
    if (customValue != 0) params.Number("custom", customValue);
}

void AppendMapVersions(const IOnlineEngine& engine, z48PAString& request) {
    const z48PAString versions = GetMapVersions(engine);
    CParamWriter(request).Plain("av_map_ver", versions.IsEmpty() ? z48PATextRef("0") : versions);
}

void SetCustomStoreValue(int32_t value) {
    customValue = value;
}
