// What Produce makes of values and their lists.
#include "Engine/ApiImpl/Produce.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Platform/StringImpl.h"
#include "Platform/Unbuilt.h"

using z48ApiImpl::Make;

using namespace z48ApiImpl;

namespace z48Api {

EApiResult CServicesManager::Produce(IString*& object) {
    return Make<CStringImpl>(object);
}
EApiResult CServicesManager::Produce(ITime*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ICoordinates*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IQualifiedCoordinates*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ICircleGeographicArea*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IPolygonGeographicArea*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IRectangleGeographicArea*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ILanguageCode*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IAdminArea*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IAdminArea*& object, const ILanguageCode&) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ITextFilter*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IVolumeSettings*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(ISatelliteInfo*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IByteBuffer*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<uint32_t>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<IString>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<ICoordinates>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<ICircleGeographicArea>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<IPolygonGeographicArea>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<IRectangleGeographicArea>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IList<ISatelliteInfo>*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}
EApiResult CServicesManager::Produce(IAdminAreaList*& object) {
    object = nullptr;
    Z48_UNBUILT(KNotSupported);
}

}  // namespace z48Api
