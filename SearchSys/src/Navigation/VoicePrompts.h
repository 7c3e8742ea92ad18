// Says what the driver has to do next, in three stages: far ahead, in time to prepare, and now.
//
// A prompt is a list of sounds, which the voice has as recordings. What each says is the voice's business; the numbers
// are the same in all voices.
#pragma once

#include "SearchSys/src/Navigation/Speech.h"
#include "SearchSys/src/Navigation/TrafficAhead.h"

class CVoicePrompts {
public:
    CVoicePrompts(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);

    // What there is to tell, as the driver sees it.
    struct TNews {
        const TRoutePosition& place;
        const TNavInfo& info;
        const CTrafficAhead::TReasons& newRoute;
    };
    // Composes a prompt and plays it, when one is due. False when the driver has to wait for it.
    bool AnnounceGuidance(const TNews& news);

    bool IsStartDue() const { return m_start == EStart::Due || m_start == EStart::StillDue; }
    // The vehicle is on its route.
    void OnRouteFollowed() {
        if (m_start == EStart::None) m_start = EStart::Due;
    }
    // Another route is asked for. Whether guidance along the old one had begun.
    bool Interrupt();
    // In each frame that has no other reason to update the view. Whether the start of guidance is one.
    bool OnQuietFrame();

    // All is told anew.
    void StartManoeuvre() {
        m_given = m_givenBefore = {};
        m_isAsked = false;
    }
    // The driver wants to hear it again. Where no manoeuvre is near yet, that is how guidance begins.
    void Repeat() {
        StartManoeuvre();
        if (m_start <= EStart::Interrupted) return;
        m_start = EStart::Due;
        m_isAsked = true;
    }
    // The next manoeuvre has been told already.
    void MarkAsTold() { m_given.isNew = false; }
    // Roads for residents only, and marked ones, are worth a warning where they begin.
    struct TWarnings {
        bool ofRestricted = false;
        bool ofMarked = false;
    };
    void OnRouteTaken(const TWarnings& warnings);
    void OnNextTurn(const TPathSegment& turn);

private:
    // The words with which guidance along a route begins.
    enum class EStart : int32_t {
        None = 0,
        Interrupted = 1,  // by a recalculation
        Due = 2,
        StillDue = 3,  // a frame later
        Given = 4,
        Finished = 5,
    };

    // What has been said of a manoeuvre. Times are microseconds of the steady clock.
    struct TGiven {
        std::optional<uint32_t> turnAt;  // TRoutePosition::turnAt
        bool isNew = true;
        bool far = false;
        bool prepare = false;
        bool now = false;
        bool lane = false;
        bool traffic = false;
        int64_t since = z48PClock::Steady();
    };

    void Say(uint16_t sound) { m_partners.prompt->AddSound(sound); }
    void Clear() { m_partners.prompt->Clear(); }
    bool IsSilent() const { return m_partners.prompt->GetCount() == 0; }
    bool IsFirst(uint16_t sound) const { return !IsSilent() && m_partners.prompt->GetId(0) == sound; }
    bool Speaks(const char* language) const;  // three letters
    void SayDistance(int32_t metres);
    void SaySideRoads(int32_t count);

    void RecallManoeuvre(const TRoutePosition& place);
    void TakeNewManoeuvre(TSpeech& speech);
    void CheckStartOfRoute(TSpeech& speech);

    void AddFarStage(const TSpeech& speech);
    void AdaptPrepareDistance(TSpeech& speech);
    void AddPrepareStage(const TSpeech& speech);
    bool IsPreparationTimely(const TSpeech& speech) const;
    void AddNowStage(TSpeech& speech);
    bool IsNowTimely(const TSpeech& speech) const;
    bool IsExitToldAlready(const TSpeech& speech) const;
    uint16_t GetMotorwayNote(const TSpeech& speech) const;

    void AddStartWords(const TSpeech& speech, int32_t near);
    void AddLaneOnly(const TSpeech& speech);
    void AddManoeuvre(const TSpeech& speech);
    void AddRoundaboutExit(const TSpeech& speech);
    void AddRoadTexts(const TNavInfo& info);
    void AddFollowing(const TSpeech& speech);
    void AddTraffic(const TSpeech& speech);
    void AddNotes(const TSpeech& speech);
    void Play();

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    EStart m_start = EStart::None;
    bool m_isAsked = false;                    // for the next prompt
    TGiven m_given;                            // of the next one
    TGiven m_givenBefore;                      // and of the one that was the next before it
    std::optional<uint32_t> m_toldFollowing;   // TRoutePosition::turnAt of what the last prompt has named in advance
    std::optional<z48PWString> m_toldTraffic;  // the text of its message
    bool m_checksStart = true;                 // of the route
    TWarnings m_warnings;                      // that can still be given
    std::optional<int64_t> m_lastPrompt;       // since the way began
};
