#include "Engine/Extras/Store/ContentStoreSession.h"

#include <utility>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/Store/ContentStoreUpdates.h"
#include "Engine/Extras/StoreParams.h"
#include "Engine/StringRes/StringResourceManager.h"

using namespace z48Api;

namespace {

constexpr uint32_t kOpeningReportEveryMs = 200;

// Names the session and the levels of the catalogue that are still right, which are read here and now.
class CSetupReply final : public z48PHeapObject, public IWebReply {
public:
    explicit CSetupReply(CLevelFiles files) : m_files(std::move(files)) {}

    int32_t Begin(const HttpHeaderParser& headers) override { return m_text.Begin(headers); }
    int32_t Read(std::string_view bytes) override { return m_text.Read(bytes); }
    int32_t End() override {
        if (m_text.GetSession().IsEmpty()) return httpRefused;
        m_levels = m_files.LoadCachedLevels(m_text.GetText());
        return httpSuccess;
    }

    const z48PAString& GetSession() const { return m_text.GetSession(); }
    z48std::vector<TLevel>& GetLevels() { return m_levels; }

private:
    CLevelFiles m_files;
    CTextReply m_text;
    z48std::vector<TLevel> m_levels;
};

z48PAString GetLanguageLetters() {
    const CStringResourceManager* const strings = z48GetStringResourceManager();
    const int32_t letters = strings ? strings->GetCurrentLanguage().code.language : 0;
    return {reinterpret_cast<const char*>(&letters), 3};
}

}  // namespace

CContentStoreSession::CContentStoreSession(IContentOwner& owner)
    : m_owner(owner),
      m_items(owner),
      m_catalog(*this, m_items),
      m_request(*this, kOpeningReportEveryMs, z48PWebRequest::EReport::StartOnly) {}

CContentStoreSession::~CContentStoreSession() = default;

// What the store has told of installed items earlier is known again.
void CContentStoreSession::Init() {
    z48std::vector<TLevel> levels = GetLevelFiles().LoadAllLevels();
    m_catalog.TakeLevels(levels);
    m_items.ScanInstalledContent();
    m_catalog.Reset();
}

CLevelFiles CContentStoreSession::GetLevelFiles() const {
    return {GetTargetFolder(ContentFolder::kTemporary, GetEngine().GetSavePolicy()), GetLanguageLetters()};
}

// --- Opening and closing

EApiResult CContentStoreSession::AsyncOpenContentStore(IProgressListener* listener) {
    if (m_request.IsRunning()) return KInUse;
    if (m_isOpen) CloseContentStore();
    const ICommonSettings& settings = GetEngine().GetSettings();
    if (settings.GetConnectTimeout() > 0) m_request.SetConnectTimeout(settings.GetConnectTimeout());
    if (settings.GetTimeout() > 0) m_request.SetTimeout(settings.GetTimeout());

    const CLevelFiles files = GetLevelFiles();
    z48PAString request("SETUP ");
    AppendCommonParams(GetEngine(), request);
    AppendMapVersions(GetEngine(), request);
    files.AppendCatalogParams(request);
    std::unique_ptr<IWebReply> reply(new CSetupReply(files));
    return m_request.Start(GetEngine().GetServicesUrl(), request, std::move(reply), listener);
}

int32_t CContentStoreSession::OnReply(int32_t code, IWebReply* reply) {
    if (code != KNoError) return code;
    auto& setup = *static_cast<CSetupReply*>(reply);
    m_isOpen = true;
    m_id = setup.GetSession();
    m_catalog.TakeLevels(setup.GetLevels());
    return code;
}

EApiResult CContentStoreSession::CloseContentStore() {
    if (!m_isOpen && !m_request.IsRunning()) return KNoError;
    m_request.Drop();
    m_isOpen = false;
    m_catalog.Reset();
    return KNoError;
}

// --- Items

EApiResult CContentStoreSession::AsyncGetContentStoreItem(IContentStoreItem*& item, int64_t id,
                                                          IProgressListener* listener) {
    return m_catalog.AsyncGetItemDetails(item, id, listener);
}

EApiResult CContentStoreSession::CancelGetContentStoreItem(IProgressListener* listener) {
    return m_catalog.CancelOpenCatalog(listener);
}

CContentStoreItem* CContentStoreSession::GetDetailedItem(int64_t id) {
    CContentStoreItem* const item = m_items.GetItemByKey(id);
    return item && item->IsFromRecord() ? item : nullptr;
}

// --- Updates

EApiResult CContentStoreSession::AsyncCheckUpdates(IProgressListener* listener) {
    if (!m_isOpen) return KSessionClosed;
    if (!m_updates) m_updates = std::make_unique<CContentStoreUpdates>(*this, m_items);
    return m_updates->AsyncCheck(listener);
}

EApiResult CContentStoreSession::CancelCheckUpdates(IProgressListener* listener) {
    return m_updates ? m_updates->Cancel(listener) : KNotFound;
}

EApiResult CContentStoreSession::SetCustom(int32_t value) {
    if (m_isOpen) return KInUse;
    SetCustomStoreValue(value);
    return KNoError;
}
