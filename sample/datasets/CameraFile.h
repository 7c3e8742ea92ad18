// Makes files of safety cameras (see Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h).
//
//     CameraFile file;
//     file.cameras = {{.place = {720000, 4686000}, .kind = 45, .text = "Post office|Post"}};
//     WriteFile(path, file.Make());
#pragma once

#include <string>
#include <vector>

#include "Platform/Geometry/Envelope.h"

struct SampleCamera {
    vec2i place{};
    uint32_t kind = 0;
    std::string text{};  // in all languages of the file, parted by "|"; none for an empty one
    uint16_t direction = 0;
    bool isTwoWay = false;
    bool isInMiles = false;
};

struct CameraFile {
    uint16_t version = 7;  // or 6
    uint32_t id = 1;
    uint32_t edition = 1;
    std::u16string name = u"Cameras";
    std::vector<SampleCamera> cameras{};
    std::vector<std::vector<vec2i>> coverage{};
    std::vector<std::string> languages{"eng", "deu"};
    bool hasWideTexts = false;  // 16-bit symbols

    // Empty when that fails.
    std::string Make() const;
};
