// Settings of the whole engine: units, languages, voices, the network and storage.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ICommonSettings {
public:
    enum EMapLanguage : int32_t { EAutomaticLanguage = 0, ENativeLanguage = 1 };
    enum class EStorage : int32_t { Primary = 0, Secondary = 1 };

    virtual ~ICommonSettings() = default;

    // One setting seen from both sides.
    virtual bool GetUseMetric() const = 0;
    virtual void SetUseMetric(bool metric) = 0;
    virtual bool GetUseImperial() const = 0;
    virtual void SetUseImperial(bool imperial) = 0;

    // Dots per inch of the screen, 86 to 400.
    virtual EApiResult SetDpi(int32_t x, int32_t y) = 0;
    virtual void GetDpi(int32_t& x, int32_t& y) const = 0;

    // Languages of the engine's texts. Objects and lists that are handed out belong to the caller.
    virtual EApiResult GetLanguage(ILanguage*& language) const = 0;
    virtual EApiResult GetLanguages(IList<ILanguage>*& languages) = 0;
    // The one that serves the wanted language best. The country and the script may be empty codes.
    virtual EApiResult GetBestLanguage(ILanguage*& best, const ILanguageCode& language, const ILanguageCode& country,
                                       const ILanguageCode& script, int32_t variant) = 0;
    // By its own name.
    virtual EApiResult SetLanguage(const IString& name) = 0;
    virtual EMapLanguage GetMapLanguage() const = 0;
    virtual void SetMapLanguage(EMapLanguage language) = 0;

    // Voices of spoken guidance.
    virtual EApiResult GetVoice(IVoice*& voice) const = 0;
    virtual EApiResult GetVoices(IList<IVoice>*& voices) = 0;
    virtual EApiResult FindVoices(IList<IVoice>*& voices, const ILanguageCode& language,
                                  const ILanguageCode& country) = 0;
    // An unknown name changes nothing and is no error.
    virtual EApiResult SetVoice(const IString& name) = 0;
    virtual EApiResult SetVoiceByFile(const IString& file) = 0;

    // Whether the engine may use the network. Going online fails when there is no place for map tiles: ask afterwards.
    virtual bool GetAllowConnection() const = 0;
    virtual void SetAllowConnection(bool allow) = 0;
    virtual void SetNetworkProvider(INetworkProvider* provider) = 0;
    virtual INetworkProvider* GetNetworkProvider() const = 0;
    virtual void SetOffboardListener(IOffboardListener* listener) = 0;
    // Seconds, for every later HTTP request; 0 takes the usual time.
    virtual void SetConnectTimeout(int32_t seconds) = 0;
    virtual int32_t GetConnectTimeout() const = 0;
    virtual void SetTimeout(int32_t seconds) = 0;
    virtual int32_t GetTimeout() const = 0;

    // Kilobytes of the folder for online map tiles; 0 sets no limit, other values are at least 10240.
    virtual EApiResult SetTilesMaxSpace(int32_t kilobytes) = 0;
    virtual int32_t GetTilesMaxSpace() const = 0;
    // Whether old tiles make room for new ones. Otherwise the engine goes offline when the folder is full.
    virtual void SetTilesAutoCleanup(bool on) = 0;
    virtual bool GetTilesAutoCleanup() const = 0;
    virtual void SetDataSaveLocation(EStorage storage) = 0;
    virtual EStorage GetDataSaveLocation() const = 0;

    // The host, as servers are told.
    virtual void SetApplicationName(const IString& name) = 0;
    virtual const IString& GetApplicationName() const = 0;
    virtual void SetApplicationVersion(int32_t major, int32_t minor, int32_t build) = 0;
    virtual void GetApplicationVersion(int32_t& major, int32_t& minor, int32_t& build) const = 0;

    // A number of the host that lasts as long as the process; only the first one other than 0 is kept.
    virtual void SetProcessValue(int32_t value) = 0;
    virtual int32_t GetProcessValue() const = 0;
};

}  // namespace z48Api
