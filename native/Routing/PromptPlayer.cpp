/*
 * Plays one sound at a time and keeps at most one more waiting. PlaySound decides whether a sound
 * is played, queued or dropped, and StartSound hands a copy to the engine's service. The service
 * reports back through the listener; at the end OnPlaySoundCompleted frees the copy and starts the
 * waiting sound, or tells Java that all is quiet.
 */
#include "native/Routing/PromptPlayer.h"

#include <algorithm>

#include "native/JNIEngine.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

// --- From guidance

void PromptPlayer::NavigationSound(const ISound& sound) {
    const CLogTick log("RoutingManager::CNavigationListener::NavigationSound");
    // Only the first sound needs telling from later ones, so the count stops at 2. The first may
    // wait its turn; later ones are dropped if another is playing. An invalid sound counts too.
    m_navigationSoundCount = std::min(m_navigationSoundCount + 1, 2);
    if (!sound.IsValid()) return log.LogW("ISound IsValid = false");
    PlaySound(sound, m_navigationSoundCount <= 1);
}

bool PromptPlayer::CanPlayNavigationSound() const {
    const CLogTick log("RoutingManager::CNavigationListener::CanPlayNavigationSound");
    if (m_navigationSoundCount < 1) {
        log.LogD("m_nNavigationSoundCount < 1");
        return false;
    }
    // What comes due during a call is told after it.
    const bool canPlay = CanPlaySound() && !m_engine.getTelephonyInUse();
    if (!canPlay) log.LogD("CanPlayNavigationSound to return false");
    return canPlay;
}

// --- From Java

int32_t PromptPlayer::PlaySound(const ISound& sound, bool mayWait) {
    const std::string name = CLogTick::ToBString("RoutingManager::PlaySound %d", mayWait);
    const CLogTick log(name.c_str());
    if (!sound.IsValid()) {
        log.LogD("ISound IsValid = false");
        return -1;
    }
    if (m_isMute) {
        log.LogD("IsMute = true");
        return 0;
    }
    // A sound that can't be queued, because it may not wait or the place is taken, is dropped, and
    // the caller still gets 0. The queue holds a clone, as the caller's sound is only borrowed.
    if (IsPlayingSound()) {
        const bool waits = mayWait && !m_queuedSound;
        if (waits) m_queuedSound.Reset(sound.Clone());
        log.LogD(waits ? "CanPlaySound = false, queued" : "CanPlaySound = false");
        return 0;
    }
    if (const bool isInUse = m_engine.getTelephonyInUse()) {
        log.LogD("getTelephonyInUse = %d", isInUse);
        return 0;
    }
    return StartSound(sound);
}

int32_t PromptPlayer::StartSound(const ISound& sound) {
    const CLogTick log("RoutingManager::PlaySound");
    // The copy is kept as a member because playing goes on after this method has returned.
    m_playingSound.Reset(sound.Clone());
    if (!m_playingSound) {
        log.LogD("ISound Clone failed");
        return -1;
    }
    ISoundPlayingService* const service = m_engine.GetSoundPlayingService();
    if (!service) {
        log.LogW("pISoundPlayingService = null");
        m_playingSound.Reset();
        return -1;
    }
    // Play may report the end before it returns. The flag keeps NotifyComplete from running
    // OnPlaySoundCompleted then, which would free the sound still used below.
    m_isStarting = true;
    const int32_t result = service->Play(*m_playingSound, &m_listener, nullptr);
    m_isStarting = false;
    if (result == KNoError) return result;
    log.LogD("ISound MimeType=%d IsValid=%d", static_cast<int>(m_playingSound->GetMimeType()),
             m_playingSound->IsValid());
    log.LogW("ISoundPlayingService Play nResult = %d", result);
    m_playingSound.Reset();
    return result;
}

int32_t PromptPlayer::StopSound() {
    const CLogTick log("RoutingManager::StopSound");
    // Emptied before Cancel, or the end reported by it would start the waiting sound.
    m_queuedSound.Reset();
    m_listener.Reset();
    if (!IsPlayingSound()) {
        log.LogD("IsPlayingSound = false");
        return 0;
    }
    ISoundPlayingService* const service = m_engine.GetSoundPlayingService();
    if (!service) log.LogD("pISoundPlayingService = null");
    const int32_t result = service ? service->Cancel(&m_listener) : -1;
    if (result == KNoError) return result;  // the end has been told, and Java may have begun something new
    if (service) log.LogD("ISoundPlayingService Cancel nResult = %d", result);
    // Cancel did not succeed, so the sound is let go here without waiting for a report of its end.
    m_playingSound.Reset();
    return result;
}

void PromptPlayer::SetMute(bool isMute) {
    // Set before stopping, so a sound requested while the old one ends is already refused.
    m_isMute = isMute;
    if (isMute && IsPlayingSound()) StopSound();
}

void PromptPlayer::OnPlaySoundCompleted() {
    // Freed first, so the next sound doesn't find the player busy. That one goes through PlaySound
    // again, so mute and a phone call still count.
    m_playingSound.Reset();
    if (const CApiPtr<ISound> next = std::move(m_queuedSound)) PlaySound(*next, false);
    // Java hears of the end only if no sound has followed, which includes a waiting one that
    // failed to start.
    if (!IsPlayingSound()) m_engine.CallbackSoundPlayingComplete();
}

void PromptPlayer::CSoundPlayingListener::NotifyStart(bool) {
    // Repeated starts before an end reach Java once; NotifyComplete sets the count back to 0.
    if (m_startCount == 0) m_prompts.m_engine.CallbackSoundPlayingStart();
    ++m_startCount;
    CLogTick("RoutingManager::CSoundPlayingListener::NotifyStart").LogD("count %d", m_startCount);
}

void PromptPlayer::CSoundPlayingListener::NotifyComplete(int32_t code, const IString* text) {
    if (code != KNoError) {
        const CLogTick log("RoutingManager::CSoundPlayingListener::NotifyComplete");
        log.LogE("reason = %d", code);
        if (text) log.LogE("message = %s", ToUtf8(*text).c_str());
    }
    m_startCount = 0;
    if (!m_prompts.m_isStarting) m_prompts.OnPlaySoundCompleted();
}

void PromptPlayer::CSoundPlayingListener::VolumeChangedByKeys(int32_t volume) {
    CLogTick("RoutingManager::CSoundPlayingListener::VolumeChangedByKeys").LogD("nNewVolume = %d", volume);
}
