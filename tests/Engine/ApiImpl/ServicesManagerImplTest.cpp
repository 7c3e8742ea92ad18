#include "Engine/ApiImpl/ServicesManagerImpl.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/ApiContext.h"
#include "tests/support/TestPhone.h"
#include "tests/support/TestVolume.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

constexpr char kWholeStart[] =
    "start 1; progress 10; progress 20; progress 21; progress 23; progress 25; progress 27; progress 30; progress 40; "
    "progress 70; progress 90; progress 100; complete 0 -; ";

TEST(ServicesManager, StartsAndStopsAgainAndAgain) {
    TestPhone phone;
    for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(phone.Start(), KNoError);
        ASSERT_EQ(phone.progress.Take(), kWholeStart);
        ASSERT_NE(IServicesManager::ServicesManager(false), nullptr);
        phone.Tick();
        phone.Stop();
        ASSERT_EQ(IServicesManager::ServicesManager(true), nullptr);
        ASSERT_FALSE(z48IsApiContextReady());
    }
}

}  // namespace
