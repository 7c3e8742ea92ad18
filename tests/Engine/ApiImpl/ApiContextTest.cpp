#include "Engine/ApiImpl/Values/ApiContext.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/EngineLockImpl.h"
#include "Engine/ApiImpl/ServicesEndpointImpl.h"
#include "Platform/Core/System.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

// Only a map that is refused stops the frames, and only until it is dropped.
TEST(EngineError, TellsWhyTheEngineStandsStill) {
    z48EngineError error;
    error.SetCode(KResourceMissing);
    EXPECT_EQ(z48PWString(error.GetMessage()), u"Error loading internal engine resource");
    error.SetCode(KNotSupported);
    EXPECT_EQ(error.GetCode(), KNotSupported);
    EXPECT_EQ(z48PWString(error.GetMessage()), u"Error loading internal engine resource");
    EXPECT_EQ(error.GetMessageId(), 5);
    EXPECT_FALSE(error.StopsFrames());

    error.SetMessage(1);
    error.SetCode(KIoError);
    EXPECT_TRUE(error.StopsFrames());
    EXPECT_EQ(z48PWString(error.GetMessage()), u"This map version is too old. Please update your maps.");
    EXPECT_EQ(error.GetMessageId(), 1);
    error.SetMessage(z48EngineError::kNoMessage);
    EXPECT_EQ(error.GetMessageId(), z48EngineError::kNoMessage);
    EXPECT_FALSE(error.StopsFrames());
}

class ApiContext : public PlatformTest {};

TEST_F(ApiContext, TellsAFullStorageOnce) {
    z48Platform::GetSystem()->SetStorageFull(true);
    EXPECT_EQ(z48GetLastErrorCode(), KStorageFull);
    EXPECT_EQ(z48GetLastErrorCode(), KIoError);
}

TEST_F(ApiContext, LockLendsThreadDataOnce) {
    z48PThreadData* own = z48Platform::GetThreadData();
    z48ApiImpl::CEngineLockImpl lock;
    lock.Unlock();
    lock.Lock();
    lock.Lock();
    EXPECT_NE(z48Platform::GetThreadData(), own);
    lock.Unlock();
    EXPECT_EQ(z48Platform::GetThreadData(), own);
}

TEST_F(ApiContext, EndpointMakesAddressesOfHosts) {
    z48ApiImpl::CServicesEndpointImpl endpoint;
    const z48PAString defaultServer(endpoint.GetServerAddress().GetData());
    EXPECT_EQ(defaultServer.Right(4), ":443");
    const CStringImpl host(u"maps.test"), address(u"maps.test:81"), nothing;
    endpoint.SetServerAddress(&host, true);
    EXPECT_EQ(z48PAString(endpoint.GetServerAddress().GetData()), "maps.test:443");
    endpoint.SetServerAddress(&address, true);
    EXPECT_EQ(z48PAString(endpoint.GetServerAddress().GetData()), "maps.test:81");
    EXPECT_TRUE(endpoint.IsExplicitServerAddress());
    endpoint.SetServerAddress(&nothing, true);
    EXPECT_EQ(z48PAString(endpoint.GetServerAddress().GetData()), defaultServer);
    EXPECT_FALSE(endpoint.IsExplicitServerAddress());

    endpoint.SetServicesHost(&host);
    EXPECT_EQ(endpoint.GetServicesUrl(), "http://maps.test/zv48_services/rsrv.php");
    EXPECT_EQ(endpoint.GetHttpsServicesUrl(), "https://maps.test/zv48_services/rsrv.php");
    endpoint.SetServicesHost(nullptr);
    EXPECT_GT(endpoint.GetServicesHost().GetLength(), 0);
}

}  // namespace
