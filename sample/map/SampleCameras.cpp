/*
 * Makes the list of cameras from a fixed table, with places turned from town metres into map
 * positions, and writes it as a file of the card.
 */
#include "sample/map/SampleCameras.h"

#include "sample/card/SampleCard.h"
#include "sample/map/SampleRegion.h"

CameraFile MakeSampleCameras() {
    // In metres from the market place, on the streets of town.txt. Each looks at the traffic that comes towards it.
    enum EKind : uint32_t { RedLight = 23, Speed50 = 45, Speed60 = 46, Speed120 = 52 };
    // The bar in a text parts its two languages. The literal with the bridge is split in two
    // because a hex escape takes in every hex digit after it, and the c of the next letters is
    // one.
    static constexpr struct {
        vec2d place;
        EKind kind;
        uint16_t direction;
        bool isTwoWay;
        const char* text;
    } kCameras[] = {
        {{-1400, 420}, Speed50, 270, true, "Route de Neuch\xC3\xA2tel|Neuenburgstrasse"},
        {{-330, 590}, Speed50, 270, false, "Before the New Bridge|Vor der Neuen Br\xC3\xBC"
                                           "cke"},
        {{550, 0}, RedLight, 0, false, "Ringstrasse / Torgasse"},
        {{1060, -590}, Speed50, 285, false, "Seestrasse"},
        {{1160, 1150}, Speed60, 230, true, "Berner Strasse"},
        {{-3300, 1627}, Speed120, 270, false, "A24"},
    };
    CameraFile file{.id = kSampleCamerasId, .name = u"Wallern"};
    for (const auto& camera : kCameras) {
        file.cameras.push_back({.place = GetTownPlace(camera.place),
                                .kind = camera.kind,
                                .text = camera.text,
                                .direction = camera.direction,
                                .isTwoWay = camera.isTwoWay});
    }
    // The coverage is one ring, a square of 10 km by 10 km, with its corners in order around it.
    const vec2i corner = GetTownPlace({-5000, -5000}), opposite = GetTownPlace({5000, 5000});
    file.coverage = {{corner, {opposite.x, corner.y}, opposite, {corner.x, opposite.y}}};
    return file;
}

bool WriteSampleCameras(const std::string& folder) {
    const std::string bytes = MakeSampleCameras().Make();
    // When Make gives no bytes, no file is written and the result is false.
    return !bytes.empty() && WriteCardFile(folder + "/Data/Res/Extras/Wallern.safety", bytes);
}
