// Drives along the streets of the sample town, with guidance on the way:
//
//     GuidedDrive drive({{1500, 1500}, {0, 0}});          // to the last of these places, metres from the market place
//     drive.Follow(drive.Plan({{-5000, 180}, ...}), 50);  // a fix each second, at 50 km/h
//     drive.said ...
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Engine/Api/Prompt.h"
#include "Platform/Text/LanguageCode.h"
#include "SearchSys/src/Navigation/GpsAndNav.h"
#include "tests/support/TestClock.h"
#include "tests/support/map/CardTexts.h"
#include "tests/support/map/TestRoute.h"

class RecordingPrompt final : public z48Api::Audio::IPrompt {
public:
    std::vector<std::vector<uint16_t>> played;
    TLanguageCode language = TLanguageCode::FromString("eng");
    bool isBusy = false;

    bool IsTextMode() const override { return false; }
    const TLanguageCode& GetLanguage() const override { return language; }
    void Clear() override { m_ids.clear(); }
    void AddSound(uint16_t id) override { m_ids.push_back(id); }
    void AddSounds(std::span<const uint16_t> ids) override { m_ids.insert(m_ids.end(), ids.begin(), ids.end()); }
    void AddText(z48PWTextRef) override {}
    uint8_t GetCount() const override { return static_cast<uint8_t>(m_ids.size()); }
    uint16_t GetId(int32_t index) const override { return m_ids.at(static_cast<size_t>(index)); }
    const char16_t* GetText(int32_t) const override { return nullptr; }
    const z48Api::IString& GetDisplayText() override { std::abort(); }
    void Play() override { played.push_back(m_ids); }
    bool IsBusy() const override { return isBusy; }
    void SetNavigationListener(z48Api::INavigationListener*) override {}
    z48Api::INavigationListener* GetNavigationListener() const override { return nullptr; }

private:
    std::vector<uint16_t> m_ids;
};

class GuidedDrive final : INavigationEng {
public:
    // What was said, as the driver hears it, and where.
    struct TSaid {
        std::string words;
        int32_t metres = 0;  // to the manoeuvre, along the route
        EManoeuvre next = EManoeuvre::None;
    };

    explicit GuidedDrive(const std::vector<vec2d>& waypoints);
    // On another map, in absolute map units.
    GuidedDrive(const SampleMap& files, const std::vector<vec2i>& waypoints);

    TestClock clock;
    CardTexts strings;
    TestRoute route;
    RecordingPrompt prompt;
    std::unique_ptr<IGpsAndNav> core;

    std::vector<TSaid> said;
    std::vector<int32_t> reached;  // what WaypointReached was told
    int32_t recalculations = 0;
    int32_t tunnels = 0;

    // The way that a car takes over these places.
    std::vector<vec2d> Plan(const std::vector<vec2d>& places);
    std::vector<vec2d> PlanOnMap(const std::vector<vec2i>& places);
    // A fix each second, or more seldom. Calls the check after each second.
    void Follow(const std::vector<vec2d>& line, double kmh, const std::function<void()>& check = {});
    // True when the picture is out of date though the vehicle may be where it was.
    bool Fix(const vec2d& place, double kmh, double course);
    const TNavInfo& GetInfo() const { return core->GetNavInfo(); }
    // All that was said, a line for each prompt.
    std::string Tell() const;

    bool hasSignal = true;
    int32_t fixSeconds = 1;  // from one fix to the next; between them the last one is there again
    bool isInHand = false;   // the phone
    std::optional<double> compass;
    bool isCutOff = false;        // no road leads from here to the destination
    int32_t queueSeconds = 0;     // that a recalculation waits behind others
    std::function<void()> onFix;  // right before the core gets one

private:
    void UpdateNavigationView() override {}
    bool ComputeRoute(TRouteCalcMode mode, bool recalculates) override;
    void Calculate();
    bool Process(Z48::TAdvancedLocation fix);
    void WaypointReached(int32_t remaining) override { reached.push_back(remaining); }
    void NotifyTunnelEntered() override { ++tunnels; }
    void NotifyTunnelLeft() override { --tunnels; }
    bool IsNavigationViewActive() const override { return true; }
    bool GetMapServiceOption() const override { return true; }
    bool Is3DView() const override { return false; }
    bool IsInHand() const override { return isInHand; }
    std::optional<double> GetGpsValue() const override { return std::nullopt; }
    std::optional<vec2i> GetLastValidPosition() const override { return std::nullopt; }

    int64_t m_calculationTime = INT64_MAX;  // of the steady clock
    int32_t m_seconds = 0;
    Z48::TAdvancedLocation m_fix;
};
