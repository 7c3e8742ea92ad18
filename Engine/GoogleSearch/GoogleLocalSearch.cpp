/*
 * Sends a text query with position, radius and limit to the local search service and turns the
 * reply into landmarks. A search goes from AsyncSearchAround or AsyncSearchText through Send to
 * m_request and comes back in OnReply, where the result set reads the text with CPlaceReader.
 * Whether it ends by a reply, a failed start or Cancel, it passes through Finish, which tells the
 * listener. Only one request runs at a time.
 */
#include "Engine/GoogleSearch/GoogleLocalSearch.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Utils/WebServices.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Internet/FieldRecords.h"
#include "Platform/Text/NumberText.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// One landmark is filled field by field and reused for the next record, so OnRecordEnd has to
// clear it, or a missing city would be taken over from the place before.
class CPlaceReader final : public IFieldRecordHandler {
public:
    explicit CPlaceReader(z48std::vector<CLandmarkImpl>& places) : m_places(places) {}

    bool OnField(const char* name, const char* value) override {
        const std::string_view field = name, text = value;
        CCoordinatesImpl& position = m_place.GetQualifiedCoordinates().GetCoordinates();
        if (field == "lat") position.SetLatitude(z48ParseDouble(text));
        if (field == "lng") position.SetLongitude(z48ParseDouble(text));
        if (field == "title") m_place.SetName(ToText(text));
        if (field == "street_address") m_place.GetAddressInfo().SetField(ToText(text), IAddressInfo::Street);
        if (field == "city") m_place.GetAddressInfo().SetField(ToText(text), IAddressInfo::City);
        if (field == "country") m_place.GetAddressInfo().SetField(ToText(text), IAddressInfo::Country);
        return true;
    }
    bool OnRecordEnd() override {
        if (m_place.GetQualifiedCoordinates().GetCoordinates().IsValid()) {
            m_place.SetIcon(IconImpl(CLandmarkImpl::kDefaultIcon));
            m_places.push_back(m_place);
        }
        m_place.Clear();
        return true;
    }

private:
    static z48PWString ToText(z48PATextRef utf8) { return z48PWString(utf8); }

    z48std::vector<CLandmarkImpl>& m_places;
    CLandmarkImpl m_place;
};

// Takes what Start returns in Send as well as the code in OnReply, which can be one of the
// engine's own, such as KFailed. Trouble with files or storage counts as a missing connection, and
// codes not listed become SearchFailed.
TAlgErrors ToSearchError(int32_t code) {
    switch (code) {
        case httpSuccess:
            return TAlgErrors::None;
        case httpTimeout:
            return TAlgErrors::TimedOut;
        case httpOutOfMemory:
            return TAlgErrors::NoMemoryForSearch;
        case httpHostNotFound:
        case httpProxyNotFound:
        case httpConnectFailed:
        case httpSendFailed:
        case httpReceiveFailed:
        case httpFileError:
        case httpStorageFull:
        case httpSocketNotReady:
        case httpNoResume:
            return TAlgErrors::NoConnection;
        default:
            return TAlgErrors::SearchFailed;
    }
}

}  // namespace

// A text ends at its first zero.
bool CLocalSearchResultSet::Read(const z48PAString& reply) {
    // Places are appended, and those read before a broken record stay in m_places, so OnReply
    // clears them when this fails.
    CPlaceReader reader(m_places);
    return ParseTabSeparatedRecords(reply.c_str(), reader);
}

// The mask of fields is ignored: the whole landmark is copied.
bool CLocalSearchResultSet::FillResult(int32_t index, CLandmarkImpl& landmark, uint32_t) {
    if (index < 0 || index >= GetCount()) return false;
    landmark = m_places[static_cast<size_t>(index)];
    return true;
}

void CGoogleLocalSearch::SetPosition(const vec2i& point) {
    m_position = Vec2iToGeoCoordinates(point);
}

void CGoogleLocalSearch::AsyncSearchAround(const vec2i& point, ISearchListener* listener, const IString* text) {
    // Stored before anything is checked, so the new position stays even if a running search makes
    // this one fail.
    SetPosition(point);
    AsyncSearchText(text ? CStringImpl(*text) : CStringImpl(), listener);
}

void CGoogleLocalSearch::AsyncSearchText(const CStringImpl& text, ISearchListener* listener) {
    // The running search ends with SearchFailed and its own listener is told. The new listener
    // isn't stored, so it hears nothing.
    if (m_request.IsRunning()) return Cancel(TAlgErrors::SearchFailed);
    m_listener = listener;
    m_results.Clear();
    if (const TAlgErrors error = Send(text.Text()); error != TAlgErrors::None) Finish(error);
}

TAlgErrors CGoogleLocalSearch::Send(z48PWTextRef text) try {
    const ICommonSettings* const settings = m_engine.GetCommonSettings();
    CApiPtr<ILanguage> language;
    if (!settings || settings->GetLanguage(language.Out()) || !language) return TAlgErrors::NoMemoryForSearch;

    z48PAString url = MakeServiceUrl(m_engine, "gls/get.php?ver=1");
    CQueryWriter query(url);
    query.Add("format", "m2");
    query.Add("devid", z48Platform::GetSystem()->GetApplicationId());
    query.Add("app_var", z48Platform::GetAppVariant());
    query.Add("q", z48PAString(text));
    query.Add("radius", m_radius);
    query.Add("max_res", m_maxResults);
    query.Add("pos", &m_position);
    query.Add("lang", language->GetLanguage().GetTextA());
    // OnReply casts the reply to CTextReply, so both have to change together.
    return ToSearchError(m_request.Start(url, "", std::make_unique<CTextReply>(), nullptr));
} catch (const std::bad_alloc&) {
    return TAlgErrors::NoMemoryForSearch;
}

void CGoogleLocalSearch::Cancel(TAlgErrors error) {
    if (!m_request.IsRunning()) return;
    // Dropped before the listener is told, since that may begin the next search from inside its
    // callback.
    m_request.Drop();
    Finish(error);
}

int32_t CGoogleLocalSearch::OnReply(int32_t code, IWebReply* reply) {
    if (!code) {
        const z48PAString& text = static_cast<CTextReply*>(reply)->GetText();
        // Memory can run out while places are added; that becomes a code here and is handled like
        // a broken reply.
        code = CatchOutOfMemory([&] { return m_results.Read(text) ? KNoError : KFailed; });
    }
    if (code) m_results.Clear();
    Finish(ToSearchError(code));
    return code;
}

void CGoogleLocalSearch::Finish(TAlgErrors error) {
    // Set first, so that the listener finds it in GetError.
    m_error = error;
    if (m_listener) m_listener->OnSearchableFinished(*this);
}
