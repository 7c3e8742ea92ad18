// Requests that bring content onto the phone.
#pragma once

#include "native/Jni/TString.h"
#include "native/Store/StoreProgressListener.h"

// Keeps the phone's Wi-Fi awake as long as anybody holds one.
class WifiLock {
public:
    WifiLock() = default;
    ~WifiLock() { Set(false); }
    WifiLock(const WifiLock&) = delete;

    void Set(bool isHeld);

private:
    bool m_isHeld = false;
};

// One item, which Java may pause or cancel. A download that was paused or cut goes on where it has stopped.
//
// Java hears its progress by the item's id, also when a later one has taken over the tasks. Then that is all it hears.
class DownloadProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;
    void Start() override;
    void GiveWayTo(const StoreProgressListener* next) override;
    bool IsTransferring() const override { return m_isTransferring; }
    int64_t GetItemId() const { return m_nItemId; }

    void Pause();
    void Stop();

private:
    void OnNotifyStart(bool determinate) override;
    void OnNotifyProgress(int32_t percent) override;
    void OnNotifyComplete(int32_t reason) override;
    bool BringsContent() const override { return true; }

    void Download();
    void OnDownloaded();
    void Finish();
    void OnStopped();
    void SetDefaultVoice() const;

    // Asks the item for that end.
    template <class Ask>
    void EndAs(LISTENERSTATE end, Ask ask);

    bool m_isTransferring = false;
    bool m_bPausedByUser = false;
    bool m_bDownloadLatest = false;
    WifiLock m_wifiLock;
};

// The first map that the store has for a country. Java knows no item, and hears its progress by the id 0.
class DownloadCountryMapProgressListener final : public StoreProgressListener {
public:
    DownloadCountryMapProgressListener(StoreSession& session, const z48Api::TString& country)
        : StoreProgressListener(session), m_strCountry(country) {}
    void Start() override;
    bool IsTransferring() const override { return m_eNextState == Finishing; }

private:
    void OnNotifyStart(bool determinate) override;
    void OnNotifyComplete(int32_t reason) override;
    bool BringsContent() const override { return true; }
    void Download();
    void Finish() const;

    const z48Api::TString m_strCountry;
};
