// Plays one sound at a time.
//
// Three threads meet here. The engine thread starts and stops; a thread of its own decodes ahead into a small ring; the
// output's thread empties that. Between two sounds the output may go on with silence, so that the next one follows
// without a break.
//
// A sound has ended when its last sample has gone to the output, and only then is the listener told. Stop gives the
// source up; afterwards the listener hears at most the end of a sound that was over before.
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

class z48PWaveOut final : private z48PThread, private z48PWaveOutObserver {
public:
    ~z48PWaveOut() override;

    // --- Engine thread

    // Refuses while another sound plays, and tells that to the listener, too.
    z48Api::EApiResult Play(std::unique_ptr<z48Api::ISoundSource> source, z48Api::IProgressListener* listener,
                            uint8_t maxSeconds) Z48_EXCLUDES(m_lock);
    // Waits no longer than it takes to decode a few milliseconds.
    void Stop() Z48_EXCLUDES(m_lock);
    bool IsPlaying() const Z48_EXCLUDES(m_lock);
    void SetVolume(int32_t percent);
    void SetMaxDuration(uint8_t seconds) { m_decoder.SetLimitSeconds(seconds); }

private:
    enum class EState : uint8_t {
        Idle,
        Playing,
        Draining,  // all is decoded, but not all of it has gone to the output
    };

    void Run() override Z48_EXCLUDES(m_lock);
    std::span<uint8_t> GetFreeSpace() Z48_REQUIRES(m_lock);
    void OnDecoded(int32_t count) Z48_REQUIRES(m_lock);
    void DropSource() Z48_REQUIRES(m_lock);
    bool PrepareOutput(uint32_t rate, uint32_t channels);

    // The output's thread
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
    std::unique_ptr<z48Api::ISoundSource> m_source Z48_GUARDED_BY(m_lock);

    // While it decodes, its thread has the decoder, the source and the free part of the ring to itself, without the
    // lock: the disk may be slow.
    bool m_isDecoding Z48_GUARDED_BY(m_lock) = false;
    z48POggDecoder m_decoder;

    std::array<uint8_t, 8192> m_ring;
    size_t m_begin Z48_GUARDED_BY(m_lock) = 0;
    size_t m_fill Z48_GUARDED_BY(m_lock) = 0;
};
