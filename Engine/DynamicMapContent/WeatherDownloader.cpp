/*
 * Asks the weather service for a set of cells, saves the reply to a temporary file and has a
 * background reader spread it over the tile files. A timer watches for the end of the reader, so
 * the listener is told from the timer and not from the reader's thread. The name of the temporary
 * file doubles as the running flag: it is set before the download starts and cleared in End or
 * when the start fails. Cells that did not arrive are paused before they count as worth asking for
 * again.
 */
#include "Engine/DynamicMapContent/WeatherDownloader.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr int32_t kTimeout = 10;  // seconds, to connect and for all
constexpr int64_t kPauseAfterFailure = 60 * z48PTime::kPerSecond;

// Keeps references to the address and the cells, so it must not outlive the call that it is made
// for.
class CTileRequest final : public IContentRequest {
public:
    CTileRequest(z48PATextRef url, const CWeatherDownloader::TRequests& tiles) : m_url(url), m_tiles(tiles) {}

    bool GetUrl(z48PAString& url) const override {
        url.Append(m_url);
        return true;
    }

    // The service expects the odd quotation marks and full stops.
    bool BuildBody(z48PAString& parameters) const override {
        z48PAString text, keys, stamps;
        for (const auto& [key, stamp] : m_tiles) {
            // Keys and stamps are built in the same pass, so the n-th stamp belongs to the n-th
            // key: cells 5 and 9 give "5|9" and, say, "100|200".
            const char* const separator = keys.IsEmpty() ? "" : "|";
            text.Format("%s%u", separator, key);
            keys.Append(text);
            text.Format("%s%lld", separator, static_cast<long long>(stamp.GetMicroseconds()));
            stamps.Append(text);
        }
        text.Format("GWI shop=9 free_service=1 type=1 ident=11 tile=1 resp_ver=1 univ_time=%lld tile_id=",
                    static_cast<long long>(z48PTime::GetCurrentTime().GetMicroseconds()));
        parameters.Append(text).Append(keys).Append(" upd_time=").Append(stamps).Append(" . \" devid=");
        parameters.Append(z48Platform::GetSystem()->GetApplicationId());
        parameters.Append("\". \" format=1 units=1 multi=1 curl_ts=1284340000");
        return true;
    }

private:
    z48PATextRef m_url;
    const CWeatherDownloader::TRequests& m_tiles;
};

}  // namespace

CWeatherDownloader::CWeatherDownloader(IWeatherTileListener& listener, z48PWTextRef folder)
    : m_listener(listener), m_folder(folder), m_job(kTimeout, kTimeout), m_reader(folder) {
    m_timer.AddObserver(this);
}

bool CWeatherDownloader::Download(z48PATextRef url, const TRequests& requests) {
    if (IsRunning()) return false;
    // Pauses that are over are removed here, so the map does not grow with every cell that once
    // failed.
    std::erase_if(m_pauses, [now = z48PClock::Steady()](const auto& pause) { return pause.second <= now; });
    m_asked.clear();
    for (const auto& request : requests) m_asked.insert(request.first);
    // Stands if the step is broken off before the download function has answered.
    int32_t code = httpOutOfMemory;
    z48PTryStep([&] {
        m_fileName = MakeTempFileName();
        code = StartDownloadPost(m_job, CTileRequest(url, requests), this);
    });
    if (code) m_fileName.Clear();
    return IsRunning();
}

bool CWeatherDownloader::IsPending(uint32_t key) const {
    const auto pause = m_pauses.find(key);
    // The end of the pause is compared with the clock, because pauses that are over stay in the
    // map until the next download.
    return (IsRunning() && m_asked.contains(key)) || (pause != m_pauses.end() && z48PClock::Steady() < pause->second);
}

void CWeatherDownloader::NotifyComplete(int32_t code, const z48Api::IString*) {
    constexpr uint32_t kLookEveryMs = 20;
    if (code) return End(code, {});
    bool isReading = false;
    z48PTryStep([&] {
        const z48PWString path = m_folder + m_fileName;
        // The timer comes first: a reader begun without it would finish with nobody to collect its
        // result.
        isReading = m_timer.StartRepeating(kLookEveryMs) && m_reader.Begin(path, m_asked);
        // A reader that has begun deletes the file itself; otherwise it has to be done here.
        if (!isReading) z48PFileUtils::DeleteFile(path);
    });
    if (!isReading) End(httpOutOfMemory, {});
}

void CWeatherDownloader::TimerEvent() {
    if (!m_reader.IsStarted()) End(m_reader.GetCode(), m_reader.GetArrived());
}

// What the reply did not tell waits for a while before it is asked for again.
void CWeatherDownloader::End(int32_t code, const TKeys& arrived) {
    m_timer.Stop();
    // Cleared before the listener is called, so that it may ask for the next download from there.
    m_fileName.Clear();
    // A failure does not discard the cells written before it: they are in the set of arrived ones
    // and are told below.
    if (code) {
        Z48_RAISE(excExternal, code);
        Z48_LOG(Error, "Weather extension: Error downloading tiles ( Err : %d )", code);
    }
    const int64_t askAgain = z48PClock::Steady() + kPauseAfterFailure;
    // The set is taken out first, so a download begun by the listener can fill m_asked without
    // disturbing this loop.
    for (const uint32_t key : std::exchange(m_asked, {})) {
        if (arrived.contains(key)) {
            m_listener.OnTileDownloaded(key);
        } else {
            m_pauses[key] = askAgain;
        }
    }
}
