// tour CARD OUT: starts the engine on a storage card as a phone would, lets it do a round of real work and stops it.
// What it made lies in the folder OUT.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <thread>

#include "Engine/Api/ApiCallLogger.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/RenderContext.h"
#include "Engine/Api/ServicesManager.h"
#include "Engine/ApiImpl/ApiContext.h"
#include "Engine/MapRes/WorldMap/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Z48WwmReader.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/FileUtils.h"
#include "Platform/Internet/HttpDownload.h"
#include "Platform/Numbers.h"
#include "Platform/SpanRenderer.h"
#include "Platform/StringImpl.h"
#include "Platform/db_database.h"
#include "Platform/db_table.h"
#include "Platform/pngp.h"
#include "host/AndroidLog.h"
#include "tests/support/HttpPeer.h"

namespace {

// A main loop in place of the phone's: the engine's timer ticks while it runs.
class CMainLoop : public z48Api::ITimerService {
public:
    void RegisterListener(z48Api::ITimerListener* listener) override { m_listener = listener; }
    void UnregisterListener() override { m_listener = nullptr; }
    int32_t StartTimer(int32_t periodMs) override {
        m_period = periodMs;
        return 0;
    }
    void StopTimer() override { m_period = 0; }

    template <class F>
    void RunWhile(F condition) {
        while (condition()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(m_period ? m_period : 20));
            if (m_period && m_listener) m_listener->OnTimer();
        }
    }

private:
    z48Api::ITimerListener* m_listener = nullptr;
    int32_t m_period = 0;
};

class CPhoneLog : public z48Api::IApiCallLogger {
public:
    void Log(const z48Api::IString&) override {}
    void EngineLog(TLogLevel, const char* text, uint32_t) override {
        __android_log_print(ANDROID_LOG_INFO, "VelmorEngineCpp", "Z48Log: %s", text);
    }
    TLogLevel GetLogLevel() const override { return ELogLevel::Info; }
};

// Prints how far something is and keeps how it ended.
class CProgress : public z48Api::IProgressListener {
public:
    explicit CProgress(const char* what) : m_what(what) {}
    void NotifyStart(bool) override {}
    void NotifyProgress(int32_t percent) override { std::printf("%s: %d %%\n", m_what, percent); }
    void NotifyComplete(int32_t code, const z48Api::IString*) override {
        m_code = code;
        m_isOver = true;
    }
    bool IsUnderWay() const { return !m_isOver; }
    int32_t GetCode() const { return m_code; }

private:
    const char* m_what;
    bool m_isOver = false;
    int32_t m_code = 0;
};

bool Tell(const char* what, bool worked) {
    std::printf("%s: %s\n", what, worked ? "done" : "FAILED");
    return worked;
}

bool ShowTexts() {
    CStringResourceManager& texts = *z48GetStringResourceManager();
    for (const auto& language : texts.GetAvailableLanguages()) {
        if (!texts.SetCurrentLanguage(language.code)) return false;
        constexpr int32_t kTurnRight = 24;
        z48PWString country;
        CZ48WwmReader::GetCountryDisplayName(static_cast<uint8_t>(CZ48WwmReader::FindCountryByIso3("CHE")), country);
        std::printf("  %s: %s, %s\n", z48PAString(language.name).c_str(),
                    z48PAString(texts.GetString(kTurnRight)).c_str(), z48PAString(country).c_str());
    }
    return true;
}

struct TPlace : z48PDbRecord {
    z48PWString name;

    bool Load(z48PStream& stream) override { return stream.Read(name); }
    bool Save(z48PStream& stream) override { return stream.Write(name); }
};

// Saves places in a database and finds them again.
bool KeepPlaces(const z48PWString& path) {
    using TTable = z48PDbTable<uint32_t, 15>;
    const char16_t* const names[] = {u"Home", u"Work", u"Harbour"};
    {
        z48PDbDatabase database;
        TTable places;
        if (!database.Create(path) || !places.Create(database, u"places", {.uniqueKeys = true})) return false;
        TPlace place;
        for (uint32_t id = 0; id < std::size(names); ++id) {
            place.name = names[id];
            if (!places.Insert(id, place)) return false;
        }
        if (!database.Close()) return false;
    }
    z48PDbDatabase database;
    TTable places;
    TPlace place;
    return database.Open(path, true) && places.Open(database, u"places") && places.ReadRecord(places.Find(2), place) &&
           place.name == names[2];
}

// A road that winds over a meadow.
bool DrawPicture(z48POffscreen& picture) {
    if (!picture.Create(480, 320, z48POffscreen::clrDepthRGB, z48POffscreen::clrTypeBGR, 1)) return false;
    std::fill_n(picture.GetBits(), picture.GetInfo().GetSize(), uint8_t{0xD8});
    z48PSpanRenderer24 pen(picture);
    if (!pen.AttachRasterizer()) return false;
    pen.SetClipRect({0, 0, picture.GetWidth() - 1, picture.GetHeight() - 1});
    const vec2i road[] = {{-20, 260}, {90, 230}, {160, 120}, {250, 90}, {330, 170}, {410, 180}, {500, 60}};
    pen.DrawPolyline(road, 26, 0x805020);
    pen.DrawPolyline(road, 20, 0xF0B040);
    return true;
}

// Serves a picture on this machine and fetches it as the engine fetches its content.
bool FetchPicture(const z48PWString& folder, CMainLoop& loop) {
    z48POffscreen picture;
    std::string bytes(1 << 20, '\0');
    uint32_t size = static_cast<uint32_t>(bytes.size());
    if (!DrawPicture(picture) || !z48Platform::PngSaveToMemory(bytes.data(), size, picture)) return false;
    bytes.resize(size);

    HttpPeer server;
    server.Answer("/road.png", HttpPeer::File(bytes));
    z48PHttpDownload::TRequest request;
    request.url.Assign(server.Url("/road.png"));
    request.folder = folder;
    request.fileName = u"road.png";
    z48PHttpDownload download;
    CProgress progress("download");
    if (download.Start(&progress, request) != 0) return false;
    loop.RunWhile([&] { return progress.IsUnderWay(); });

    z48POffscreen fetched;
    return progress.GetCode() == 0 &&
           z48Platform::PngLoadFromFile(download.GetFilePath(), fetched, z48POffscreen::typeMemory, 0,
                                        z48POffscreen::clrTypeBGR, 1) &&
           fetched.GetWidth() == picture.GetWidth();
}

// The countries in their colours, as the engine reads them from its world map.
bool DrawCountries(const z48PWString& worldMap, const z48PWString& path) {
    constexpr int32_t kUnitsPerPixel = 30000;
    constexpr vec2i kTopLeft = {-18000000, 8500000};
    constexpr uint32_t kSea = 0xF0DCC8;
    CZ48WwmReader reader;
    if (!reader.Open(worldMap)) return false;
    z48POffscreen sheet(1200, 480, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 1);
    sheet.GradientFill({0, 0, sheet.GetWidth(), sheet.GetHeight()}, kSea, kSea);

    // Row by row, between the places where the outline crosses the row.
    z48std::vector<int32_t> crossings;
    const auto fill = [&](const CZ48WWmInfo::TAreaRecord& land) {
        const uint32_t color = CZ48WwmReader::GetCountryColor(land.country);
        for (int32_t y = 0; y < sheet.GetHeight(); ++y) {
            const int32_t latitude = kTopLeft.y - y * kUnitsPerPixel;
            crossings.clear();
            for (size_t i = 0; i < land.points.size(); ++i) {
                const vec2i& a = land.points[i];
                const vec2i& b = land.points[(i + 1) % land.points.size()];
                if ((a.y > latitude) == (b.y > latitude)) continue;
                const double part = double(latitude - a.y) / (b.y - a.y);
                const double longitude = a.x + part * (double(b.x) - a.x);
                crossings.push_back(z48Round<int32_t>((longitude - kTopLeft.x) / kUnitsPerPixel));
            }
            std::sort(crossings.begin(), crossings.end());
            for (size_t i = 1; i < crossings.size(); i += 2) {
                sheet.GradientFill({crossings[i - 1], y, crossings[i], y + 1}, color, color);
            }
        }
    };
    for (uint32_t square = 0; square < reader.GetHeader().squareCount[0]; ++square) {
        if (!reader.ReadLands(square, 0, CZ48WwmReader::EDatabase::Base, fill)) return false;
    }
    return sheet.SavePNG(path);
}

// A small bitmap, as a phone's application has it.
class CBitmap : public z48Api::IBitmap {
public:
    explicit CBitmap(int32_t side)
        : m_pixels(side, side, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 1) {}

    EEncoding Encoding() const override { return EEncoding::Rgb24; }
    z48Api::TRect Viewport() const override { return {0, 0, m_pixels.GetWidth(), m_pixels.GetHeight()}; }
    uint8_t* Begin() override { return m_pixels.GetBits(); }
    void End() override {}
    z48Api::TScreenSize Size() const override { return {m_pixels.GetWidth(), m_pixels.GetHeight()}; }
    int32_t GetAlignment() const override { return 1; }

    z48POffscreen& GetPixels() { return m_pixels; }

private:
    z48POffscreen m_pixels;
};

// All icons side by side.
bool DrawIcons(const z48PWString& path) {
    constexpr int32_t kSide = 48;
    constexpr int32_t kColumns = 32;
    constexpr uint32_t kGround = 0xB8C4CC;
    z48Api::IIconDatabase* icons = z48Api::IServicesManager::ServicesManager(true)->GetIconDatabase();
    const int32_t count = icons ? icons->GetIconCount() : 0;
    if (count <= 0) return false;
    z48POffscreen sheet(kColumns * kSide, (count + kColumns - 1) / kColumns * kSide, z48POffscreen::clrDepthRGB,
                        z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 1);
    sheet.GradientFill({0, 0, sheet.GetWidth(), sheet.GetHeight()}, kGround, kGround);
    CBitmap cell(kSide);
    for (int32_t i = 0; i < count; ++i) {
        z48Api::IIcon* icon;
        if (icons->GetIconAt(icon, i) != 0) return false;
        cell.GetPixels().GradientFill({0, 0, kSide, kSide}, kGround, kGround);
        const bool isDrawn = icon->Draw(cell, true) == 0;
        icon->Release();
        const int32_t x = i % kColumns * kSide;
        const int32_t y = i / kColumns * kSide;
        if (!isDrawn || !sheet.Blit({x, y, x + kSide, y + kSide}, cell.GetPixels(), {0, 0})) return false;
    }
    return sheet.SavePNG(path);
}

bool Tour(const z48PWString& card, const z48PWString& out) {
    CMainLoop loop;
    CPhoneLog log;
    CProgress progress("start");
    const z48ApiImpl::CStringImpl folder(card);
    z48Api::IServicesManager::TStartOptions options;
    options.timerService = &loop;
    options.logger = &log;
    options.phonePath = options.cardPath = &folder;
    options.asynchronous = true;
    options.listener = &progress;
    if (!Tell("start of the engine", z48Api::IServicesManager::CreateServicesManager(options) == 0)) return false;
    loop.RunWhile([&] { return progress.IsUnderWay(); });

    const bool worked = Tell("engine is ready", progress.GetCode() == 0) && Tell("texts", ShowTexts()) &&
                        Tell("saved places", KeepPlaces(out + u"/places.db")) &&
                        Tell("countries", DrawCountries(card + u"/Data/Res/WWM.mmd", out + u"/countries.png")) &&
                        Tell("icons", DrawIcons(out + u"/icons.png")) && Tell("picture", FetchPicture(out, loop));
    z48Api::IServicesManager::ReleaseServicesManager();
    return worked;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "usage: tour CARD OUT\n");
        return 2;
    }
    return Tour(z48PWString(arguments[1]), z48PWString(arguments[2])) ? 0 : 1;
}
