#include "Engine/ApiImpl/CompassService.h"

#include <string>

#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CCompassService;

namespace {

class Source : public ICompassSource {
public:
    void RegisterListener(ICompassListener* newListener) override {
        listener = newListener;
        listener->OnState(TCompassState::Inactive);
    }
    void UnregisterListener(ICompassListener*) override { listener = nullptr; }

    ICompassListener* listener = nullptr;
};

// Writes down what it is told: "90 on ".
class Listener : public ICompassListener {
public:
    void OnData(const TCompassData& data) override { heard += std::to_string(static_cast<int>(data.heading)) + ' '; }
    void OnState(TCompassState state) override { heard += state == TCompassState::Active ? "on " : "off "; }

    std::string Heard() { return std::exchange(heard, {}); }

private:
    std::string heard;
};

class Compass : public PlatformTest {
protected:
    TestHost m_host;
    Source m_source, m_other;
    Listener m_listener;
};

}  // namespace

TEST_F(Compass, HasOneSource) {
    CCompassService service;
    EXPECT_EQ(service.SetCompassSource(nullptr), KBadArgument);
    EXPECT_EQ(service.SetCompassSource(&m_source), KNoError);
    EXPECT_EQ(service.SetCompassSource(&m_other), KInUse);
    EXPECT_EQ(service.ResetCompassSource(nullptr), KBadArgument);
    EXPECT_EQ(service.ResetCompassSource(&m_other), KNotFound);
    EXPECT_TRUE(m_source.listener);
    EXPECT_EQ(service.ResetCompassSource(&m_source), KNoError);
    EXPECT_FALSE(m_source.listener);
    EXPECT_EQ(service.SetCompassSource(&m_other), KNoError);
}

TEST_F(Compass, TellsHeadingsAndStates) {
    {
        CCompassService service;
        service.SetCompassSource(&m_source);
        service.AddListener(&m_listener);
        service.AddListener(&m_listener);
        service.AddListener(nullptr);
        ICompassListener& input = *m_source.listener;

        input.OnData({.heading = 90.7, .accuracy = TCompassData::kUnknown});
        EXPECT_EQ(service.GetData().accuracy, 5);
        input.OnData({.heading = 90.7, .accuracy = TCompassData::kUnknown});
        EXPECT_EQ(m_listener.Heard(), "90 ");
        input.OnState(TCompassState::Active);
        input.OnState(TCompassState::Active);
        EXPECT_EQ(m_listener.Heard(), "90 on ");

        // A small change is told with the old heading, a large one in steps.
        input.OnData({.heading = 95});
        EXPECT_EQ(m_listener.Heard(), "90 ");
        input.OnData({.heading = 110});
        EXPECT_EQ(m_listener.Heard(), "");
        for (int i = 0; i < 100; ++i) m_host.Tick();
        EXPECT_EQ(m_listener.Heard(), "94 97 100 103 106 110 ");

        service.ResetCompassSource(&m_source);
        EXPECT_EQ(m_listener.Heard(), "off ");
        service.SetCompassSource(&m_source);
        m_source.listener->OnState(TCompassState::Active);
        m_listener.Heard();
    }
    EXPECT_EQ(m_listener.Heard(), "off ");
    EXPECT_FALSE(m_source.listener);
}
