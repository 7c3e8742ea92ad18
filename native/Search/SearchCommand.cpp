/*
 * Carries one search through its passes. RunPass resets the state of the pass and calls the kind's
 * Run, which starts a search through StartStep, StartFreeText or StartAreasAt. All of these go
 * through StartSearch, which has the session hold the command until NotifyComplete lets go of it
 * and passes the outcome to a handler. A closed report is the one mark of a command that is over,
 * so each way of ending tests it first and then closes it.
 */
#include "native/Search/SearchCommand.h"

#include "Platform/Core/TryStep.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

// The holder's pointer as it is, for the engine to read now and to fill later.
template <class T>
T*& InOut(CApiPtr<T>& holder) {
    // The pointer is taken out before Out() is called and put back through the reference, so the
    // engine finds the list the holder had, not null.
    T* const held = holder.Detach();
    return holder.Out() = held;
}

}  // namespace

SearchCommand::SearchCommand(SearchSession& session, TSearchRequest request)
    : m_session(session),
      m_request(std::move(request)),
      m_report(session.GetEngine().GetCallbacks(), session.GetPool(), session.GetCategories(), m_request.position),
      m_preferences(ProduceValue<ISearchPreferences>()) {
    m_preferences->SetSwitchI(true);
}

// --- Passes

int32_t SearchCommand::RunPass(TSearchPosition position) {
    // A cancel that came between two passes takes effect here. The answer is kAccepted, not
    // kFailed, because Java has then been sent its final callback.
    m_isWaiting = false;
    if (checkCancel()) return kAccepted;
    m_request.position = position;
    m_session.SetPosition(position);
    // checkMapConnectionStatus may have switched the last pass to the device's maps. Starting from
    // the request again lets every pass decide anew.
    m_isOnBoardOnly = m_request.isOnBoardOnly;
    try {
        m_preferences->SetPosition(ProduceCoordinates(position.latitude, position.longitude).Get());
        return Run();
    } catch (const std::bad_alloc&) {
        // Without this the command would stay unfinished while the exception goes on to the
        // caller.
        Abandon();
        throw;
    }
}

bool SearchCommand::IsContinuedBy(TSearchRequest request) const {
    // The copy takes over the stored position, so that a request that differs only in where the
    // user is now still counts as the same one.
    request.position = m_request.position;
    return IsWaiting() && request == m_request;
}

void SearchCommand::Finish() {
    if (IsOver()) return;
    // The connection is closed before Java hears of the end: a search begun inside that callback
    // may open its own, which must not be closed afterwards.
    m_session.CloseConnection();
    m_report.CallBackFinal();
}

void SearchCommand::Continue() {
    // Set before the callback, since Java may give the command again from inside it and
    // IsContinuedBy accepts only a waiting command.
    m_isWaiting = true;
    m_report.CallBackContinue();
}

void SearchCommand::Abandon() {
    if (IsOver()) return;
    m_report.Close();
    m_session.CloseConnection();
}

int32_t SearchCommand::Fail() {
    Abandon();
    return kFailed;
}

// --- Cancelling

void SearchCommand::Cancel() {
    m_isCancelRequested = true;
    // The lookup of the current areas runs on the step search even for a free text command, so
    // that flag counts before the kind does. With no search running, only the request is noted,
    // and checkCancel ends the command later.
    if (m_isSearching && (m_isLookingUpAdmin || !IsFreeText())) {
        m_session.GetStepSearchApi().Cancel();
        BRIDGE_LOG("SearchManager::cancel stepsearch");
        return;
    }
    if (m_isSearching) {
        BRIDGE_LOG("SearchManager::cancel Freetext search");
        m_session.GetSearchApi().Cancel();
    }
    BRIDGE_LOG("SearchManager:: cancel continue command");
}

bool SearchCommand::checkCancel() {
    if (m_isCancelRequested && !IsOver()) {
        BRIDGE_LOG("SearchManager:: cancel without cancel Z48 search process");
        Finish();
    }
    return IsOver();
}

void SearchCommand::GiveWay() {
    // After the cancel, checkCancel finishes the command at once and does not wait for the engine.
    // The engine's late NotifyComplete then finds it over and drops the result.
    if (m_isSearching && !m_isCancelRequested) Cancel();
    if (checkCancel()) return;
    m_isWaiting ? Abandon() : Finish();
}

// --- Before a search

bool SearchCommand::checkMapConnectionStatus(std::optional<TSearchPosition> probe) {
    if (m_isOnBoardOnly) {
        BRIDGE_LOG("handleOfflineCase");
        return true;
    }
    BRIDGE_LOG("handleOnlineCase");
    if (probe && m_session.getMapCoverge(*probe) == MAP_OFF_LINE) {
        m_isOnBoardOnly = true;
        BRIDGE_LOG("MAP_OFF_LINE == getMapCoverge(lat, lon,true)");
        return true;
    }
    BRIDGE_LOG("MAP_OFF_LINE != getMapCoverge(lat, lon,true)");
    // There are three outcomes: an open connection goes on with the server, a forbidden one falls
    // back to the device's maps, and one still to come asks Java for another pass.
    if (m_session.OpenConnection()) return true;
    if (!m_session.IsConnectionAllowed()) {
        m_isOnBoardOnly = true;
        return true;
    }
    Continue();
    return false;
}

bool SearchCommand::PrepareStep(int32_t adminID) {
    m_session.setPOILocResultList(nullptr);
    m_places.Reset();
    m_areas.Reset();
    // The list is made even when no area is given, in which case it stays empty and the step
    // succeeds.
    m_within = ProduceValue<IAdminAreaList>();
    if (adminID == TSearchRequest::kNoArea) return true;
    const IAdminArea* area = m_session.GetPool().GetPoolAdmin(adminID);
    return area && m_within->Add(*area) == KNoError;
}

// --- The engine's searches

template <class Start>
EApiResult SearchCommand::StartSearch(TListener listener, Start start) {
    m_listener = std::move(listener);
    // The engine gets only a bare pointer to the command, so the hold must be in place before the
    // start. A refused search gives it up again below.
    m_session.Hold(shared_from_this());
    // A start that is broken off before it returns a code thus counts as refused.
    EApiResult code = KOutOfMemory;
    z48PTryStep([&] { code = start(); });
    m_isSearching = code >= KNoError;
    if (!m_isSearching) m_session.LetGo(shared_from_this());
    return code;
}

int32_t SearchCommand::FailOn(EApiResult code) {
    if (code >= KNoError) return kStarted;
    Abandon();
    BRIDGE_LOG("SearchManager::search error : %d!!!", code);
    return kFailed;
}

int32_t SearchCommand::StartStep(TListener listener, const IString& keyword, int32_t scenario) {
    IStepSearch& steps = m_session.GetStepSearchApi();
    return FailOn(StartSearch(std::move(listener), [&] {
        return steps.StepSearch(InOut(m_places), InOut(m_areas), InOut(m_within), this, keyword, m_preferences.Get(),
                                scenario, kNormalPriority);
    }));
}

EApiResult SearchCommand::StartFreeText(TListener listener, const IString& keyword) {
    ISearchService& search = m_session.GetSearchApi();
    return StartSearch(std::move(listener), [&] {
        return search.FreeTextSearch(InOut(m_places), this, keyword, nullptr, m_preferences.Get(), kNormalPriority);
    });
}

int32_t SearchCommand::StartAreasAt(TListener listener, bool isOnBoardOnly) {
    IStepSearch& steps = m_session.GetStepSearchApi();
    const auto position = ProduceCoordinates(m_request.position.latitude, m_request.position.longitude);
    const EApiResult code = StartSearch(
        std::move(listener), [&] { return steps.SearchAdminAreasAt(m_areas.Out(), *position, this, isOnBoardOnly); });
    // Success is answered with kAccepted here, where StartStep answers kStarted.
    return FailOn(code) == kFailed ? kFailed : kAccepted;
}

int32_t SearchCommand::GetCurrentAdmin(bool isOnBoardOnly) {
    if (!m_request.position.IsValid()) return Fail();
    m_session.GetCurrentAreas().DropList();
    CLogTick("_GetCurrentAdmin()")
        .LogD("_GetCurrentAdmin: (%f, %f)", m_request.position.latitude, m_request.position.longitude);
    // Set before the start, because NotifyComplete reads it to choose TakeCurrentAdmin over
    // OnComplete.
    m_isLookingUpAdmin = true;
    return StartAreasAt({"Get currenct admin start", "Get currenct admin progress ",
                         " AdminProgressListener::NotifyComplete  reason : "},
                        isOnBoardOnly);
}

bool SearchCommand::KnowsCurrentAdmin() {
    const CurrentAdminAreas& current = m_session.GetCurrentAreas();
    // Once true, this stays true for the command's life, whatever the position. The count is
    // tested each time, since GetCurrentAdmin drops the list.
    if (!m_hasCurrentAdmin) m_hasCurrentAdmin = current.IsAdminCached(m_session.GetAdminLookup(m_request.position));
    return m_hasCurrentAdmin && current.GetCount() > 0;
}

void SearchCommand::TakeCurrentAdmin(int32_t code) {
    // The list decides about success here, not the code, which is only logged.
    if (!m_areas || m_areas->GetCount() == 0) {
        BRIDGE_LOG("NULL == searchManager->currentAdminAreas || 0 == searchManager->currentAdminAreas->GetCount");
        return OnNoCurrentAdmin();
    }
    BRIDGE_LOG("Get currenct admin complete; reason #%d", code);
    m_session.GetCurrentAreas().SetCurrentAdmin(std::move(m_areas), m_session.GetAdminLookup(m_request.position));
    m_hasCurrentAdmin = true;
    OnCurrentAdmin();
}

void SearchCommand::NotifyStart(bool) {
    BRIDGE_LOG("%s", m_listener.start.c_str());
}

void SearchCommand::NotifyProgress(int32_t percent) {
    BRIDGE_LOG("%s%d%s", m_listener.progress, percent, m_listener.progressEnd.c_str());
}

void SearchCommand::NotifyComplete(int32_t code, const IString*) {
    // Keeps the command alive to the end of this method: the session lets go below, and a callback
    // may let another command take its place in the manager.
    const std::shared_ptr<SearchCommand> self = shared_from_this();
    m_session.LetGo(self);
    m_isSearching = false;
    if (m_listener.complete) BRIDGE_LOG("%s%d%s", m_listener.complete, code, m_listener.completeEnd.c_str());
    if (IsOver()) return;
    try {
        // Cleared before the handler runs, as that may start the next search, whose end belongs to
        // OnComplete.
        const bool wasLookingUpAdmin = std::exchange(m_isLookingUpAdmin, false);
        if (m_isCancelRequested) {
            OnCancelled();
        } else if (wasLookingUpAdmin) {
            TakeCurrentAdmin(code);
        } else {
            OnComplete(code);
        }
    } catch (const std::bad_alloc&) {
        // The exception stops here, and Java still gets its final callback instead of waiting for
        // one.
        BRIDGE_LOG("Out of memory");
        Finish();
    }
}
