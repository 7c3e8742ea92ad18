// The sample storage card: all files that the engine looks for when it starts, as they would lie on a phone.
//
// The program make_card writes it once for each build and adds a map, see InstallRegion; tests work on copies, see
// TestPhone. The folder is the storage folder that the host names to the engine; the platform must run.
#pragma once

#include <cstdint>
#include <string>

// A card has one font. The first has the scripts of Europe, Hebrew and Arabic.
inline constexpr char kSampleFont[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
inline constexpr char kThaiFont[] = "/usr/share/fonts/truetype/tlwg/Loma.ttf";
inline constexpr char kKhmerFont[] = "/usr/share/fonts/truetype/khmeros/KhmerOSsys.ttf";
inline constexpr char kChineseFont[] = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";

// Answers what could not be written, or nothing.
std::string WriteSampleCard(const std::string& folder);

// Its parts. Each writes its files below "Data" in the folder and answers false when that fails.
bool WriteFolders(const std::string& folder);
bool WriteSettings(const std::string& folder);
bool WriteLanguages(const std::string& folder);
bool WriteFonts(const std::string& folder);
bool WriteWorldMap(const std::string& folder);
bool WriteTextures(const std::string& folder);  // after the world map, which the globe shows
bool WritePinPictures(const std::string& folder);
bool WriteIconDatabase(const std::string& folder);
bool WriteColorScheme(const std::string& folder);
bool WriteLayerVisibilities(const std::string& folder);

// Another font than the sample one.
bool WriteFont(const std::string& folder, const char* fontFile);

// Of the host's own three texts in the language files.
inline constexpr uint32_t kUiChecksum = 0x6B7F1A52;

// A whole file. Folders on the way are made.
bool WriteCardFile(const std::string& path, const std::string& bytes);
