/*
 * Plays 16-bit samples through an OpenSL ES buffer queue, with a single buffer that is filled
 * again and again. Start queues silence; when that has been played, the library's callback asks
 * the observer for data, queues it and is called again after it. Without data the observer decides
 * between stopping and a short silence that keeps the callbacks coming. m_hasBuffer settles
 * whether the starting thread or the callback may write to the buffer.
 */
#include "Platform/Sound/OpenSLESWaveOut.h"

#include <algorithm>
#include <cmath>

#include "Platform/Core/Log.h"

namespace {

// The format takes the number of the failed call's result.
#define Z48_SL_CALL(call, format)             \
    do {                                      \
        if (const SLresult result = (call)) { \
            Z48_LOG(Error, format, result);   \
            return false;                     \
        }                                     \
    } while (false)

// In thousandths of a hertz and indexed by ERate, so both must keep the same order.
constexpr SLmilliHertz kRates[] = {8'000'000, 11'025'000, 22'050'000, 44'100'000};
constexpr size_t kSilence = 512;  // bytes that bridge a gap

}  // namespace

z48PWaveOutDevice::ERate z48PWaveOutDevice::GetRateClass(uint32_t rate) {
    // 10000 Hz still counts as Hz8000 and 12000 as Hz11025; whatever is above 25000, such as
    // 48000, becomes Hz44100.
    if (rate < 10001) return ERate::Hz8000;
    if (rate < 18001) return ERate::Hz11025;
    return rate < 25001 ? ERate::Hz22050 : ERate::Hz44100;
}

z48PWaveOutDevice::z48PWaveOutDevice(z48PWaveOutObserver& observer, const TFormat& format)
    : m_observer(observer), m_format(format) {
    m_isReady = Create() && CreatePlayer();
}

z48PWaveOutDevice::~z48PWaveOutDevice() {
    Stop();
    // The player goes first because it feeds the output mix, and the engine last because it made
    // both. An object is null where creation stopped early.
    for (const SLObjectItf object : {m_playerObject, m_outputMix, m_engineObject}) {
        if (object) (*object)->Destroy(object);
    }
}

bool z48PWaveOutDevice::Create() {
    // Calls come from the owner's thread and from the callback's.
    const SLEngineOption options[] = {{SL_ENGINEOPTION_THREADSAFE, SL_BOOLEAN_TRUE}};
    Z48_SL_CALL(slCreateEngine(&m_engineObject, 1, options, 0, nullptr, nullptr), "slCreateEngine failed %d");
    Z48_SL_CALL((*m_engineObject)->Realize(m_engineObject, SL_BOOLEAN_FALSE), "Realize(sl failed %d");
    Z48_SL_CALL((*m_engineObject)->GetInterface(m_engineObject, SL_IID_ENGINE, &m_engine), "GetInterface failed %d");
    const SLInterfaceID ids[] = {SL_IID_ENVIRONMENTALREVERB};
    const SLboolean required[] = {SL_BOOLEAN_FALSE};
    Z48_SL_CALL((*m_engine)->CreateOutputMix(m_engine, &m_outputMix, 1, ids, required), "CreateOutputMix failed %d");
    Z48_SL_CALL((*m_outputMix)->Realize(m_outputMix, SL_BOOLEAN_FALSE), "Realize(OutputMix failed %d");
    return true;
}

bool z48PWaveOutDevice::CreatePlayer() {
    SLDataLocator_BufferQueue queue = {SL_DATALOCATOR_BUFFERQUEUE, 4};
    SLDataFormat_PCM format = {.formatType = SL_DATAFORMAT_PCM,
                               .numChannels = m_format.isStereo ? 2U : 1U,
                               .samplesPerSec = kRates[static_cast<size_t>(m_format.rate)],
                               .bitsPerSample = 16,
                               .containerSize = 16,
                               .channelMask = SL_SPEAKER_FRONT_CENTER,
                               .endianness = SL_BYTEORDER_LITTLEENDIAN};
    SLDataSource source = {&queue, &format};
    SLDataLocator_OutputMix mix = {SL_DATALOCATOR_OUTPUTMIX, m_outputMix};
    SLDataSink sink = {&mix, nullptr};
    const SLInterfaceID ids[] = {SL_IID_BUFFERQUEUE, SL_IID_VOLUME};
    const SLboolean required[] = {SL_BOOLEAN_TRUE, SL_BOOLEAN_TRUE};
    Z48_SL_CALL((*m_engine)->CreateAudioPlayer(m_engine, &m_playerObject, &source, &sink, 2, ids, required),
                "CreateAudioPlayer failed %d");

    const SLObjectItf player = m_playerObject;
    Z48_SL_CALL((*player)->Realize(player, SL_BOOLEAN_FALSE), "Realize(player failed %d");
    Z48_SL_CALL((*player)->GetInterface(player, SL_IID_PLAY, &m_player), "GetInterface(player failed %d");
    Z48_SL_CALL((*player)->GetInterface(player, SL_IID_BUFFERQUEUE, &m_queue), "GetInterface(player failed %d");
    const slBufferQueueCallback callback = [](SLBufferQueueItf, void* device) {
        static_cast<z48PWaveOutDevice*>(device)->OnBufferPlayed();
    };
    Z48_SL_CALL((*m_queue)->RegisterCallback(m_queue, callback, this), "RegisterCallback(bufferQueueItf failed %d");

    if (const SLresult result = (*player)->GetInterface(player, SL_IID_VOLUME, &m_volume)) {
        Z48_LOG(Error, "GetInterface(OutputMix SL_IID_VOLUME failed %d %p", result, static_cast<const void*>(m_volume));
        // Not fatal: the sound plays at its default level, and SetVolume answers true without
        // doing anything.
        m_volume = nullptr;
    } else {
        (*m_volume)->GetMaxVolumeLevel(m_volume, &m_maxVolume);
    }
    return true;
}

bool z48PWaveOutDevice::Start() {
    // The silence has to be queued before playing starts, as its end brings the first callback.
    // After a pause the old buffer may still be queued; then nothing is added and playing goes on
    // with it.
    if (!m_isReady || !EnqueueSilence(m_buffer.size())) return false;
    Z48_SL_CALL((*m_player)->SetPlayState(m_player, SL_PLAYSTATE_PLAYING),
                "SetPlayState( playItf, SL_PLAYSTATE_PLAYING ) failed %d");
    return true;
}

bool z48PWaveOutDevice::Enqueue(size_t size) {
    Z48_SL_CALL((*m_queue)->Enqueue(m_queue, m_buffer.data(), static_cast<SLuint32>(size)),
                "Enqueue(bufferQueueItf, buffer, bufferSize) failed %d");
    return true;
}

// A paused or stopped output may still have its buffer.
bool z48PWaveOutDevice::EnqueueSilence(size_t size) {
    // The exchange claims the buffer in one step, so it is not overwritten while it is queued or
    // while OnBufferPlayed fills it.
    if (m_hasBuffer.exchange(true)) return true;
    std::fill_n(m_buffer.begin(), size, 0);
    if (Enqueue(size)) return true;
    m_hasBuffer = false;
    return false;
}

bool z48PWaveOutDevice::Stop() {
    return m_isReady && (*m_player)->SetPlayState(m_player, SL_PLAYSTATE_STOPPED) == SL_RESULT_SUCCESS;
}

bool z48PWaveOutDevice::Pause() {
    return m_isReady && (*m_player)->SetPlayState(m_player, SL_PLAYSTATE_PAUSED) == SL_RESULT_SUCCESS;
}

// Half of it is half the amplitude: the library counts in hundredths of a decibel.
bool z48PWaveOutDevice::SetVolume(int32_t percent) {
    if (!m_isReady) return false;
    if (!m_volume) return true;
    // 50 gives 2000 * log10(0.5), about -602, and 10 gives -2000. Zero has no logarithm and takes
    // the lowest level; the max below keeps the sum within the 16 bits of SLmillibel.
    const double loss = percent > 0 ? 2000 * std::log10(std::min(percent, 100) / 100.0) : SL_MILLIBEL_MIN;
    const auto level = static_cast<SLmillibel>(std::max<double>(m_maxVolume + loss, SL_MILLIBEL_MIN));
    (*m_volume)->SetVolumeLevel(m_volume, level);
    return true;
}

void z48PWaveOutDevice::OnBufferPlayed() {
    if (const uint32_t size = m_observer.GetData(m_buffer)) {
        // If this fails no callback follows, and the cleared flag lets EnqueueSilence claim the
        // buffer again.
        m_hasBuffer = Enqueue(size);
        return;
    }
    // Cleared before the question: once StopWhenIdle has stopped the output, another thread may
    // start it at once, and that Start has to find the buffer free.
    m_hasBuffer = false;
    if (!m_observer.StopWhenIdle(*this)) EnqueueSilence(kSilence);
}
