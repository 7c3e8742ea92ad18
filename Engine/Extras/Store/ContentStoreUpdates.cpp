#include "Engine/Extras/Store/ContentStoreUpdates.h"

#include "Engine/Extras/OnlineEngine.h"
#include "Engine/Extras/Store/CatalogReply.h"
#include "Engine/Extras/Store/ContentStoreSession.h"
#include "Engine/Extras/StoreParams.h"

using namespace z48Api;

namespace {

constexpr uint32_t kUpdatesReportEveryMs = 200;

struct TVersionRecord {
    int32_t id = 0;
    int32_t major = 0;
    int32_t minor = 0;
    z48std::vector<int32_t> parents;
};

// "40:3:1;41:3:1": what stands behind the ids tells nothing here, but must be there.
z48std::vector<int32_t> ReadParents(z48PATextRef text) {
    constexpr size_t kFields = 3;
    z48std::vector<int32_t> parents;
    z48std::deque<z48PAString> pieces;
    z48PAString(text).Split(&pieces, ";", true);
    for (const z48PAString& piece : pieces) {
        z48std::deque<z48PAString> fields;
        piece.Split(&fields, ":", false);
        if (fields.size() == kFields) parents.push_back(fields.front().ToInt());
    }
    return parents;
}

class CUpdatesReply final : public CLineReply {
public:
    const z48std::vector<TVersionRecord>& GetRecords() const { return m_records; }

private:
    int32_t ReadLine(std::string_view line) override {
        z48PStringMap pairs;
        ParseKeyValueText(pairs, line);
        for (const char* key : {"parents_shop_id", "major", "minor", "id"}) {
            if (pairs.find(key) == pairs.end()) return httpSuccess;
        }
        m_records.push_back({pairs["id"].ToInt(), pairs["major"].ToInt(), pairs["minor"].ToInt(),
                             ReadParents(pairs["parents_shop_id"])});
        return httpSuccess;
    }

    z48std::vector<TVersionRecord> m_records;
};

}  // namespace

CContentStoreUpdates::CContentStoreUpdates(CContentStoreSession& session, CContentItems& items)
    : m_session(session), m_items(items), m_request(*this, kUpdatesReportEveryMs) {}

EApiResult CContentStoreUpdates::AsyncCheck(IProgressListener* listener) {
    if (!m_session.IsOpen()) return KSessionClosed;
    if (!listener) return KBadArgument;
    if (m_request.IsRunning()) return KInUse;
    m_items.ClearUpdateCounts();
    m_installed = m_items.GetInstalledVersions();
    if (m_installed.empty()) {
        listener->NotifyStart(false);
        listener->NotifyComplete(KNoError, nullptr);
        return KNoError;
    }
    z48PAString request;
    request.Format("GUIDS sid=%s ids=", m_session.GetSessionId().c_str());
    const char* separator = "";
    for (const auto& [id, update] : m_installed) {
        z48PAString number;
        number.Format("%s%d", std::exchange(separator, ";"), id);
        request.Append(number);
    }
    AppendMapVersions(m_session.GetEngine(), request);
    std::unique_ptr<IWebReply> reply(new CUpdatesReply);
    return m_request.Start(m_session.GetEngine().GetServicesUrl(), request, std::move(reply), listener);
}

// What arrived before a failure counts, too.
int32_t CContentStoreUpdates::OnReply(int32_t code, IWebReply* reply) {
    CContentItems::TUpdates updates = std::move(m_installed);
    CContentItems::TUpdates newer;
    m_installed.clear();
    for (const TVersionRecord& record : static_cast<CUpdatesReply*>(reply)->GetRecords()) {
        const auto installed = updates.find(record.id);
        if (installed == updates.end()) continue;
        const TVersion version = installed->second.version;
        if (std::pair(record.major, record.minor) <= std::pair<int32_t, int32_t>(version.major, version.minor)) {
            updates.erase(installed);
            continue;
        }
        ++newer[record.id].count;
        for (const int32_t parent : record.parents) ++newer[parent].count;
    }
    m_items.AddUpdateCounts(newer);
    return code;
}
