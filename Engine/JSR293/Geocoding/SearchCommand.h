// What every search of the API has: a listener, an area, preferences, and a list for what it finds.
//
// It is set up, told what to search, queued and announced to the listener, who from there on hears of exactly one end
// and may do anything in its calls: cancel, ask for another search, close the map. The server starts it, steps it and
// deletes it. Engine thread only.
#pragma once

#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/QueuedCommand.h"
#include "Platform/Api/ProgressListener.h"

class CEngine;
class CGeocodingService;
class ISearchSite;

// A list of the caller, or the pointer that is to get one.
struct TLandmarkTarget {
    TLandmarkTarget() = default;
    TLandmarkTarget(z48Api::ILandmarkList& given) : list(&given) {}
    TLandmarkTarget(z48Api::ILandmarkList*& wanted) : pointer(&wanted) {}

    bool IsSet() const { return list || pointer; }
    // Makes the list if need be. Null when memory runs out.
    z48Api::ILandmarkList* Get() const;

    z48Api::ILandmarkList* list = nullptr;
    z48Api::ILandmarkList** pointer = nullptr;
};

class CSearchCommand : public TQueuedCommand {
public:
    // Area and preferences are copied. False for an area with a corner or a centre that is not valid.
    bool SetSearchArea(const z48Api::IGeographicArea* area);
    // False when memory runs out.
    [[nodiscard]] virtual bool SetPreferences(const z48ApiImpl::CSearchPreferencesImpl& preferences);
    void SetListener(z48Api::IProgressListener* listener) { m_pListener = listener; }
    void SetResultList(const TLandmarkTarget& target) { m_target = target; }

    // Also why it has refused a search.
    z48Api::EApiResult GetResult() const { return m_nResult; }

    virtual void Announce() = 0;
    z48Api::TCommandPriority GetPriority() const override { return m_nPriority; }
    bool IsForServer() const override;
    TQCommandType GetType() const override { return TQCommandType::Search; }

protected:
    CSearchCommand(CGeocodingService& host, const ISearchSite& site, z48Api::TCommandPriority priority);

    // With the frames and the commands held back.
    void TellStart(bool determinate) const;
    void TellProgress(int32_t percent) const;
    void TellEnd() const;

    CGeocodingService& m_host;
    CEngine& m_engine;
    const ISearchSite& m_site;
    z48ApiImpl::CSearchPreferencesImpl m_preferences;
    std::unique_ptr<z48Api::IGeographicArea> m_pSearchArea;
    TLandmarkTarget m_target;
    z48Api::EApiResult m_nResult = z48Api::KNoError;

private:
    z48Api::IProgressListener* m_pListener = nullptr;
    const z48Api::TCommandPriority m_nPriority;
};
