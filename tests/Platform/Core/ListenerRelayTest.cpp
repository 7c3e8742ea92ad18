#include "Platform/Core/ListenerRelay.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

class TSource : public z48PTickSource {
public:
    int32_t AddListener(z48PTickListener* newListener, int32_t period) override {
        listener = newListener;
        return period == 100 ? 0 : -1;
    }
    void RemoveListener(z48PTickListener* oldListener) override {
        if (listener == oldListener) listener = nullptr;
    }

    z48PTickListener* listener = nullptr;
};

class TTarget : public z48PTickListener {
public:
    void OnTick(int32_t value, int32_t flag) override { ticks.emplace_back(value, flag); }

    std::vector<std::pair<int32_t, int32_t>> ticks;
};

}  // namespace

TEST(ListenerRelay, HandsTicksOnWhileAttached) {
    TSource source;
    TTarget target;
    {
        z48PListenerRelay relay;
        EXPECT_EQ(relay.Detach(), -11);
        EXPECT_EQ(relay.Attach(&target, nullptr), -15);
        EXPECT_EQ(relay.Attach(&target, &source), 0);
        source.listener->OnTick(7, 0);
        source.listener->OnTick(8, 1);
        EXPECT_EQ(target.ticks, (std::vector<std::pair<int32_t, int32_t>>{{7, 1}}));
        EXPECT_EQ(relay.Detach(), 0);
        EXPECT_EQ(source.listener, nullptr);
        EXPECT_EQ(relay.Attach(&target, &source), 0);
    }
    EXPECT_EQ(source.listener, nullptr);
}
