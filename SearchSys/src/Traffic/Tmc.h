// Keeps the traffic messages around the vehicle and the road blocks that the user has set, for the map, which shows
// them, and for routes, which avoid them.
//
//     CTmc tmc;
//     tmc.Init(&guidance, reader, strings);
//     tmc.SetProvider(provider);
//     tmc.DoTMCDownload(position, true);
//     ... until !tmc.IsBusy(); then GetBlocks
//
// Messages hold until a download has brought others in their place, however many fail meanwhile, but not for hours.
//
// Engine thread only, but for what GetBlocks answers.
#pragma once

#include <optional>

#include "Platform/Time/Timers.h"
#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Traffic/TmcStore.h"
#include "SearchSys/src/Traffic/TmcStream.h"
#include "SearchSys/src/Traffic/TrafficProvider.h"

class C3DFile;
class CRoutingEngine;
class IReader;
class IUIString;
class z48PStream;

namespace z48Api {
class IProgressListener;
class ITrafficPreferences;
}  // namespace z48Api

// The core of guidance, which owns the store.
class ITmcGuidance {
public:
    struct TPlace {
        int32_t pathLink = 0;
        int32_t metresLeft = 0;  // on it
    };

    // Of the route that is followed. May be null.
    virtual CRoutingEngine* GetRoutingEngine() const = 0;
    // None while the vehicle is not on the route.
    virtual std::optional<TPlace> GetPlaceOnRoute() const = 0;
    // The road blocks will be others: the route is to be looked at again.
    virtual void OnTrafficChanged() = 0;

protected:
    ~ITmcGuidance() = default;
};

// What became of a road block that the user wants.
enum class TAffectResults : int32_t {
    Added = 0,  // also when there was nothing to block
    NothingDone = 1,
    NoRoute = 2,
    NoPosition = 3,
    NoGeometry = 4,
};

class CTmc final : public z48PHeapObject, public ITmcData, private IExtrasListener, private z48PTimerObserver {
public:
    CTmc();
    ~CTmc() override;

    // Takes the map of the reader, which may be null, and forgets all messages. With the same reader as before nothing
    // happens.
    bool Init(ITmcGuidance* guidance, IReader* reader, IUIString* strings);
    int32_t GetMapId() const;  // -1 without a map

    // Those whom it works with. They outlive it, or are taken back with null.
    void SetProvider(ITrafficDLL* provider);
    void SetObserver(ITmcObserver* observer);
    // Hears of each download that has no listener of its own.
    void SetProgressListener(z48Api::IProgressListener* listener) { m_progress = listener; }
    void SetPreferences(const z48Api::ITrafficPreferences* preferences) { m_preferences = preferences; }

    // Asks for the messages around a position, in absolute map units. Does nothing while a download runs. With notify
    // the observer hears of its start and of a failure. A listener, which may be null, hears of this download only.
    void DoTMCDownload(const vec2i& position, bool notify,
                       std::optional<z48Api::IProgressListener*> listener = std::nullopt);
    void CancelDownload();
    bool IsBusy() const { return m_isBusy; }

    // For routes, on any thread under its lock.
    ITmcBlocks& GetBlocks() { return m_store; }
    const CTmcStore& GetStore() const { return m_store; }

    // For the map.
    int32_t GetShownCount(ESet set) const override;
    TMessage GetShownMessage(ESet set, int32_t index) const override;
    bool GetMessageLinks(ESet set, int32_t index, z48std::vector<TRoadBlockItem>& links) const override;
    std::span<const TTmcLink> GetRoads(ESet set, int32_t index) const override;
    void GetRoadEnds(ESet set, int32_t index, z48std::vector<vec2i>& ends) const override;

    // The messages of the server.
    void ClearTmcData();
    void SaveToLog() const;

    // Blocks so many metres of the route ahead or, without a distance, the way from a manoeuvre to the next. -1 stands
    // for none. Without an engine it is the route that is followed.
    TAffectResults AddUserRoadBlock(int32_t distance, int32_t segment, CRoutingEngine* engine);
    void ClearUserRoadBlocks();

    // Messages, links and road blocks as the map server sends them. What is loaded is added, or nothing at all.
    bool Load(z48PStream& stream);
    bool Save(z48PStream& stream, const TServerForm& form) const;
    bool SaveUserLinks(z48PStream& stream) const;
    bool LoadUserLinks(z48PStream& stream);

private:
    void OnExtrasAttach() override;
    void OnExtrasMessage(int32_t index) override;
    std::optional<int32_t> OnExtrasData(z48PStream& data, bool replace) override;
    void OnExtrasError(int32_t code) override;
    void OnExtrasComplete(int32_t count) override;

    void TimerEvent() override;
    uint32_t GetLifetime() const;
    // False, and nothing is taken, when not all of it can be read.
    template <class Take>
    bool Read(z48PStream& stream, Take take);
    IReader* GetReader() const;
    void ReleaseMap();
    TTmcRequestArea MakeRequestArea(const vec2i& position, int32_t radius) const;
    // Of the map that a position lies on. A message elsewhere has no links here.
    void FindArea(TTrafficMessageEx& message) const;
    // Without an observer a message needs no item.
    void CreateItem(CTmcStore::TEntry& entry) const;
    void Tell(ITmcObserver::TUpdateType type) {
        if (m_observer) m_observer->Update(type);
    }
    z48Api::IProgressListener* GetProgressListener() const { return m_ownProgress.value_or(m_progress); }
    void TellEnd(int32_t code);

    ITrafficDLL* m_pTrafficDLL = nullptr;
    ITmcObserver* m_observer = nullptr;
    z48Api::IProgressListener* m_progress = nullptr;
    std::optional<z48Api::IProgressListener*> m_ownProgress;  // of the present download
    const z48Api::ITrafficPreferences* m_preferences = nullptr;
    ITmcGuidance* m_guidance = nullptr;
    C3DFile* m_map = nullptr;  // one reference is ours

    CTmcStore m_store;
    z48PTimer m_expiry;                        // of the messages of the server
    size_t m_room = TTmcContent::kMostMemory;  // for more that a download brings, in bytes
    bool m_isBusy = false;
    bool m_isOfOldMap = false;  // what the present download brings
    bool m_notifies = false;
};
