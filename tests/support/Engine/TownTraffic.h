// The sample town on a screen, with a route through it and traffic on its roads.
#pragma once

#include "Engine/Api/MapLayers.h"
#include "Engine/Api/OnlineServices.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/Managers/Scene/SceneTraffic.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/TmcStream.h"
#include "tests/support/Engine/TappedMap.h"

// Shows the sample town, routes through it and feeds made-up traffic messages to the engine the
// way a server's data arrives. The constructor turns on the traffic service, store and layer;
// Drive must then succeed before the links can be read, looked at or reported on, because these
// take the path from the last route drawing. Report writes a message for chosen links, loads it
// into the engine's traffic handler and redraws.
class TownTraffic : public TappedMap {
public:
    explicit TownTraffic(int32_t width = 480, int32_t height = 400) : TappedMap(width, height), routing(phone) {
        routing.preferences.SetUseTraffic(true);
        EXPECT_TRUE(phone.GetEngine().GetOnlineServicesManager()->GetTrafficService());
        GetPreferences().GetCategoryFilter().AddStore(StoreId::kTraffic);
        constexpr int32_t kTraffic = 6, kAsLargeAsPlaces = 103;  // hidden unless the host wants it
        EXPECT_EQ(GetPreferences().GetLayerManager().SetStillViewLevel(z48Api::ILayerManager::ePois, kTraffic,
                                                                       kAsLargeAsPlaces),
                  0);
    }

    static CTmc& GetTraffic() { return *z48GetSceneMgr()->GetTraffic().GetHandler(); }
    // Calculates the way from the station to the east and shows it.
    void Drive() {
        // Earlier routes go first, so that the last drawing GetEngine takes belongs to the new
        // one.
        GetPreferences().GetRoutesObject()->Clear();
        ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), z48Api::KNoError);
        GetPreferences().GetRoutesObject()->Assign(routing.routes);
        Settle();
    }
    // Needs a route on show: back() has no meaning on an empty list of drawings.
    CRoutingEngine& GetEngine() const {
        return z48GetSceneMgr()->GetRoutes().GetRouteDrawings().back()->GetRoutePathAdapter().GetRoutingEngine();
    }
    // In the order of travel.
    std::vector<TLinkRef> GetLinks() const {
        std::vector<TLinkRef> links;
        // The path is stored from the destination back to the start, so inserting at the front
        // turns C, B, A into A, B, C.
        for (const TLinkPathData& link : GetEngine().GetPathLinks()) links.insert(links.begin(), link.link);
        return links;
    }

    // Between the first and the last.
    TLinkRef GetLongestLink() const {
        // Leaves out both ends: of five links, the middle three compete. The route must have at
        // least three links.
        const std::span inner = std::span(GetEngine().GetPathLinks()).subspan(1, GetLinks().size() - 2);
        return std::ranges::max_element(inner, {}, &TLinkPathData::distance)->link;
    }
    void LookAt(const TLinkRef& wanted) {
        const CPathLinkArray& links = GetEngine().GetPathLinks();
        // The link must be on the current route, as the result of the search is used without a
        // check.
        const vec2d place(std::ranges::find(links, wanted, &TLinkPathData::link)->box.GetCenter());
        Show(place.y / 100000, place.x / 100000, kStreetLevel);
    }

    // As the server tells it: how much of the speed is left, none for a closure.
    void Report(const std::vector<TLinkRef>& links, uint8_t speedLeft, const char16_t* text) {
        CTmc& tmc = GetTraffic();
        const CRoutingEngine& engine = GetEngine();
        TTmcContent content;
        TTrafficMessageEx& message = content.messages.emplace_back();
        // The next free index in the server's set, so repeated reports add up instead of sharing a
        // number.
        message.index = tmc.GetStore().GetMessageCount(ETmcSet::Server);
        message.isProcessed = true;
        message.category = speedLeft ? 2 : 4;
        message.speedEffect = speedLeft;
        message.segment = text;
        for (const TLinkPathData& link : engine.GetPathLinks()) {
            if (std::ranges::count(links, link.link) == 0) continue;
            // The box grows over all matching links, while the position ends up at the last match
            // in stored order.
            message.box.Union(link.box);
            message.position = link.box.GetCenter();
            content.links.push_back({link.link, TLinkRef::kNone, message.index, link.roadClass, false});
            // A speedLeft of 40 gives a factor of 0.4. A closure gives 0 and refers to no message,
            // hence -1.
            content.blocks.push_back({.link = link.link,
                                      .reduceFactor = speedLeft / 100.0f,
                                      .uniqueId = 1 + message.index,
                                      .message = speedLeft ? message.index : -1});
        }
        z48PBinMem stream;
        stream.Create(0, true);
        ASSERT_TRUE(WriteTmcContent(stream, content, {}));
        // The loader is given the content alone, so the five bytes of the frame are skipped.
        z48PBinMem piece(stream.GetBytes().subspan(5));  // behind its frame
        IGpsAndNav& core = z48GetSceneMgr()->GetNavigationSys()->GetCore();
        ASSERT_TRUE(core.InitTraffic(z48GetCurrentMap(), &z48GetSceneMgr()->GetStringResources()));
        ASSERT_TRUE(tmc.Load(piece));
        z48GetSceneMgr()->RequestUpdateOfAllViews(SU_ALL);
        Settle();
    }

    TestRouting routing;
};
