// What is a position called? After the nearest road where the map has its details, else after the nearest town that
// the map knows, else after a city and the country of the world map. Engine thread only.
#pragma once

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Geometry/Vector2.h"

class CSceneMgr;

// Adds one landmark, or none on the open sea. For the active view.
z48Api::EApiResult FindPlacesAt(CSceneMgr& scene, const vec2i& position, z48Api::ILandmarkList& places);
