// Opens and closes the engine's connection to the map server, tells Java how downloads go, and proposes to install the
// map of a country that the user keeps looking at online.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "Engine/Api/Network.h"
#include "native/Jni/TString.h"

class JNIEngine;

// Hears what the engine tells of the connection, from its construction to its end. There is room for 16 of them.
class NetworkServiceListener {
public:
    enum class TNSOnlineFailReason : int32_t {};

    NetworkServiceListener();
    virtual ~NetworkServiceListener();
    NetworkServiceListener(const NetworkServiceListener&) = delete;
    NetworkServiceListener& operator=(const NetworkServiceListener&) = delete;

    virtual void OnDownloadSpeedUpdate(int32_t bytesPerSecond) = 0;
    virtual void OnConnectionStatusUpdate(bool isOnline) = 0;
    virtual void OnOnlineModeFailed(TNSOnlineFailReason reason) = 0;

private:
    int32_t m_slot = -1;
};

class NetworkService final : public z48Api::IOffboardListener {
public:
    explicit NetworkService(JNIEngine& engine);
    ~NetworkService() override;

    // The connection stays allowed as long as someone has it open, and for a minute after, unless the user has switched
    // online mode off. Both answer how many do.
    int32_t OpenConnection();
    int32_t CloseConnection();
    // At once, whoever has it open. One that is allowed but doesn't work is made anew.
    void setConnectionStatus1(bool isWanted);
    // Whether the map server answers.
    bool getConnectionStatus() const { return m_isOnline; }

    // At every tick: Java hears when nothing has come for a while.
    void checkDownloadStatus();
    void resetDownloadStatus() { m_isDownloading = false; }
    void resetMapTileCounting();

private:
    using TString = z48Api::TString;
    using IString = z48Api::IString;

    void OnDataRequested() override;
    void OnDataReceived() override;
    void OnDataTransferred(int32_t upload, int32_t download) override;
    void OnDownloadSpeedUpdate(int32_t bytesPerSecond) override;
    void OnConnectionStatusUpdate(bool isOnline) override;
    void OnOnlineModeFailed(TOnlineFailReason reason) override;
    bool OnMapTileRequired(const IString& countryCode) override;
    bool OnlineModeAction(TOnlineModeAction action, const z48Api::IList<IString>& countryCodes) override;
    bool OnServerConnectionRequired() override;

    int32_t RunDelayedClose();
    void ResumeAfterFullCard();
    void TellDownloading(bool isDownloading);
    void ProposeMap(const TString& countryCode);
    TString GetCountryName(const TString& countryCode) const;

    JNIEngine& m_engine;
    int32_t m_connections = 0;
    bool m_isOnline = false;
    bool m_isDownloading = false;  // as Java was told
    int64_t m_lastSpeedTime = 0;   // steady, microseconds
    // Online mode has ended because the card was full: when to look again whether there is room.
    std::optional<int64_t> m_nextLookForRoom;

    // The countries of the last tiles that had to be fetched, in a ring; empty texts where there is none.
    std::array<TString, 20> m_tileCountries;
    size_t m_nextTile = 0;
    std::vector<TString> m_proposed;
};
