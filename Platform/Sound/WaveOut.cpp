#include "Platform/Sound/WaveOut.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "Platform/Core/MainThreadDispatcher.h"

using namespace z48Api;

z48PWaveOut::~z48PWaveOut() {
    Stop();
    m_output.reset();
    {
        z48PMutexLock lock(m_lock);
        RequestStop();
        m_changed.NotifyAll();
    }
    Join();
}

// --- Engine thread

EApiResult z48PWaveOut::Play(std::unique_ptr<ISoundSource> source, IProgressListener* listener, uint8_t maxSeconds) {
    if (IsPlaying()) {
        if (listener) listener->NotifyComplete(KInUse, nullptr);
        return KInUse;
    }
    // While nothing plays, decoder and output belong to this thread.
    if (!source || !m_decoder.Open(*source, maxSeconds)) return KBadArgument;
    if (!PrepareOutput(m_decoder.GetRate(), m_decoder.GetChannels()) || !(IsStarted() || Start())) {
        m_decoder.Close();
        return KFailed;
    }
    bool isOutputRunning;
    {
        z48PMutexLock lock(m_lock);
        m_source = std::move(source);
        m_listener = listener;
        m_isStartDue = true;
        m_begin = m_fill = 0;
        m_state = EState::Playing;
        isOutputRunning = std::exchange(m_isOutputRunning, true);
        m_changed.NotifyAll();
    }
    if (isOutputRunning || m_output->Start()) return KNoError;
    {
        z48PMutexLock lock(m_lock);
        m_isOutputRunning = false;
    }
    Stop();
    return KFailed;
}

// Another format takes another output.
bool z48PWaveOut::PrepareOutput(uint32_t rate, uint32_t channels) {
    const z48PWaveOutDevice::TFormat format = {z48PWaveOutDevice::GetRateClass(rate), channels == 2};
    if (m_output && m_output->IsReady() && m_output->GetFormat() == format) return true;
    m_output.reset();
    {
        z48PMutexLock lock(m_lock);
        m_isOutputRunning = false;
    }
    m_output.reset(new z48PWaveOutDevice(*this, format));
    return m_output && m_output->SetVolume(m_volume);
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
    IProgressListener* listener;
    {
        z48PMutexLock lock(m_lock);
        if (m_state == EState::Idle) return;
        m_state = EState::Idle;
        m_changed.NotifyAll();
        while (m_isDecoding) m_changed.Wait(m_lock);
        DropSource();
        listener = std::exchange(m_listener, nullptr);
    }
    if (listener) listener->NotifyComplete(KCancelled, nullptr);
}

void z48PWaveOut::DropSource() {
    m_decoder.Close();
    m_source.reset();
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
        if (std::exchange(m_isStartDue, false) && m_listener) z48PMainThreadCall(m_listener).NotifyStart(false);
        m_isDecoding = true;
        m_lock.Unlock();
        const int32_t count = m_decoder.Read(space.data(), static_cast<uint32_t>(space.size()));
        m_lock.Lock();
        m_isDecoding = false;
        if (m_state == EState::Playing) OnDecoded(count);
        m_changed.NotifyAll();
    }
}

void z48PWaveOut::OnDecoded(int32_t count) {
    if (count > 0) {
        m_fill += static_cast<size_t>(count);
        return;
    }
    DropSource();
    m_state = EState::Draining;
}

// What lies there in one piece.
std::span<uint8_t> z48PWaveOut::GetFreeSpace() {
    const size_t end = (m_begin + m_fill) % m_ring.size();
    return std::span(m_ring).subspan(end, std::min(m_ring.size() - m_fill, m_ring.size() - end));
}

// --- The output's thread

uint32_t z48PWaveOut::GetData(std::span<uint8_t> buffer) {
    z48PMutexLock lock(m_lock);
    while (m_state == EState::Playing && m_fill == 0) m_changed.Wait(m_lock);
    if (m_state == EState::Idle) return 0;
    const size_t count = std::min({buffer.size(), m_fill, m_ring.size() - m_begin});
    if (count == 0) {
        try {
            if (m_listener) z48PMainThreadCall(m_listener).NotifyComplete(KNoError, nullptr);
        } catch (const std::bad_alloc&) {
            return 0;  // silence follows, and the end is told after it
        }
        m_state = EState::Idle;
        m_listener = nullptr;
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
    if (m_state != EState::Idle) return false;
    output.Stop();
    m_isOutputRunning = false;
    return true;
}
