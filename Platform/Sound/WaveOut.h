// Plays one message at a time, which may be made of several sounds.
//
// Three threads meet here. The engine thread starts and stops; a thread of its own decodes ahead into a small ring,
// from one sound into the next; the output's thread empties that. A sound of another format has to wait until the
// output has been changed, on the engine thread. Between two messages the output may go on with silence, so that the
// next one follows without a break.
//
// A message has ended when its last sample has gone to the output, and only then is the listener told. Stop gives the
// sources up; afterwards the listener hears at most the end of a message that was over before.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "Platform/Api/ApiResult.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Condition.h"
#include "Platform/Core/Thread.h"
#include "Platform/Sound/OggDecoder.h"
#include "Platform/Sound/OpenSLESWaveOut.h"

class z48PWaveOut final : private z48PThread, private z48PWaveOutObserver, private z48Api::IProgressListener {
public:
    ~z48PWaveOut() override;

    // --- Engine thread

    // Refuses while another message plays, and tells that to the listener, too. Each sound is cut off after so many
    // seconds; 0 plays all of it.
    z48Api::EApiResult Play(z48Api::TSoundSources sources, z48Api::IProgressListener* listener, uint8_t maxSeconds)
        Z48_EXCLUDES(m_lock);
    // Waits no longer than it takes to decode a few milliseconds.
    void Stop() Z48_EXCLUDES(m_lock);
    bool IsPlaying() const Z48_EXCLUDES(m_lock);
    void SetVolume(int32_t percent);
    void SetMaxDuration(uint8_t seconds) { m_decoder.SetLimitSeconds(seconds); }

private:
    enum class EState : uint8_t {
        Idle,
        Playing,
        Draining,  // all is decoded, or all of one format, but not all of it has gone to the output
        Changing,  // now the output can be changed
    };

    void Run() override Z48_EXCLUDES(m_lock);
    std::span<uint8_t> GetFreeSpace() Z48_REQUIRES(m_lock);
    void TellStart() Z48_REQUIRES(m_lock);
    int32_t Decode(std::span<uint8_t> space);
    void OnDecoded(int32_t count) Z48_REQUIRES(m_lock);
    // False behind the last sound, or when the next one can't be read.
    bool OpenNext();
    void DropSources();
    z48PWaveOutDevice::TFormat GetSoundFormat() const;
    bool PrepareOutput();
    bool StartOutput() Z48_EXCLUDES(m_lock);
    void End(z48Api::EApiResult code) Z48_EXCLUDES(m_lock);

    // From the output's thread, when all of one format has been heard.
    void NotifyStart(bool) override {}
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override Z48_EXCLUDES(m_lock);

    // The output's thread
    void OnDrained() Z48_REQUIRES(m_lock);
    uint32_t GetData(std::span<uint8_t> buffer) override Z48_EXCLUDES(m_lock);
    bool StopWhenIdle(z48PWaveOutDevice& output) override Z48_EXCLUDES(m_lock);

    int32_t m_volume = 5;  // percent
    std::unique_ptr<z48PWaveOutDevice> m_output;

    // Listeners on other threads are called through the dispatcher, whose lock comes after this one.
    mutable z48PMutex m_lock;
    z48PCondition m_changed;  // of all that follows
    EState m_state Z48_GUARDED_BY(m_lock) = EState::Idle;
    z48Api::IProgressListener* m_listener Z48_GUARDED_BY(m_lock) = nullptr;
    bool m_isStartDue Z48_GUARDED_BY(m_lock) = false;
    bool m_isOutputRunning Z48_GUARDED_BY(m_lock) = false;

    // While it decodes, its thread has the decoder, the sources and the free part of the ring to itself, without the
    // lock: the disk may be slow. Otherwise they are used under the lock, or while nothing plays.
    bool m_isDecoding Z48_GUARDED_BY(m_lock) = false;
    z48Api::TSoundSources m_sources;
    size_t m_next = 0;  // of them
    z48Api::EApiResult m_result = z48Api::KNoError;
    z48POggDecoder m_decoder;

    std::array<uint8_t, 8192> m_ring;
    size_t m_begin Z48_GUARDED_BY(m_lock) = 0;
    size_t m_fill Z48_GUARDED_BY(m_lock) = 0;
};
