/*
 * Asks the web location service for pages to show and passes on the commands that those pages send
 * back. SendRequest puts device, network and positions into the query of a URL and starts the web
 * request. OnReply reads the answer into m_items and hands the list to the listener, or an error
 * code instead. The query names the port of m_server, through which commands reach
 * OnServerRequest. A listener must therefore be set before a request can be sent, and only one
 * request runs at a time.
 */
#include "WebLBS/WLBS_Service.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/Network.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/Utils/WebServices.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Internet/FieldRecords.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Time/Time.h"

using namespace z48Api;

namespace {

// Gathers the fields of one record in m_item and adds it to the list when the record ends. A
// record without a type, or with type 0, or without a URL is skipped and is no failure; only an
// item that the list cannot take makes OnRecordEnd answer false.
class CItemReader final : public IFieldRecordHandler {
public:
    explicit CItemReader(IList<IWLBSItem>& items) : m_items(items) {}

    bool OnField(const char* name, const char* value) override {
        const std::string_view field = name, text = value;
        if (field == "type") m_item.type = z48Saturate<int32_t>(z48ParseInteger(text));
        if (field == "url") m_item.url.Text().AssignA(text);
        if (field == "flags") m_item.flags = static_cast<uint32_t>(z48ParseInteger(text));
        return true;
    }
    bool OnRecordEnd() override {
        const bool isWhole = m_item.type != 0 && m_item.url.GetLength() > 0;
        const bool isKept = !isWhole || m_items.Add(m_item) == KNoError;
        // Emptied for the next record, which would otherwise inherit the fields that it does not
        // name itself.
        m_item = {};
        return isKept;
    }

private:
    IList<IWLBSItem>& m_items;
    CWLBSItem m_item;
};

void AppendDevice(IServicesManager& engine, const ICommonSettings& settings, CQueryWriter& query) {
    const IServicesManager::TSdkVersion version = engine.GetSdkVersion();
    z48PAString number;
    number.Format("%i.%i.%s", version.major, version.minor, version.revision);
    query.Add("format", "m2");
    query.Add("devid", z48Platform::GetSystem()->GetApplicationId());
    query.AddHex("app_name", settings.GetApplicationName());
    query.Add("app_ver", number);
    query.Add("platform", "Android");
    query.Add("sdk_name", "Z48SDK_NewApi");
    query.Add("sdk_ver", z48PSystem::GetBuildTag());
    query.Add("app_var", z48Platform::GetAppVariant());
    query.Add("current_date_time", z48PTime::GetCurrentLocalTime().GetSeconds());
}

void AppendNetwork(const INetworkProvider& network, CQueryWriter& query) {
    query.Add("mcc_home", network.GetSimMobileCountryCode());
    query.Add("mcc_roaming", network.GetMobileCountryCode());
    query.AddHex("simop", network.GetSimOperator());
    query.AddHex("netname", network.GetNetworkOperator());
}

// "47.123456", or nothing for what is no angle.
z48PAString FormatAngle(double degrees) {
    z48PAString text;
    // Both bounds are excluded, so 180 itself gives an empty text, and so does NaN, which fails
    // both comparisons.
    if (degrees > -180 && degrees < 180) text.Format("%.6f", degrees);
    return text;
}

}  // namespace

// Without a valid position this is the plain URL. Otherwise latitude goes into x and longitude
// into y: "p?id=1" at 47.5, 8.25 becomes "p?id=1&x=47.500000&y=8.250000".
const IString& CWLBSItem::GetUrl(const ICoordinates* position) {
    if (!position || !position->IsValid()) return url;
    z48PWString& text = m_urlWithPosition.Text();
    text = url.Text();
    text.Append(u"&x=").AppendA(FormatAngle(position->GetLatitude()));
    text.Append(u"&y=").AppendA(FormatAngle(position->GetLongitude()));
    return m_urlWithPosition;
}

// The server goes first, so that no command of a page arrives any more. Cancel may still call the
// listener, which must therefore outlive the service or be withdrawn before.
CWLBSService::~CWLBSService() {
    m_server.reset();
    Cancel();
}

// Withdrawing the listener ends the server but not a running request, whose reply then reaches
// nobody. Another listener takes over the server that is there.
EApiResult CWLBSService::SetListener(IWLBSListener* listener) {
    m_listener = listener;
    if (!listener) {
        m_server.reset();
        return KNoError;
    }
    if (!m_server && !z48PTryStep([&] { m_server.reset(new CWLBSResponder(*this)); })) {
        m_listener = nullptr;
        return KOutOfMemory;
    }
    return m_server->Start() ? KNoError : KNotListening;
}

bool CWLBSService::SendRequest(const IString& manufacturer, const IString& model, const TScreenSize* screen,
                               const ICoordinates* position, const ICoordinates* lastPosition) {
    // The reply is read into m_items, which has room for one request only, hence the refusal while
    // one is running.
    if (!Z48_ASSERT_AS(!m_request.IsRunning(), "!m_bRequestInProgress") || !m_server) return false;
    const ICommonSettings* const settings = m_engine.GetCommonSettings();
    CApiPtr<ILanguage> language;
    if (!settings || settings->GetLanguage(language.Out()) || !language) return false;

    // Not before the checks above: a refused call leaves the items of the last reply as they were.
    // ReadItems only adds to the list.
    m_items.Clear();
    constexpr bool kIsMain = z48GetVersionVariant() != 0;
    z48PAString url = MakeServiceUrl(m_engine, kIsMain ? "web_lbs/index.php?controller=get&action=index&ver=1"
                                                       : "lbs/web_lbs/index.php?controller=get&action=index&ver=1");
    CQueryWriter query(url);
    AppendDevice(m_engine, *settings, query);
    if (manufacturer.GetLength() > 0) query.AddHex("device_manufacturer", manufacturer);
    if (model.GetLength() > 0) query.AddHex("device_model", model);
    if (const INetworkProvider* const network = settings->GetNetworkProvider()) AppendNetwork(*network, query);
    query.Add("port", m_server->GetPort());
    if (screen) {
        z48PAString size;
        size.Format("%d,%d", screen->width, screen->height);
        query.Add("screen_size", size);
    }
    query.Add("current_position", position);
    query.Add("last_position", lastPosition);
    query.AddHex("language", z48PATextRef(language->ToTextA()));
    // True means only that the request is under way; its outcome comes through OnReply, which
    // relies on the reply being a CTextReply.
    return m_request.Start(url, "", std::make_unique<CTextReply>(), nullptr) == KNoError;
}

// Answers false and tells nobody when nothing is running, so the destructor can call it in any
// case.
bool CWLBSService::Cancel() {
    if (!m_request.IsRunning()) return false;
    m_request.Drop();
    if (m_listener) m_listener->OnError(KCancelled);
    return true;
}

int32_t CWLBSService::OnReply(int32_t code, IWebReply* reply) {
    // The reply is touched only after a success. A text that cannot be read turns the success into
    // KNotAvailable.
    if (code == KNoError && !ReadItems(static_cast<CTextReply*>(reply)->GetText())) code = KNotAvailable;
    if (!m_listener) return code;
    if (code) {
        m_listener->OnError(code);
    } else {
        m_listener->OnResult(m_items);
    }
    return code;
}

// A text ends at its first zero.
bool CWLBSService::ReadItems(const z48PAString& text) {
    CItemReader reader(m_items);
    const bool isRead = ParseTabSeparatedRecords(text.c_str(), reader);
    // The listener gets all items or none, never the first part of a list that broke off.
    if (!isRead) m_items.Clear();
    return isRead;
}

// With any command the listener may go.
void CWLBSService::OnServerRequest(const TWLBSParameters& parameters) {
    using ECommand = IWLBSListener::ECommand;
    // The responder hands over a list that it has already taken out of its members, so the loop
    // can go on when a command makes the listener withdraw and m_server is destroyed. For the same
    // reason m_listener is looked at anew for each parameter.
    for (const TWLBSParameter& parameter : parameters) {
        if (parameter.name != u"command" || !m_listener) continue;
        if (parameter.value == u"Close") {
            m_listener->OnCommand(ECommand::Close);
        } else if (parameter.value == u"Synckeys") {
            m_listener->OnCommand(ECommand::Synckeys);
        }
    }
}
