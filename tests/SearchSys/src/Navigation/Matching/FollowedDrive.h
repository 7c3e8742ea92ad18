// A smoother that follows a drive. The test does what the navigation core does around it.
#pragma once

#include "SearchSys/src/Navigation/GpsInfo.h"
#include "SearchSys/src/Navigation/Matching/Smoother.h"
#include "tests/support/TestClock.h"
#include "tests/support/map/TestDrive.h"

class FollowedDrive {
public:
    // With a route that is followed, or without any.
    FollowedDrive(TestRoute& route, bool withRoute) : m_route(route) {
        route.engine->SetRouteComplete(withRoute);
        guidance.state = withRoute ? ENavigationState::OnRoute : ENavigationState::Idle;
        smoother.Init({&info, route.engine->GetDBReader(), withRoute ? route.engine.get() : nullptr,
                       &route.engine->GetPreferences()});
        smoother.Reset();
        smoother.ResetMatching();
    }

    // A picture; with a new fix or with the last one again.
    bool Process(const Z48::TAdvancedLocation& fix) {
        TGpsPositionEx in(fix);
        const double kmh = fix.speed * 3.6;
        info.motion.isHeadingKnown = info.motion.isHeadingStable || kmh > info.motion.minimumSpeed;
        const bool isNew = smoother.Process(shown, in, guidance);
        if (isNew) {
            info.motion.speeds.Push(shown.speed * 3.6);
            if (info.motion.IsUnderWay()) info.motion.headings.Push(shown.course);
        }
        return isNew;
    }
    // Ten pictures a second.
    void ShowSecond(const Z48::TAdvancedLocation& fix) {
        for (int32_t i = 0; i < 10; ++i) {
            Process(fix);
            clock.AdvanceMs(100);
        }
    }

    // The link of the region that the vehicle is matched with; -1 for none.
    int32_t GetLink() const {
        return info.match.best == CGPSInfo::kNoMatch ? -1 : m_route.GetLinkIndex(info.match.current.link);
    }

    TestClock clock;
    CGPSInfo info;
    TGuidanceNow guidance;
    CSmoother smoother;
    TGpsPositionEx shown;

private:
    TestRoute& m_route;
};
