#include "sample/card/SampleCard.h"

#include <filesystem>
#include <fstream>

#include "Engine/Layers/ColorScheme.h"
#include "Engine/Layers/LayerTable.h"
#include "Platform/IO/MemStream.h"

std::string WriteSampleCard(const std::string& folder) {
    static constexpr struct {
        const char* name;
        bool (*write)(const std::string& folder);
    } kParts[] = {
        {"folders", WriteFolders},
        {"languages", WriteLanguages},
        {"fonts", WriteFonts},
        {"world map", WriteWorldMap},
        {"textures", WriteTextures},
        {"pictures of pins", WritePinPictures},
        {"icon database", WriteIconDatabase},
        {"colour scheme", WriteColorScheme},
        {"layer visibilities", WriteLayerVisibilities},
    };
    for (const auto& part : kParts) {
        if (!part.write(folder)) return part.name;
    }
    return {};
}

bool WriteCardFile(const std::string& path, const std::string& bytes) {
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
    std::ofstream file(path, std::ios::binary);
    file << bytes;
    return static_cast<bool>(file.flush());
}

// Those that the engine makes when it starts for the first time.
bool WriteFolders(const std::string& folder) {
    std::error_code error;
    for (const char* name : {"AudioRes", "ColorSchemes", "Download", "Landmarks", "Maps", "Res/Extras", "StringRes",
                             "Temporary/Tiles", "Weather"}) {
        std::filesystem::create_directories(folder + "/Data/" + name, error);
    }
    return !error;
}

// The one that the engine comes with, as a file.
bool WriteColorScheme(const std::string& folder) {
    z48PBinMem stream;
    return CColorScheme::Write(stream, CLayerTable()) &&
           WriteCardFile(folder + "/Data/ColorSchemes/Default.lgd",
                         {reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())});
}

// The engine's own levels suit a large city. In the country roads show from farther away, and houses from less far. The
// last of the layers of icons, which share their letters, are traffic messages and safety cameras.
bool WriteLayerVisibilities(const std::string& folder) {
    return WriteCardFile(folder + "/Data/Res/LayersVisibilities.dat",
                         "R080: 76, 76, 76\r\n"
                         "R060: 82, 82, 82\r\n"
                         "R040: 86, 86, 86\r\n"
                         "R030: 89, 89, 89\r\n"
                         "FERY: 88, 88, 88\r\n"
                         "TUNL: 91, 91, 91\r\n"
                         "BLD1: 100, 100, 100\r\n"
                         "W010: 80, 80, 80\r\n"
                         "RAIL: 88, 88, 88\r\n"
                         "LOGO: 103, 103, 103\r\n"
                         "LOGO: 103, 103, 103\r\n"
                         "LOGO: -1, -1, -1\r\n"
                         "LOGO: -1, -1, -1\r\n"
                         "LOGO: 103, 103, 103\r\n"
                         "LOGO: 103, 103, 103\r\n");
}
