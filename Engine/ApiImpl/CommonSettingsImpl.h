// The settings that concern the whole engine and not one view of the map. The engine owns them.
//
// Engine thread only; the host's network provider reports there, too.
#pragma once

#include <atomic>

#include "Engine/Api/Network.h"
#include "Engine/ApiImpl/InstalledVoices.h"
#include "Engine/Managers/EngineOwner.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Internet/TrafficCounter.h"

class CCommonSettingsImpl final : public IEngineSettings,
                                  public z48PHeapObject,
                                  private z48Api::INetworkListener,
                                  private ITrafficCounterListener {
    using EApiResult = z48Api::EApiResult;

public:
    explicit CCommonSettingsImpl(CEngine& engine);
    ~CCommonSettingsImpl() override;

    // --- For the engine

    vec2i GetDpi() const override { return m_dpi; }
    TLanguageCode GetLabelLanguage() const override;
    z48Api::IOffboardListener* GetOffboardListener() const override { return m_offboardListener; }
    z48Api::ICommandLogObserver* GetFrameRecorder() const override { return m_frameRecorder; }
    bool RequestConnection() override;

    // --- For the host

    bool GetUseMetric() const override { return m_useMetric; }
    void SetUseMetric(bool metric) override;
    bool GetUseImperial() const override { return !m_useMetric; }
    void SetUseImperial(bool imperial) override { SetUseMetric(!imperial); }

    EApiResult SetDpi(int32_t x, int32_t y) override;
    void GetDpi(int32_t& x, int32_t& y) const override;

    EApiResult GetLanguage(z48Api::ILanguage*& language) const override;
    EApiResult GetLanguages(z48Api::IList<z48Api::ILanguage>*& languages) override;
    EApiResult GetBestLanguage(z48Api::ILanguage*& best, const z48Api::ILanguageCode& language,
                               const z48Api::ILanguageCode& country, const z48Api::ILanguageCode& script,
                               int32_t variant) override;
    EApiResult SetLanguage(const z48Api::IString& name) override;
    EMapLanguage GetMapLanguage() const override { return m_mapLanguage; }
    void SetMapLanguage(EMapLanguage language) override;

    EApiResult GetVoice(z48Api::IVoice*& voice) const override;
    EApiResult GetVoices(z48Api::IList<z48Api::IVoice>*& voices) override;
    EApiResult FindVoices(z48Api::IList<z48Api::IVoice>*& voices, const z48Api::ILanguageCode& language,
                          const z48Api::ILanguageCode& country) override;
    EApiResult SetVoice(const z48Api::IString& name) override;
    EApiResult SetVoiceByFile(const z48Api::IString& file) override;

    bool GetAllowConnection() const override { return m_isOnline; }
    void SetAllowConnection(bool allow) override;
    void SetNetworkProvider(z48Api::INetworkProvider* provider) override;
    z48Api::INetworkProvider* GetNetworkProvider() const override { return m_networkProvider; }
    void SetOffboardListener(z48Api::IOffboardListener* listener) override;
    void SetFrameRecorder(z48Api::ICommandLogObserver* observer) override { m_frameRecorder = observer; }
    void SetConnectTimeout(int32_t seconds) override;
    int32_t GetConnectTimeout() const override { return m_connectTimeout; }
    void SetTimeout(int32_t seconds) override;
    int32_t GetTimeout() const override { return m_timeout; }

    EApiResult SetTilesMaxSpace(int32_t kilobytes) override;
    int32_t GetTilesMaxSpace() const override { return m_tilesMaxSpace; }
    void SetTilesAutoCleanup(bool on) override { m_tilesAutoCleanup = on; }
    bool GetTilesAutoCleanup() const override { return m_tilesAutoCleanup; }
    void SetDataSaveLocation(EStorage storage) override;
    EStorage GetDataSaveLocation() const override;

    void SetApplicationName(const z48Api::IString& name) override {
        ThrowIfOutOfMemory(m_applicationName.Assign(name));
    }
    const z48Api::IString& GetApplicationName() const override { return m_applicationName; }
    void SetApplicationVersion(int32_t major, int32_t minor, int32_t build) override;
    void GetApplicationVersion(int32_t& major, int32_t& minor, int32_t& build) const override;

    void SetProcessValue(int32_t value) override;
    int32_t GetProcessValue() const override;

private:
    struct TVersion {
        int32_t major;
        int32_t minor;
        int32_t build;
    };

    bool LoadLanguage(const TLanguageCode& language);
    void ApplyLanguage();

    EApiResult RebuildVoices();
    void UseVoice(const z48ApiImpl::CVoiceImpl& voice);

    bool GoOnline();
    bool GoOffline();
    void OnConnectionRequestCompleted(int32_t code) override;
    void OnNetworkFailed(int32_t reason) override;
    void OnTraffic(int32_t sentKb, int32_t receivedKb) override;

    CEngine& m_engine;
    bool m_useMetric = true;
    vec2i m_dpi{250, 250};  // until the host tells
    std::atomic<EMapLanguage> m_mapLanguage = EAutomaticLanguage;
    z48ApiImpl::CVoiceImpl m_voice;
    z48ApiImpl::CInstalledVoices m_voices;

    bool m_isOnline = false;
    z48Api::INetworkProvider* m_networkProvider = nullptr;
    z48Api::IOffboardListener* m_offboardListener = nullptr;
    z48Api::ICommandLogObserver* m_frameRecorder = nullptr;
    int32_t m_connectTimeout = 25;
    int32_t m_timeout = 0;
    int32_t m_tilesMaxSpace = 0;
    bool m_tilesAutoCleanup = true;

    z48ApiImpl::CStringImpl m_applicationName;
    TVersion m_version;
};
