// The safety cameras of the sample town.
#pragma once

#include "sample/datasets/CameraFile.h"

inline constexpr uint32_t kSampleCamerasId = 48;

CameraFile MakeSampleCameras();
// Among the extras of a storage card.
bool WriteSampleCameras(const std::string& folder);
