// One search that Java has asked for, from its command to the last callback. Each kind is a class of its own.
//
// A command runs in passes. A pass begins with Java's command, starts at most one search of the engine at a time, and
// ends in one of three ways: Java hears "callbackFinal"; it hears "callbackContinue" and gives the same command again
// for the next pass; or the command answers -1, after which Java hears nothing.
//
// Whoever calls a command holds it meanwhile, since Java may begin another from inside any callback.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "Engine/Api/SearchPreferences.h"
#include "Platform/Api/ProgressListener.h"
#include "native/Search/SearchReport.h"
#include "native/Search/SearchSession.h"

class SearchCommand : public z48Api::IProgressListener, public std::enable_shared_from_this<SearchCommand> {
public:
    // What Java's command answers. Started and accepted both mean that callbacks have come or will come; which one it
    // is differs from kind to kind.
    static constexpr int32_t kStarted = 0, kAccepted = 1, kFailed = -1;

    SearchCommand(SearchSession& session, TSearchRequest request);

    // The user may have moved since the last pass.
    int32_t RunPass(TSearchPosition position);
    bool IsContinuedBy(TSearchRequest request) const;
    bool IsWaiting() const { return m_isWaiting && !IsOver(); }
    bool IsOver() const { return m_report.IsClosed(); }

    // The end comes when the engine has stopped, or with the next pass.
    void Cancel();
    // Ends at once for another command. Java hears of it, unless it has let the search lie between two passes.
    void GiveWay();
    // Ends without a word.
    void Abandon();

protected:
    // How the log tells of one of the engine's searches.
    struct TListener {
        std::string start;
        const char* progress = "";       // before the percentage
        const char* complete = nullptr;  // before the code, or no line
        std::string progressEnd = {};
        std::string completeEnd = {};
    };

    virtual int32_t Run() = 0;
    // The engine's search has ended, and the lists hold what it has found.
    virtual void OnComplete(int32_t /*code*/) { Finish(); }
    virtual void OnCancelled() { checkCancel(); }
    // The outcome of GetCurrentAdmin.
    virtual void OnCurrentAdmin() { Continue(); }
    virtual void OnNoCurrentAdmin() { Finish(); }
    // For the log.
    virtual bool IsFreeText() const { return false; }

    // The three ends of a pass
    void Finish();
    void Continue();
    int32_t Fail();

    // Decides between the maps on the device and the server. False when the pass is over because the connection is
    // not there yet. With a position, a map that covers it is used whatever Java has asked for.
    bool checkMapConnectionStatus(std::optional<TSearchPosition> probe);
    // Empties the lists and forgets the places found last. False when the pool has no such area to search in.
    [[nodiscard]] bool PrepareStep(int32_t adminID);

    // These answer kFailed when the engine refuses.
    int32_t StartStep(TListener listener, const z48Api::IString& keyword, int32_t scenario);
    int32_t StartAreasAt(TListener listener, bool isOnBoardOnly);
    int32_t GetCurrentAdmin(bool isOnBoardOnly);
    // Whether the areas around the user are known. Those of an earlier pass count: someone who drives is elsewhere in
    // each, and would never get past the lookup.
    bool KnowsCurrentAdmin();
    // This one answers the engine's code, and leaves the command as it is. Results are added to the places.
    z48Api::EApiResult StartFreeText(TListener listener, const z48Api::IString& keyword);

    // Answers whether the command is over, and ends one that has been cancelled.
    bool checkCancel();

    SearchSession& m_session;
    TSearchRequest m_request;
    SearchReport m_report;
    const z48Api::CApiPtr<z48Api::ISearchPreferences> m_preferences;
    bool m_isOnBoardOnly = true;  // in this pass

    // The engine makes a list that is null only when it has something to put into it.
    z48Api::CApiPtr<z48Api::ILandmarkList> m_places;
    z48Api::CApiPtr<z48Api::IAdminAreaList> m_areas;   // found by keyword or at a position
    z48Api::CApiPtr<z48Api::IAdminAreaList> m_within;  // first the area to search in, then those found inside it

    // IProgressListener
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override;
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

private:
    template <class Start>
    z48Api::EApiResult StartSearch(TListener listener, Start start);
    int32_t FailOn(z48Api::EApiResult code);
    void TakeCurrentAdmin(int32_t code);

    TListener m_listener;
    bool m_isSearching = false;
    bool m_isLookingUpAdmin = false;
    bool m_hasCurrentAdmin = false;
    bool m_isWaiting = false;
    bool m_isCancelRequested = false;
};
