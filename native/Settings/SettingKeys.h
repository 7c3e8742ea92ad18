// Under which keys the settings stand in their file.
#pragma once

#include "native/Map/MapSettings.h"

// Java names these itself.
inline constexpr char kBuildingsKey[] = "3dbuilding";
inline constexpr char kOnlineModeKey[] = "preferences_mapview_online_mode";
inline constexpr char kAutoZoomKey[] = "Enable AutoZoom";
inline constexpr char kTrafficIntervalKey[] = "Nav traffic interval";
inline constexpr char kTileSpaceKey[] = "maxmaptiles";        // megabytes
inline constexpr char kVoiceKey[] = "voiceguidance";          // the file has the English name
inline constexpr char kMapServerKey[] = "mapserver";          // "host:port"; the engine's own when it is not there
inline constexpr char kServicesHostKey[] = "servicesserver";  // of the content store and its like; the same
inline constexpr char kPositionLogsKey[] = "positionlogs";    // see PositionManager
// Requests for a voice, which stand in no file.
inline constexpr char kEnglishVoiceKey[] = "engvoiceguidance";
inline constexpr char kDefaultVoiceKey[] = "getdefaultvoiceguidance";

inline constexpr int32_t kDefaultTileMegabytes = 50;

// Calls visit(key, member) for all that are read at the start and written at the stop.
template <class Visitor>
void ForEachKey(TMapSettings& settings, Visitor visit) {
    visit(u"Night colors", settings.hasNightColors);
    visit(u"Map 3D Perspective", settings.is3D);
    visit(u"Map viewing angle", settings.viewAngle);
    visit(u"Enable Street Info", settings.hasStreetInfo);
    visit(u"Frame rate", settings.frameRate);
    visit(u"Map scale", settings.hasMapScale);
    visit(u"Show FPS", settings.hasFps);
    visit(u"Show compass", settings.hasCompass);
    visit(u"Enable Follow GPS", settings.followsGps);
    visit(u"Fps pos x", settings.fpsPosition.x);
    visit(u"Fps pos y", settings.fpsPosition.y);
    visit(u"MapScale pos x", settings.mapScalePosition.x);
    visit(u"MapScale pos y", settings.mapScalePosition.y);
    visit(u"Compass pos x", settings.compassPosition.x);
    visit(u"Compass pos y", settings.compassPosition.y);
    visit(u"Cursor pos x", settings.cursorPosition.x);
    visit(u"Cursor pos y", settings.cursorPosition.y);
    visit(u"Pos latitude", settings.latitude);
    visit(u"Pos longitude", settings.longitude);
    visit(u"Pos altitude", settings.altitude);
    visit(u"Pos zoom Level", settings.detailLevel);
    visit(u"Nav avoid motorways", settings.avoidsMotorways);
    visit(u"Nav avoid tollroads", settings.avoidsTollRoads);
    visit(u"Nav avoid ferries", settings.avoidsFerries);
    visit(u"Nav enable lane info", settings.hasLaneInfo);
    visit(u"Nav traffic interval", settings.trafficInterval);
    visit(u"Nav traffic radius", settings.trafficRadius);
    visit(u"Nav enable safety camera", settings.warnsOfSafetyCameras);
    visit(u"Nav navigation mode", settings.navigationMode);
    visit(u"Nav guidance mode", settings.guidanceMode);
    visit(u"Use Metric", settings.isMetric);
    visit(u"Nav enable speed warning", settings.warnsOfSpeed);
    visit(u"Nav apply poi filter", settings.appliesPoiFilter);
    visit(u"Map language", settings.mapLanguage);
}
