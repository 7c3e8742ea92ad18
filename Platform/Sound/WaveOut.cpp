/*
 * Plays a list of sounds one after another, with a ring buffer between a decoding thread and the
 * output's thread. Run decodes into the ring and GetData empties it; m_lock guards the ring and
 * the state, and m_changed wakes those who wait for either. Playing turns into Draining once there
 * is no more to decode for the present output, and then into Idle or, when the next sound has
 * another format, into Changing. NotifyComplete then replaces the output and goes back to Playing.
 */
#include "Platform/Sound/WaveOut.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "Platform/Core/MainThreadDispatcher.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/TryStep.h"

using namespace z48Api;

z48PWaveOut::~z48PWaveOut() {
    Stop();
    // Goes before Forget, since the output's thread can still make main-thread calls to this
    // object through OnDrained.
    m_output.reset();
    if (z48PMainThreadDispatcher* dispatcher = z48Platform::GetMainThreadDispatcher()) dispatcher->Forget(this);
    {
        z48PMutexLock lock(m_lock);
        // Under the lock, so that Run cannot miss the wake-up between its check and its wait.
        RequestStop();
        m_changed.NotifyAll();
    }
    Join();
}

// --- Engine thread

EApiResult z48PWaveOut::Play(TSoundSources sources, IProgressListener* listener, uint8_t maxSeconds) {
    if (IsPlaying()) {
        if (listener) listener->NotifyComplete(KInUse, nullptr);
        return KInUse;
    }
    // While nothing plays, decoder and output belong to this thread.
    m_sources = std::move(sources);
    m_next = 0;
    m_result = KNoError;
    m_decoder.SetLimitSeconds(maxSeconds);
    const bool isReadable = OpenNext();
    if (!isReadable || !PrepareOutput() || !(IsStarted() || Start())) {
        DropSources();
        return isReadable ? KFailed : KBadArgument;
    }
    {
        z48PMutexLock lock(m_lock);
        m_listener = listener;
        m_isStartDue = true;
        m_begin = m_fill = 0;
        // Must be set before the output starts: in Idle GetData answers 0 and StopWhenIdle stops
        // the output again.
        m_state = EState::Playing;
        m_changed.NotifyAll();
    }
    if (StartOutput()) return KNoError;
    Stop();
    return KFailed;
}

z48PWaveOutDevice::TFormat z48PWaveOut::GetSoundFormat() const {
    return {z48PWaveOutDevice::GetRateClass(m_decoder.GetRate()), m_decoder.GetChannels() == 2};
}

// Another format takes another output.
bool z48PWaveOut::PrepareOutput() {
    const z48PWaveOutDevice::TFormat format = GetSoundFormat();
    if (m_output && m_output->IsReady() && m_output->GetFormat() == format) return true;
    // Done without the lock, as callbacks of the old output may be waiting for it.
    m_output.reset();
    {
        z48PMutexLock lock(m_lock);
        m_isOutputRunning = false;
    }
    return z48PTryStep([&] { m_output.reset(new z48PWaveOutDevice(*this, format)); }) && m_output->SetVolume(m_volume);
}

bool z48PWaveOut::StartOutput() {
    {
        z48PMutexLock lock(m_lock);
        // The output may still be running after the last sound, until its callback reaches
        // StopWhenIdle. It then picks up the new data by itself.
        if (std::exchange(m_isOutputRunning, true)) return true;
    }
    if (m_output->Start()) return true;
    z48PMutexLock lock(m_lock);
    m_isOutputRunning = false;
    return false;
}

// The next sound has another format.
void z48PWaveOut::NotifyComplete(int32_t, const IString*) {
    {
        z48PMutexLock lock(m_lock);
        if (m_state != EState::Changing) return;
    }
    if (!PrepareOutput()) return End(KFailed);
    {
        z48PMutexLock lock(m_lock);
        m_begin = m_fill = 0;
        m_state = EState::Playing;
        m_changed.NotifyAll();
    }
    if (!StartOutput()) End(KFailed);
}

void z48PWaveOut::SetVolume(int32_t percent) {
    m_volume = std::clamp(percent, 0, 100);
    if (m_output) m_output->SetVolume(m_volume);
}

bool z48PWaveOut::IsPlaying() const {
    z48PMutexLock lock(m_lock);
    return m_state != EState::Idle;
}

// The output stops by itself when it finds nothing more to play.
void z48PWaveOut::Stop() {
    End(KCancelled);
}

void z48PWaveOut::End(EApiResult code) {
    IProgressListener* listener;
    {
        z48PMutexLock lock(m_lock);
        if (m_state == EState::Idle) return;
        m_state = EState::Idle;
        m_changed.NotifyAll();
        while (m_isDecoding) m_changed.Wait(m_lock);
        // Decode uses the sources without the lock, hence the wait for m_isDecoding. The listener
        // is told after unlocking, so it may call IsPlaying or Play.
        DropSources();
        listener = std::exchange(m_listener, nullptr);
    }
    if (listener) listener->NotifyComplete(code, nullptr);
}

void z48PWaveOut::DropSources() {
    m_decoder.Close();
    m_sources.clear();
    m_next = 0;
}

bool z48PWaveOut::OpenNext() {
    m_decoder.Close();
    if (m_next == m_sources.size()) return false;
    const std::unique_ptr<ISoundSource>& source = m_sources[m_next++];
    if (source && m_decoder.Open(*source, m_decoder.GetLimitSeconds())) return true;
    // One unreadable sound ends the list: if the second of three fails, the first is played out,
    // the third is skipped and the listener gets KBadArgument.
    m_next = m_sources.size();
    m_result = KBadArgument;
    return false;
}

// --- The decoder's thread

void z48PWaveOut::Run() {
    z48PMutexLock lock(m_lock);
    while (ShouldRun()) {
        const std::span<uint8_t> space = GetFreeSpace();
        if (m_state != EState::Playing || space.empty()) {
            m_changed.Wait(m_lock);
            continue;
        }
        try {
            TellStart();
        } catch (const std::bad_alloc&) {
            // It is told before what is decoded next.
        }
        m_isDecoding = true;
        // Unlocked so that GetData can go on emptying the ring; it does not touch the free part
        // being written.
        m_lock.Unlock();
        const int32_t count = Decode(space);
        m_lock.Lock();
        m_isDecoding = false;
        if (m_state == EState::Playing) OnDecoded(count);
        m_changed.NotifyAll();
    }
}

void z48PWaveOut::TellStart() {
    if (m_isStartDue && m_listener) z48PMainThreadCall(m_listener).NotifyStart(false);
    m_isStartDue = false;
}

// From one sound into the next. 0 behind the last one, and before one for which the output has to be changed.
int32_t z48PWaveOut::Decode(std::span<uint8_t> space) {
    const auto read = [&] { return m_decoder.Read(space.data(), static_cast<uint32_t>(space.size())); };
    int32_t count = read();
    while (count <= 0) {
        // The decoder stays open before a change of format and is closed at the end; OnDecoded and
        // OnDrained tell the two apart by IsOpen.
        if (!OpenNext() || GetSoundFormat() != m_output->GetFormat()) return 0;
        count = read();
    }
    return count;
}

void z48PWaveOut::OnDecoded(int32_t count) {
    if (count > 0) {
        m_fill += static_cast<size_t>(count);
        return;
    }
    if (!m_decoder.IsOpen()) DropSources();
    m_state = EState::Draining;
}

// What lies there in one piece.
std::span<uint8_t> z48PWaveOut::GetFreeSpace() {
    const size_t end = (m_begin + m_fill) % m_ring.size();
    // In a ring of 100 bytes with m_begin 70 and m_fill 50, all 50 free bytes follow from 20. With
    // m_begin 10 they start at 60, and only the 40 up to the edge are given.
    return std::span(m_ring).subspan(end, std::min(m_ring.size() - m_fill, m_ring.size() - end));
}

// --- The output's thread

void z48PWaveOut::OnDrained() {
    const bool goesOn = m_decoder.IsOpen();
    try {
        TellStart();
        if (IProgressListener* const told = goesOn ? this : m_listener) {
            z48PMainThreadCall(told).NotifyComplete(m_result, nullptr);
        }
    } catch (const std::bad_alloc&) {
        return;  // silence follows, and this is told after it
    }
    // GetData holds the lock throughout, so NotifyComplete cannot look at the state before it is
    // Changing.
    m_state = goesOn ? EState::Changing : EState::Idle;
    if (!goesOn) m_listener = nullptr;
}

uint32_t z48PWaveOut::GetData(std::span<uint8_t> buffer) {
    z48PMutexLock lock(m_lock);
    while (m_state == EState::Playing && m_fill == 0) m_changed.Wait(m_lock);
    if (m_state == EState::Idle || m_state == EState::Changing) return 0;
    const size_t count = std::min({buffer.size(), m_fill, m_ring.size() - m_begin});
    if (count == 0) {
        OnDrained();
        return 0;
    }
    std::memcpy(buffer.data(), m_ring.data() + m_begin, count);
    m_begin = (m_begin + count) % m_ring.size();
    m_fill -= count;
    m_changed.NotifyAll();
    return static_cast<uint32_t>(count);
}

bool z48PWaveOut::StopWhenIdle(z48PWaveOutDevice& output) {
    z48PMutexLock lock(m_lock);
    // Check and flag share one lock: either Play has already set Playing and the output runs on,
    // or StartOutput finds the flag cleared and starts it anew.
    if (m_state != EState::Idle) return false;
    output.Stop();
    m_isOutputRunning = false;
    return true;
}
