// Brings the weather of the cells that the map shows, see WeatherTile.h, from the weather service into their files.
//
// Engine thread only.
#pragma once

#include "Engine/DynamicMapContent/Downloader.h"
#include "Engine/DynamicMapContent/WeatherReply.h"
#include "Engine/MapRes/WeatherExtension.h"

class IWeatherTileListener {
public:
    // The cell has a new file, or that which it has counts longer.
    virtual void OnTileDownloaded(uint32_t key) = 0;

protected:
    ~IWeatherTileListener() = default;
};

class CWeatherDownloader final : public z48PHeapObject, private IContentDownload, private z48PTimerObserver {
public:
    using TRequests = IWeatherScene::TRequests;

    // The folder of the tile files, with its closing '/'.
    CWeatherDownloader(IWeatherTileListener& listener, z48PWTextRef folder);

    // One download at a time: false while one runs.
    bool Download(z48PATextRef url, const TRequests& requests);
    bool IsRunning() const { return !m_fileName.IsEmpty(); }
    // Whether it is of no use to ask for the cell: it is on its way, or the service has failed to tell it not long ago.
    bool IsPending(uint32_t key) const;

private:
    using TKeys = CWeatherReplyReader::TKeys;

    z48PWString GetFolder() const override { return m_folder; }
    z48PWString GetFileName() const override { return m_fileName; }
    void NotifyStart(bool) override {}
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;
    void TimerEvent() override;

    void End(int32_t code, const TKeys& arrived);

    IWeatherTileListener& m_listener;
    const z48PWString m_folder;
    z48PWString m_fileName;                   // of the reply, while a download runs
    TKeys m_asked;                            // by that download
    z48std::map<uint32_t, int64_t> m_pauses;  // their ends, by cell and by the steady clock
    z48PHttpDownload m_job;
    CWeatherReplyReader m_reader;
    z48PTimer m_timer;  // while the reply is read
};
