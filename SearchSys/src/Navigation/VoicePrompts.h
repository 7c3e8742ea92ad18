// Says what the driver has to do next, in three stages: far ahead, in time to prepare, and now.
//
// A prompt is a list of sounds, which the voice has as recordings. What each says is the voice's business; the numbers
// are the same in all voices.
#pragma once

#include "SearchSys/src/Navigation/NavContext.h"

class CTrafficAhead;

class CVoicePrompts {
public:
    // The words with which guidance along a route begins.
    enum class EStart : int32_t {
        None = 0,
        Interrupted = 1,  // by a recalculation
        Due = 2,
        DueAtRest = 3,  // nothing has changed since
        Given = 4,
        Finished = 5,
    };

    explicit CVoicePrompts(TNavContext& context) : m_context(context) {}

    // Composes a prompt and plays it, when one is due.
    void AnnounceGuidance(CTrafficAhead& traffic);

    EStart GetStart() const { return m_start; }
    bool IsStartDue() const { return m_start == EStart::Due || m_start == EStart::DueAtRest; }
    void SetStart(EStart start) { m_start = start; }
    // A fix has changed nothing. Whether guidance still has to be looked at.
    bool OnUnchangedFix();

    // Another manoeuvre comes next.
    void StartManoeuvre();
    // It has been told already.
    void ForgetNewManoeuvre() { m_given.isNew = false; }
    // The way begins anew; with a new route the roads at its start are looked at, too.
    void Reset(bool newRoute);
    // What is worth a warning once: roads for residents only ahead, and the marked road behind the next manoeuvre.
    void ArmRestrictedNote(bool armed) { m_hasRestrictedNote = armed; }
    void ArmMarkedNote(bool armed) { m_hasMarkedNote = armed; }

private:
    struct TSpeech;

    // What has been said of the next manoeuvre.
    struct TGiven {
        bool isNew = true;
        bool far = false;
        bool prepare = false;
        bool now = false;
        bool lane = false;
        bool traffic = false;
        int64_t since = TNavContext::GetMilliseconds();
    };

    bool IsRestrictedNoteDue() const { return m_hasRestrictedNote && m_context.info.isRestrictedAhead; }
    bool IsMarkedNoteDue() const { return m_hasMarkedNote && m_context.info.isNextMarked; }
    bool IsNoteDue() const { return IsRestrictedNoteDue() || IsMarkedNoteDue(); }

    void Say(uint16_t sound) { m_context.prompt->AddSound(sound); }
    void Clear() { m_context.prompt->Clear(); }
    bool IsSilent() const { return m_context.prompt->GetCount() == 0; }
    bool IsFirst(uint16_t sound) const { return !IsSilent() && m_context.prompt->GetId(0) == sound; }
    bool Speaks(const char* language) const;  // three letters
    void SayDistance(int32_t metres);
    void SaySideRoads(int32_t count);

    TSpeech Plan() const;
    void PlanNext(TSpeech& speech) const;
    void PlanFollowing(TSpeech& speech) const;
    bool TakeNewManoeuvre(const TSpeech& speech);
    bool CheckStartOfRoute(const TSpeech& speech);
    void AddFarStage(TSpeech& speech);
    void AdaptPrepareDistance(TSpeech& speech);
    void AddPrepareStage(const TSpeech& speech);
    bool IsPreparationTimely(const TSpeech& speech);
    void AddNowStage(TSpeech& speech);
    bool IsNowTimely(const TSpeech& speech);
    void PlanMotorwayNote(TSpeech& speech) const;
    void AddStartWords(const TSpeech& speech);
    void AddLaneOnly(const TSpeech& speech);
    void AddManoeuvre(const TSpeech& speech);
    void AddRoundaboutExit(const TSpeech& speech);
    void AddRoadTexts();
    void AddFollowing(const TSpeech& speech);
    void AddTraffic();
    void AddNotes(bool isPending, CTrafficAhead& traffic);
    void Play();

    TNavContext& m_context;
    EStart m_start = EStart::None;
    TGiven m_given;
    bool m_hasToldFollowing = false;  // the last prompt has named the manoeuvre that comes next now
    bool m_checksStart = true;        // of the route
    bool m_hasRestrictedNote = false;
    bool m_hasMarkedNote = false;
    int64_t m_lastPrompt = 0;  // milliseconds; none since the way began
};
