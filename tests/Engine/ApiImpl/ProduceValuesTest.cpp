/*
 * Asks the services manager for value objects and lists, once with memory at hand and once with
 * the heap refusing. The first request must give an object, the second KOutOfMemory and null. A
 * last check builds an admin area directly from a language code.
 */
#include "Engine/Api/AddressInfo.h"
#include "Engine/Api/AdminArea.h"
#include "Engine/Api/ByteBuffer.h"
#include "Engine/Api/ContactInfo.h"
#include "Engine/Api/GeographicArea.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "Engine/Api/Position.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Engine/Api/RoutePreferences.h"
#include "Engine/Api/Sound.h"
#include "Engine/Api/TextFilter.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Api/String.h"
#include "Platform/Api/Time.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;

namespace {

template <class... T>
void ExpectMade(IServicesManager& engine) {
    // The argument is a null pointer that serves just to carry the type. The trace adds the name
    // of that type to any failure.
    const auto make = [&]<class Object>(Object* object) {
        SCOPED_TRACE(testing::internal::GetTypeName<Object>());
        EXPECT_EQ(engine.Produce(object), KNoError);
        EXPECT_NE(object, nullptr);
        IServicesManager::Release(object);
        // Set up after the first object is released, and lifted when the lambda returns, so the
        // next type starts with a working heap.
        const HeapRefusal refusal;
        // The pointer still holds the address of the released object, so a failing Produce must
        // overwrite it with null.
        EXPECT_EQ(engine.Produce(object), KOutOfMemory);
        EXPECT_EQ(object, nullptr);
    };
    (make(static_cast<T*>(nullptr)), ...);
}

}  // namespace

TEST(ServicesManager, MakesValuesAndLists) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    ExpectMade<IString, ITime, ICoordinates, IQualifiedCoordinates, ICircleGeographicArea, IPolygonGeographicArea,
               IRectangleGeographicArea, ILanguageCode, IAdminArea, ITextFilter, IVolumeSettings, ISatelliteInfo,
               IByteBuffer, IAddressInfo, IContactInfo, IRoutePreferences, ILandmark, ILandmarkCategory, IIcon>(
        phone.GetEngine());
    ExpectMade<IList<uint32_t>, IList<IString>, IList<ICoordinates>, IList<ICircleGeographicArea>,
               IList<IPolygonGeographicArea>, IList<IRectangleGeographicArea>, IList<ISatelliteInfo>, IAdminAreaList,
               IList<ILandmarkCategory>, ILandmarkList>(phone.GetEngine());

    TypeImplementation<ILanguageCode> code;
    // The length counts the letters without the closing zero.
    code->SetText("GBR", 3);
    const TypeImplementation<IAdminArea> country(*code);
    EXPECT_STREQ(country->GetCountryCode().GetTextA(), "GBR");
}
