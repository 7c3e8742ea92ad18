// Traffic on a sample map: a store whose messages a test hands out, and routes that know it.
//
//     TestRoute route;
//     TestTraffic traffic(route);
//     traffic.Load({.blocks = {...}});
#pragma once

#include "SearchSys/src/Traffic/Tmc.h"
#include "SearchSys/src/Traffic/TmcStream.h"
#include "tests/support/map/TestRoute.h"

// Plays the provider, too: what it is to deliver stands in `messages`.
class TestTraffic final : public ITmcGuidance, public IRouteMatcher, public ITrafficDLL {
public:
    explicit TestTraffic(TestRoute& ofRoute) : route(ofRoute) {
        route.engine->SetMatcher(this);
        route.choices.SetUseTraffic(true);
        EXPECT_TRUE(tmc.Init(this, &route.reader, nullptr));
        tmc.SetProvider(this);
    }
    ~TestTraffic() {
        tmc.SetProvider(nullptr);
        route.engine->SetMatcher(nullptr);
    }

    bool Load(const TTmcContent& content) {
        z48PBinMem stream;
        stream.Create(0, true);
        EXPECT_TRUE(WriteTmcContent(stream, content, {}));
        constexpr uint32_t kPiece = 5;  // its length and flags
        return stream.Seek(kPiece, z48PStream::Begin) && tmc.Load(stream);
    }
    // A closed link.
    static TRoadBlock Close(const TLinkRef& link) { return {.link = link, .uniqueId = 1}; }

    TestRoute& route;
    CTmc tmc;
    std::optional<TPlace> place;
    int32_t changes = 0;

    std::vector<TTrafficMessage> messages;
    IExtrasListener* listener = nullptr;
    std::string asked;
    TTmcRequestArea area;

    // ITmcGuidance
    CRoutingEngine* GetRoutingEngine() const override { return route.engine.get(); }
    std::optional<TPlace> GetPlaceOnRoute() const override { return place; }
    void OnTrafficChanged() override { ++changes; }

    // IRouteMatcher
    ITmcBlocks* GetTmc() const override { return const_cast<ITmcBlocks*>(&const_cast<CTmc&>(tmc).GetBlocks()); }
    TMatch GetMatch() const override { return {}; }
    bool IsCandidate(const TLinkRef&) const override { return false; }
    void SetOldTotals(const TTotals&) override {}
    void RestartMatching() override {}
    void OnSegmentsChanged() override {}

    // ITrafficDLL
    void Init(IExtrasListener* newListener) override {
        if ((listener = newListener)) listener->OnExtrasAttach();
    }
    void SetRadius(int32_t metres) override { asked += "radius " + std::to_string(metres) + "; "; }
    void SetRequestArea(const TTmcRequestArea& newArea) override { area = newArea; }
    void Start() override { asked += "start; "; }
    void Cancel() override {
        if (tmc.IsBusy()) listener->OnExtrasError(-3);
    }
    bool IsBusy() const override { return false; }
    int32_t GetCount() const override { return static_cast<int32_t>(messages.size()); }
    int32_t GetTotal() const override { return GetCount(); }
    const TTrafficMessage* GetMessage(int32_t index) const override { return &messages.at(static_cast<size_t>(index)); }
};
