// The icons that come with the engine.
#include "Icon/Icon_DB_Resource.h"
#include "Icon/Icon_DB_Table.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/CVGMgr.h"
#include "sample/card/IconDrawings.h"
#include "sample/card/SampleCard.h"

using namespace z48Api::Icon::DB;

namespace {

// Side of the square image that a drawing, itself 48 units wide, is rendered into.
constexpr float kPixels = 64;

// Empty when something fails.
std::string MakePng(const IconSketch& icon) {
    const std::string vectors = icon.MakeCvg();
    z48PBinMem stream(vectors.data(), static_cast<uint32_t>(vectors.size()));
    CCVGMgr renderer;
    z48POffscreen image;
    if (!renderer.LoadCvgStream(stream)) return {};
    if (!renderer.RenderFitted(image, z48POffscreen::typeMemory, {kPixels, kPixels})) return {};
    // Room for twice the raw image. The size goes in as the room there is and comes back as the
    // length of the PNG.
    std::string png(image.GetInfo().GetSize() * 2, '\0');
    auto size = static_cast<uint32_t>(png.size());
    return image.SavePNGToMemory(png.data(), size) ? png.substr(0, size) : std::string();
}

}  // namespace

bool WriteIconDatabase(const std::string& folder) {
    const std::string path = folder + "/Data/Res/Icon.db";
    z48PDbDatabase database;
    IconTable icons;
    if (!WriteCardFile(path, {}) || !database.Create(z48PWString(z48PATextRef(path)))) return false;
    if (!icons.Create(database, gReadOnlyResId)) return false;
    for (int32_t id = 0; id < kSampleIcons; ++id) {
        const std::string png = MakePng(DrawSampleIcon(id));
        const std::span bytes(reinterpret_cast<const uint8_t*>(png.data()), png.size());
        // The table has to give each record the number that the loop has reached, so an icon that
        // fails ends the whole work instead of shifting the ids behind it.
        if (png.empty() || icons.AddRecord(bytes, IconFormat::Png) != id) return false;
    }
    // Closing can still fail, so its result is that of the function.
    return database.Close();
}
