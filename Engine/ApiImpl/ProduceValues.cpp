// What Produce makes of values and their lists.
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/AdminAreaImpl.h"
#include "Engine/ApiImpl/Values/ByteBufferImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/PositionImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/ApiImpl/Values/TextFilterImpl.h"
#include "Platform/Core/ListenerRelay.h"
#include "Sound/VolumeSettingsImpl.h"

using namespace z48ApiImpl;

namespace z48Api {

// The type of the caller's pointer chooses the overload, and the overload names the class that is
// made. A new kind of value therefore needs an overload of its own here, declared in the services
// manager too.
EApiResult CServicesManager::Produce(IString*& object) {
    return Make<CStringImpl>(object);
}
EApiResult CServicesManager::Produce(ITime*& object) {
    return Make<CTimeImpl>(object);
}
EApiResult CServicesManager::Produce(ICoordinates*& object) {
    return Make<CCoordinatesImpl>(object);
}
EApiResult CServicesManager::Produce(IQualifiedCoordinates*& object) {
    return Make<CQualifiedCoordinatesImpl>(object);
}
EApiResult CServicesManager::Produce(ICircleGeographicArea*& object) {
    return Make<CCircleGeographicArea>(object);
}
EApiResult CServicesManager::Produce(IPolygonGeographicArea*& object) {
    return Make<CPolygonGeographicArea>(object);
}
EApiResult CServicesManager::Produce(IRectangleGeographicArea*& object) {
    return Make<CRectangleGeographicArea>(object);
}
EApiResult CServicesManager::Produce(ILanguageCode*& object) {
    return Make<CLanguageCodeImpl>(object);
}
EApiResult CServicesManager::Produce(IAdminArea*& object) {
    return Make<CAdminAreaImpl>(object);
}
// Makes the same class as the overload above, with the country handed to its constructor.
EApiResult CServicesManager::Produce(IAdminArea*& object, const ILanguageCode& country) {
    return Make<CAdminAreaImpl>(object, country);
}
EApiResult CServicesManager::Produce(ITextFilter*& object) {
    return Make<CTextFilterImpl>(object);
}
EApiResult CServicesManager::Produce(IVolumeSettings*& object) {
    return Make<CVolumeSettingsImpl>(object);
}
EApiResult CServicesManager::Produce(ISatelliteInfo*& object) {
    return Make<CSatelliteInfoImpl>(object);
}
EApiResult CServicesManager::Produce(IByteBuffer*& object) {
    return Make<CByteBufferImpl>(object);
}
// The relay is asked for by its own class, with no interface between.
EApiResult CServicesManager::Produce(z48PListenerRelay*& object) {
    return Make<z48PListenerRelay>(object);
}
// Numbers are plain values that the list can make by itself, so one type is enough.
EApiResult CServicesManager::Produce(IList<uint32_t>*& object) {
    return Make<CListImpl<uint32_t>>(object);
}
// An interface can't be instantiated, yet AddNew has to give a new item. The second type therefore
// names the class behind the items. It is the same class that the overload for a single IString
// makes, and the lists below keep to that pairing too: whoever changes the class of a single value
// should change it in its list as well.
EApiResult CServicesManager::Produce(IList<IString>*& object) {
    return Make<CListImpl<IString, CStringImpl>>(object);
}
EApiResult CServicesManager::Produce(IList<ICoordinates>*& object) {
    return Make<CListImpl<ICoordinates, CCoordinatesImpl>>(object);
}
EApiResult CServicesManager::Produce(IList<ICircleGeographicArea>*& object) {
    return Make<CListImpl<ICircleGeographicArea, CCircleGeographicArea>>(object);
}
EApiResult CServicesManager::Produce(IList<IPolygonGeographicArea>*& object) {
    return Make<CListImpl<IPolygonGeographicArea, CPolygonGeographicArea>>(object);
}
EApiResult CServicesManager::Produce(IList<IRectangleGeographicArea>*& object) {
    return Make<CListImpl<IRectangleGeographicArea, CRectangleGeographicArea>>(object);
}
EApiResult CServicesManager::Produce(IList<ISatelliteInfo>*& object) {
    return Make<CListImpl<ISatelliteInfo, CSatelliteInfoImpl>>(object);
}
// There is no list class of its own for admin areas: the general list is what an IAdminAreaList
// pointer gets, while landmarks and routes have their own.
EApiResult CServicesManager::Produce(IAdminAreaList*& object) {
    return Make<CListImpl<IAdminArea, CAdminAreaImpl>>(object);
}

}  // namespace z48Api
