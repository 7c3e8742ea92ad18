#include "host/sound/OpenSLES.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "Platform/Time/Clock.h"
#include "host/sound/SoundFile.h"

const SLInterfaceID SL_IID_ENGINE = "engine";
const SLInterfaceID SL_IID_ENVIRONMENTALREVERB = "environmental reverb";
const SLInterfaceID SL_IID_PLAY = "play";
const SLInterfaceID SL_IID_BUFFERQUEUE = "buffer queue";
const SLInterfaceID SL_IID_VOLUME = "volume";

namespace {

// What a caller holds of an object: it begins with the pointer to its functions.
template <class Table, class Object>
struct Interface {
    const Table* functions;
    Object* object;

    static Object& Of(const Table* const* self) { return *reinterpret_cast<const Interface*>(self)->object; }
};

class Thing {
public:
    virtual ~Thing() = default;
    virtual void Realize() {}
    // The interface of that name, or null.
    virtual const void* Find(SLInterfaceID) { return nullptr; }

    SLObjectItf Get() { return &m_object.functions; }

private:
    static const SLObjectItf_ kFunctions;
    Interface<SLObjectItf_, Thing> m_object{&kFunctions, this};
};

const SLObjectItf_ Thing::kFunctions = {
    .Realize =
        [](SLObjectItf self, SLboolean) {
            Interface<SLObjectItf_, Thing>::Of(self).Realize();
            return SLresult{SL_RESULT_SUCCESS};
        },
    .GetInterface =
        [](SLObjectItf self, SLInterfaceID id, void* interface) {
            const void* found = Interface<SLObjectItf_, Thing>::Of(self).Find(id);
            *static_cast<const void**>(interface) = found;
            return SLresult{found ? SL_RESULT_SUCCESS : SL_RESULT_FEATURE_UNSUPPORTED};
        },
    .Destroy = [](SLObjectItf self) { delete &Interface<SLObjectItf_, Thing>::Of(self); },
};

class Player final : public Thing {
public:
    explicit Player(const SLDataFormat_PCM& format)
        : m_rate(format.samplesPerSec / 1000), m_channels(format.numChannels) {}
    ~Player() override;

    void Realize() override { m_thread = std::thread(&Player::Run, this); }
    const void* Find(SLInterfaceID id) override;

private:
    struct Buffer {
        const int16_t* samples;
        size_t count;
    };
    using Lock = std::unique_lock<std::mutex>;

    void Run();
    void Consume(const Buffer& buffer, Lock& lock);

    void SetState(SLuint32 state);
    void Enqueue(const void* samples, SLuint32 size);

    static const SLPlayItf_ kPlay;
    static const SLBufferQueueItf_ kQueue;
    static const SLVolumeItf_ kVolume;
    Interface<SLPlayItf_, Player> m_play{&kPlay, this};
    Interface<SLBufferQueueItf_, Player> m_bufferQueue{&kQueue, this};
    Interface<SLVolumeItf_, Player> m_volume{&kVolume, this};

    const uint32_t m_rate;
    const uint32_t m_channels;
    slBufferQueueCallback m_callback = nullptr;
    void* m_context = nullptr;

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::deque<Buffer> m_queue;
    SLuint32 m_state = SL_PLAYSTATE_STOPPED;
    SLmillibel m_level = 0;
    bool m_isEnding = false;
    int64_t m_heardUntil = 0;  // by the engine's steady clock
    std::thread m_thread;
};

Player::~Player() {
    {
        const Lock lock(m_lock);
        m_isEnding = true;
        m_changed.notify_all();
    }
    if (m_thread.joinable()) m_thread.join();
}

const void* Player::Find(SLInterfaceID id) {
    if (id == SL_IID_PLAY) return &m_play;
    if (id == SL_IID_BUFFERQUEUE) return &m_bufferQueue;
    return id == SL_IID_VOLUME ? &m_volume : nullptr;
}

void Player::Run() {
    Lock lock(m_lock);
    m_heardUntil = z48PClock::Steady();
    while (!m_isEnding) {
        if (m_state != SL_PLAYSTATE_PLAYING || m_queue.empty()) {
            m_changed.wait(lock);
            m_heardUntil = z48PClock::Steady();
            continue;
        }
        Consume(m_queue.front(), lock);
        if (m_isEnding) return;
        m_queue.pop_front();
        lock.unlock();
        m_callback(&m_bufferQueue.functions, m_context);
        lock.lock();
    }
}

// Takes as long as it would be heard after the one before. A clock that a test sets tells nobody when it moves.
void Player::Consume(const Buffer& buffer, Lock& lock) {
    if (SoundFile* file = SoundFile::Get()) {
        const double gain = m_level == SL_MILLIBEL_MIN ? 0 : std::pow(10, m_level / 2000.0);
        file->Add({buffer.samples, buffer.count}, m_rate, m_channels, gain);
    }
    constexpr int64_t kLongestSleep = 2000;
    const auto duration = static_cast<int64_t>(buffer.count / m_channels * 1'000'000 / m_rate);
    m_heardUntil += duration;
    for (int64_t left; !m_isEnding && (left = m_heardUntil - z48PClock::Steady()) > 0;) {
        m_changed.wait_for(lock, std::chrono::microseconds(std::min(left, kLongestSleep)));
    }
}

void Player::SetState(SLuint32 state) {
    const Lock lock(m_lock);
    m_state = state;
    m_changed.notify_all();
}

void Player::Enqueue(const void* samples, SLuint32 size) {
    const Lock lock(m_lock);
    m_queue.push_back({static_cast<const int16_t*>(samples), size / sizeof(int16_t)});
    m_changed.notify_all();
}

const SLPlayItf_ Player::kPlay = {
    .SetPlayState =
        [](SLPlayItf self, SLuint32 state) {
            Interface<SLPlayItf_, Player>::Of(self).SetState(state);
            return SLresult{SL_RESULT_SUCCESS};
        },
};

const SLBufferQueueItf_ Player::kQueue = {
    .Enqueue =
        [](SLBufferQueueItf self, const void* buffer, SLuint32 size) {
            Interface<SLBufferQueueItf_, Player>::Of(self).Enqueue(buffer, size);
            return SLresult{SL_RESULT_SUCCESS};
        },
    .RegisterCallback =
        [](SLBufferQueueItf self, slBufferQueueCallback callback, void* context) {
            Player& player = Interface<SLBufferQueueItf_, Player>::Of(self);
            const Lock lock(player.m_lock);
            player.m_callback = callback;
            player.m_context = context;
            return SLresult{SL_RESULT_SUCCESS};
        },
};

const SLVolumeItf_ Player::kVolume = {
    .SetVolumeLevel =
        [](SLVolumeItf self, SLmillibel level) {
            Player& player = Interface<SLVolumeItf_, Player>::Of(self);
            const Lock lock(player.m_lock);
            player.m_level = level;
            return SLresult{SL_RESULT_SUCCESS};
        },
    .GetMaxVolumeLevel =
        [](SLVolumeItf, SLmillibel* level) {
            *level = 0;
            return SLresult{SL_RESULT_SUCCESS};
        },
};

class Engine final : public Thing {
public:
    const void* Find(SLInterfaceID id) override { return id == SL_IID_ENGINE ? &m_engine : nullptr; }

private:
    static constexpr SLEngineItf_ kFunctions = {
        .CreateAudioPlayer =
            [](SLEngineItf, SLObjectItf* player, SLDataSource* source, SLDataSink*, SLuint32, const SLInterfaceID*,
               const SLboolean*) {
                const auto& format = *static_cast<const SLDataFormat_PCM*>(source->pFormat);
                if (format.formatType != SL_DATAFORMAT_PCM || format.bitsPerSample != 16)
                    return SLresult{SL_RESULT_PARAMETER_INVALID};
                *player = (new Player(format))->Get();
                return SLresult{SL_RESULT_SUCCESS};
            },
        .CreateOutputMix =
            [](SLEngineItf, SLObjectItf* mix, SLuint32, const SLInterfaceID*, const SLboolean*) {
                *mix = (new Thing)->Get();
                return SLresult{SL_RESULT_SUCCESS};
            },
    };
    Interface<SLEngineItf_, Engine> m_engine{&kFunctions, this};
};

}  // namespace

SLresult slCreateEngine(SLObjectItf* engine, SLuint32, const SLEngineOption*, SLuint32, const SLInterfaceID*,
                        const SLboolean*) {
    *engine = (new Engine)->Get();
    return SL_RESULT_SUCCESS;
}
