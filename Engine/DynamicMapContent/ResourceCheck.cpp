/*
 * Chooses by extension which loader must accept a file, then has that loader try the file itself.
 * The extension comes from the name and the bytes from the path, so content can be tested while it
 * still lies under a temporary name. An extension that the table does not list is refused.
 */
#include "Engine/DynamicMapContent/ResourceCheck.h"

#include <algorithm>
#include <iterator>

#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Icon/Icon_DB_Resource.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Image/GlyphsEx.h"
#include "Platform/Image/Offscreen.h"

namespace {

bool HasIcons(z48PWTextRef path) {
    using namespace z48Api::Icon::DB;
    return Resource(gReadOnlyResId).Open(path) == z48Api::KNoError;
}

bool HasTexts(z48PWTextRef path) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    CStringResourceManager::THeader header;
    return file.IsOpen() && CStringResourceManager::VerifyFile(file, {}, header) && CTextTable().Load(file);
}

// Whatever they are called, see CWorldSphere.
bool HasPicture(z48PWTextRef path) {
    constexpr auto kMemory = z48POffscreen::typeMemory;
    constexpr auto kDepth = z48POffscreen::clrDepthRGB;
    constexpr auto kType = z48POffscreen::clrTypeRGB;
    z48POffscreen image;
    // PNG is tried only when JPEG has failed; the extension does not tell which of the two it is.
    return image.LoadJPEG(path, kMemory, kDepth, kType, 1) || image.LoadPNG(path, kMemory, kDepth, kType, 1);
}

// The extension is compared without regard to case, so "DB" finds the row of "db".
constexpr struct {
    const char16_t* extension;
    bool (*canOpen)(z48PWTextRef path);
} kKinds[] = {
    {u"db", HasIcons},
    {u"langz", HasTexts},
    {u"stx", HasPicture},
    {u"mmd", CWorldData::CanOpen},
    {u"sys", z48PFontRenderer::IsFont},
    {u"chf", z48PFontRenderer::HasRanges},
};

}  // namespace

bool CanOpenResource(z48PWTextRef name, z48PWTextRef path) {
    z48PWString extension(name);
    z48PFileUtils::GetFileExt(extension);
    const auto* const kind =
        std::ranges::find_if(kKinds, [&](const auto& known) { return extension.CompareNoCase(known.extension) == 0; });
    // Without a match kind points past the table, so it must be compared before it is used.
    return kind != std::end(kKinds) && kind->canOpen(path);
}
