// The way to the phone's loudspeaker: a player of the sound library for one format. Its thread asks an observer for
// what comes next whenever a buffer has been heard, so no more than one lies there at a time.
#pragma once

#include <array>
#include <atomic>
#include <span>

#include "Platform/Core/Z48MemMgr.h"
#include "host/sound/OpenSLES.h"

class z48PWaveOutDevice;

// Called on the library's thread.
class z48PWaveOutObserver {
public:
    // Fills the buffer as far as it can, and may wait for data. 0 when there is none.
    virtual uint32_t GetData(std::span<uint8_t> buffer) = 0;
    // Afterwards: stops the output, or answers false when something is still to come and silence shall bridge the gap.
    virtual bool StopWhenIdle(z48PWaveOutDevice& output) = 0;

protected:
    ~z48PWaveOutObserver() = default;
};

class z48PWaveOutDevice : public z48PHeapObject {
public:
    enum class ERate : uint8_t { Hz8000, Hz11025, Hz22050, Hz44100 };
    // The one at which a sound is played.
    static ERate GetRateClass(uint32_t rate);

    // Samples of 16 bits.
    struct TFormat {
        ERate rate;
        bool isStereo;
        bool operator==(const TFormat&) const = default;
    };

    z48PWaveOutDevice(z48PWaveOutObserver& observer, const TFormat& format);
    // The observer is not called any more.
    ~z48PWaveOutDevice();
    z48PWaveOutDevice(const z48PWaveOutDevice&) = delete;
    z48PWaveOutDevice& operator=(const z48PWaveOutDevice&) = delete;

    // When this is false, the library has refused and nothing below has any effect.
    bool IsReady() const { return m_isReady; }
    const TFormat& GetFormat() const { return m_format; }

    bool Start();
    // At once. The observer does it when the last buffer has been heard.
    bool Stop();
    // The next start goes on from there.
    bool Pause();
    bool SetVolume(int32_t percent);

private:
    bool Create();
    bool CreatePlayer();
    bool Enqueue(size_t size);
    bool EnqueueSilence(size_t size);
    void OnBufferPlayed();

    z48PWaveOutObserver& m_observer;
    const TFormat m_format;
    std::array<uint8_t, 4096> m_buffer;

    SLObjectItf m_engineObject = nullptr;
    SLObjectItf m_outputMix = nullptr;
    SLObjectItf m_playerObject = nullptr;
    SLEngineItf m_engine = nullptr;
    SLPlayItf m_player = nullptr;
    SLBufferQueueItf m_queue = nullptr;
    SLVolumeItf m_volume = nullptr;  // null when the phone has none
    SLmillibel m_maxVolume = 0;
    bool m_isReady = false;
    std::atomic<bool> m_hasBuffer = false;  // it lies there, or is filled anew
};
