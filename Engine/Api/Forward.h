// The names of the API, for headers that only pass its objects on.
#pragma once

namespace z48Api {

// Naming IList<ILandmark>, as the aliases at the end do, doesn't instantiate the template, so both
// may still be incomplete here. Calling a method of a list needs the full definition of IList.
template <class T>
class IList;

// Incomplete types are enough for references and pointers in signatures, such as the const
// IString& that IAddressInfo::GetField returns. A base class, a nested enum or a call through the
// pointer needs the header that defines the type.
class IAddressInfo;
class IAddressSearch;
class IAdminArea;
class IAlarmService;
class IApiCallLogger;
class IBitmap;
class IByteBuffer;
class ICategoryFilter;
class ICircleGeographicArea;
class IColorScheme;
class ICommonSettings;
class ICompassService;
class IContactInfo;
class IContentStore;
// Its base IExtrasItem shows only in ContentStore.h; without that header a pointer to this doesn't
// convert to IExtrasItem*.
class IContentStoreItem;
class ICoordinates;
class ICountryInfoService;
class IEngineLock;
class IEngineOptions;
class IExtrasItem;
class IExtrasList;
class IExtrasParams;
class IGeographicArea;
class IIcon;
class IIconDatabase;
class ILandmark;
class ILandmarkCategory;
class ILandmarkDisplayCustomization;
class ILandmarkStore;
class ILandmarkStoreManager;
class ILanguage;
class ILanguageCode;
class ILayerManager;
class ILmxConverter;
class IMapDownloaderService;
class IMapPreferences;
class IMapService;
class IMapServiceListener;
class INavigationInstruction;
class INavigationListener;
class INavigationService;
class INetworkProvider;
class IOffboardListener;
class IOnlineServicesManager;
class IOpenGLContext;
class IPath;
class IPathList;
class IPoiCategoryScheme;
class IPolygonGeographicArea;
class IPosition;
class IPositionService;
class IPositionSource;
class IPositionStream;
class IProgressListener;
class IQualifiedCoordinates;
class IRecentLandmarkList;
class IRectangleGeographicArea;
class IRoute;
class IRouteInstruction;
class IRoutePreferences;
class IRouteSegment;
class IRouteService;
class IRoutesCollection;
class IRoutesFolder;
class ISatelliteInfo;
class ISearchPreferences;
class ISearchService;
class ISettingsService;
class ISimulationService;
class ISound;
class ISoundPlayer;
class ISoundPlayingService;
class IString;
class ITextFilter;
class ITextImageRenderer;
class ITime;
class ITimeInterval;
class ITimerService;
class ITraffic;
class ITransferStatistics;
class ITripFileService;
class IValueFormatter;
class IVoice;
class IVolumeSettings;
class IWeatherService;
// Declared as struct to match EngineOptions.h: some compilers warn when the keywords differ, and
// MSVC puts them into mangled names.
struct TEngineOption;

using IAdminAreaList = IList<IAdminArea>;
using ILandmarkList = IList<ILandmark>;
using IRouteList = IList<IRoute>;

}  // namespace z48Api
