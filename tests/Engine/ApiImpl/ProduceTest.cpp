// Every operation of the services manager answers: with an object that can be given back, or with a code and null.
#include <gtest/gtest.h>

#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/AdminArea.h"
#include "Engine/Api/AlarmService.h"
#include "Engine/Api/ByteBuffer.h"
#include "Engine/Api/Compass.h"
#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/ContentStore.h"
#include "Engine/Api/Downloads.h"
#include "Engine/Api/EngineLock.h"
#include "Engine/Api/EngineOptions.h"
#include "Engine/Api/GeographicArea.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/Instruction.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/LandmarkFiles.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/MapService.h"
#include "Engine/Api/Navigation.h"
#include "Engine/Api/Path.h"
#include "Engine/Api/Position.h"
#include "Engine/Api/PositionStream.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Engine/Api/Route.h"
#include "Engine/Api/RoutePreferences.h"
#include "Engine/Api/RoutesFolder.h"
#include "Engine/Api/Search.h"
#include "Engine/Api/SearchPreferences.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/SettingsService.h"
#include "Engine/Api/Sound.h"
#include "Engine/Api/StringResources.h"
#include "Engine/Api/TextFilter.h"
#include "Engine/Api/ValueFormatter.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Api/Time.h"
#include "Platform/Core/ListenerRelay.h"
#include "tests/support/Engine/TestPhone.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

// T is named by the caller and cannot be deduced; the type of the pointer tells Produce what to
// make. The further arguments are handed on unchanged, and a nullptr among them still converts to
// whichever pointer type is wanted.
template <class T, class... Arguments>
void Check(IServicesManager& engine, const Arguments&... arguments) {
    T* object = reinterpret_cast<T*>(1);  // what the caller had there before
    const EApiResult result = engine.Produce(object, arguments...);
    // Code and pointer must agree. As the pointer starts out non-null, an operation that fails
    // without setting it to null is caught here. The function name in the message shows which T it
    // was.
    EXPECT_EQ(result == KNoError, object != nullptr) << result << ' ' << __PRETTY_FUNCTION__;
    // Release is called just for a success; after a failure there is nothing to give back.
    if (result == KNoError) IServicesManager::Release(object);
}

// Runs Check for one type after another, in the order of the list. It suits the operations that
// need no argument besides the pointer.
template <class... Types>
void CheckAll(IServicesManager& engine) {
    (Check<Types>(engine), ...);
}

// No particular code is demanded here: a type passes by being made or by being refused with null.
// That a type really is made has to be tested elsewhere.
TEST(Produce, MakesEveryObject) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IServicesManager& engine = phone.GetEngine();
    CheckAll<IString, ITime, ICoordinates, IQualifiedCoordinates, ICircleGeographicArea, IPolygonGeographicArea,
             IRectangleGeographicArea, ILanguageCode, IAdminArea, ITextFilter, IVolumeSettings, ISatelliteInfo,
             IExtrasParams, IByteBuffer, IEngineLock, z48PListenerRelay>(engine);
    CheckAll<ILandmark, ILandmarkCategory, IAddressInfo, IContactInfo, IIcon>(engine);
    CheckAll<IRoute, IRouteSegment, IRouteInstruction, IRoutePreferences>(engine);
    CheckAll<IList<uint32_t>, IList<IString>, IList<ICoordinates>, IList<ICircleGeographicArea>,
             IList<IPolygonGeographicArea>, IList<IRectangleGeographicArea>, IList<ISatelliteInfo>,
             IList<ILandmarkCategory>, ILandmarkList, IAdminAreaList, IRouteList, IList<IRouteSegment>,
             IList<IRouteInstruction>>(engine);
    CheckAll<IAlarmService, IMapDownloaderService, IContentStore, ISoundPlayingService, ISoundPlayer,
             ISearchPreferences, IRouteService, INavigationService, ISimulationService, ISearchService, IAddressSearch>(
        engine);
    // These take an argument, and null is given for it. Whether the engine accepts or refuses
    // that, the answer must be consistent.
    Check<ISettingsService>(engine, nullptr);
    Check<IMapService>(engine, nullptr);
    Check<IPositionService>(engine, nullptr);

    // A path in the phone's folder at which this test has put nothing, so the operations that take
    // a file meet a missing one.
    const CStringImpl file(z48PWString(z48PATextRef(phone / "nothing")));
    Check<IIcon>(engine, file);
    Check<IRecentLandmarkList>(engine, file);
    Check<IRoutesFolder>(engine, file, false);
    Check<IPositionStream>(engine, file);
    Check<IPath>(engine, nullptr);
    Check<ITimeInterval>(engine, nullptr);
}

TEST(Produce, SharedServicesStayTheSame) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IServicesManager& engine = phone.GetEngine();
    // Collects the pointers in a fixed order, so two calls can be compared entry by entry. A
    // service that was made anew for each request would differ between them.
    const auto ask = [&] {
        std::vector<void*> services = {
            engine.GetCommonSettings(),     engine.GetIconDatabase(),          engine.GetLandmarkStoreManager(),
            engine.GetLmxConverter(),       engine.GetTripFileService(),       engine.GetPoiCategoryScheme(),
            engine.GetPoiCategoryScheme2(), engine.GetCompassService(),        engine.GetCountryInfo(),
            engine.GetTextRenderer(),       engine.GetOnlineServicesManager(), engine.GetLocationMessageCodec(),
            engine.GetValueFormatter(),     engine.GetEngineOptions(),
        };
        for (int id : {20091112, 20091130, 20091209, 20091215, 20100222, 20100423, 20100720, 20110719}) {
            services.push_back(engine.GetExtension(id));
        }
        return services;
    };
    // Two nulls are equal as well, so this alone does not show that a service exists. The lines
    // below ask that of some of them.
    EXPECT_EQ(ask(), ask());
    EXPECT_NE(engine.GetExtension<IStringResources>(), nullptr);
    EXPECT_NE(engine.GetExtension<IServicesEndpoint>(), nullptr);
    EXPECT_NE(engine.GetLmxConverter(), nullptr);
    EXPECT_NE(engine.GetExtension(20091209), nullptr);
    // An extension may be reached by number and by its own getter, and both must lead to the same
    // object. An unknown number, as in the next line, gives null.
    EXPECT_EQ(engine.GetExtension(20091209), engine.GetLocationMessageCodec());
    EXPECT_EQ(engine.GetExtension(20091113), nullptr);

    // The engine hands back the very pointer it was given.
    engine.SetHostObject(&phone);
    EXPECT_EQ(engine.GetHostObject(), &phone);
    EXPECT_EQ(engine.GetSdkVersion().major, 5);
}

TEST(Produce, OptionsKeepWhatTheyAreSetTo) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IEngineOptions& options = *phone.GetEngine().GetEngineOptions();
    EXPECT_EQ(options.GetOptions().GetCount(), 8);
    // Options are numbered from one but listed from zero, so option 8 is entry 7 of the list. With
    // eight options, number 9 is refused.
    EXPECT_TRUE(options.SetOption(8, true, 3));
    EXPECT_FALSE(options.SetOption(9, true, 3));
    EXPECT_TRUE(options.GetOptions().Get(7)->on);
    EXPECT_EQ(options.GetOptions().Get(7)->value, 3);
}

TEST(Produce, FormatsValuesInTheUsersLanguage) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IValueFormatter& formatter = *phone.GetEngine().GetValueFormatter();
    CStringImpl text;
    // All the helpers in this test write into the one text object, so a formatter has to replace
    // what the previous call left there.
    const auto duration = [&](int32_t seconds) {
        formatter.FormatDuration(text, seconds);
        return z48PAString(text.GetData());
    };
    // A negative duration gives an empty text. Below an hour, minutes and seconds are shown, even
    // for 0 minutes; from there on the seconds are left out: 7384 s is 2 h, 3 min and 4 s, shown
    // as "2 h 3 min".
    EXPECT_EQ(duration(-1), "");
    EXPECT_EQ(duration(59), "0 min 59 s");
    EXPECT_EQ(duration(3599), "59 min 59 s");
    EXPECT_EQ(duration(7384), "2 h 3 min");

    const auto distance = [&](double metres) {
        formatter.FormatDistance(text, metres);
        return z48PAString(text.GetData());
    };
    // Metres are cut off, not rounded, so 999.9 does not turn into "1000 m" just below the change
    // to kilometres.
    EXPECT_EQ(distance(999.9), "999 m");
    EXPECT_EQ(distance(1500), "1.50 km");

    using EStyle = IValueFormatter::EDegreeStyle;
    // The whole degrees are 0 here, so the sign would be lost if it were taken from them alone.
    EXPECT_TRUE(formatter.FormatLatitude(text, -0.5, EStyle::Decimal));
    EXPECT_EQ(text.Text(), u"-0.500000°");
    // Half a degree is 30 minutes. In this style a letter gives the side of the meridian.
    EXPECT_TRUE(formatter.FormatLongitude(text, 179.5, EStyle::MinutesAndSeconds));
    EXPECT_EQ(text.Text(), u"179°30'00.00\" E");
    // FormatDegrees gives the bare amount: the minus sign is dropped and no letter takes its
    // place.
    EXPECT_TRUE(formatter.FormatDegrees(text, -10.5, EStyle::DecimalMinutes));
    EXPECT_EQ(text.Text(), u"10:30.000");

    const auto dial = [&](const char16_t* number, bool national) {
        EXPECT_TRUE(formatter.FormatPhoneNumber(text, CStringImpl(number), national));
        return z48PAString(text.GetData());
    };
    // The zero between country code and area code is dropped, with or without brackets around it,
    // and so are brackets, hyphens and spaces. The national form loses +49 too and does not get
    // the zero back: "301234".
    for (const char16_t* number : {u"+49-(0)30 1234", u"+(49)-030 1234"}) {
        EXPECT_EQ(dial(number, false), "+49301234");
        EXPECT_EQ(dial(number, true), "301234");
    }
    // A number without a leading plus is left as it is, slash included.
    EXPECT_EQ(dial(u"030/1234", true), "030/1234");
    // Nothing remains once the country code is taken away. The call still reports success, as dial
    // expects of each number.
    EXPECT_EQ(dial(u"+49", true), "");
}

}  // namespace
