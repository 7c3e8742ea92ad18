// The names of the API, for headers that only pass its objects on.
#pragma once

namespace z48Api {

template <class T>
class IList;

class IAddressInfo;
class IAdminArea;
class IBitmap;
class IByteBuffer;
class ICategoryFilter;
class ICircleGeographicArea;
class IContactInfo;
class ICoordinates;
class IGeographicArea;
class IIcon;
class ILandmark;
class ILandmarkCategory;
class ILanguage;
class ILanguageCode;
class IPolygonGeographicArea;
class IPosition;
class IQualifiedCoordinates;
class IRectangleGeographicArea;
class IRoutePreferences;
class ISatelliteInfo;
class ISearchPreferences;
class IString;
class ITextFilter;
class ITime;
class IVoice;
struct TEngineOption;

using IAdminAreaList = IList<IAdminArea>;
using ILandmarkList = IList<ILandmark>;

}  // namespace z48Api
