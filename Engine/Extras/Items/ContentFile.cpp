/*
 * Reads the header of a content file and, when the file has its full length, the tagged values
 * behind the content. The last 12 bytes tell where those values begin, so the block is found from
 * the end, loaded whole and walked with a cursor. Lists inside a value get a cursor of their own,
 * so a broken one can't push the walk out of step. Missing or broken tags are no error: the fields
 * stay empty or keep what was read before. GetFreePath reads the header too, to see whose file has
 * a name already.
 */
#include "Engine/Extras/Items/ContentFile.h"

#include "Engine/Extras/Items/StoreRecord.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;

namespace {

enum ETag : uint16_t {
    TagCountry = 1,
    TagLanguage = 2,
    TagNames = 3,
    TagInfos = 4,
    TagUnused = 5,
    TagLanguageName = 6,
    TagParams = 9999,
};

// Lengths count a terminator.
z48PATextRef ToText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.empty() ? 0 : bytes.size() - 1};
}

z48PATextRef ReadText(z48PByteCursor& from) {
    const auto length = from.Read<int16_t>();
    // Even an empty text has length 1 for its terminator, so 0 is as broken as a negative length.
    // Fail() ends the loops of the callers.
    if (length <= 0) {
        from.Fail();
        return {};
    }
    return ToText(from.ReadBytes(static_cast<uint64_t>(length)));
}

z48PWString ToWide(z48PATextRef text) {
    return z48PWString(text);
}

// "eng_GBR" has any separator.
TLanguageCode ReadLanguage(z48PByteCursor& from) {
    constexpr size_t kFieldSize = 8, kWithRegion = 7;
    const z48PATextRef code = ToText(from.ReadBytes(kFieldSize));
    // The 8 bytes leave 7 characters: 0 to 2 are the language, 3 is the separator, 4 to 6 the
    // region. A shorter code must not get to substr(4).
    if (code.size() != kWithRegion) return TLanguageCode::FromString(code);
    return MakeContentLanguage(code.View().substr(0, 3), code.View().substr(4));
}

// The text for the user, out of one in each language. Of equally good ones the first stays.
class CBestText {
public:
    void Read(z48PByteCursor from, const TLanguageCode& user, std::optional<z48PWString>& best) {
        for (int32_t count = from.Read<int16_t>(); count > 0 && from.Ok(); --count) {
            const TLanguageCode language = ReadLanguage(from);
            const z48PATextRef text = ReadText(from);
            const int32_t score = TLanguageCode::MatchScore(user, language);
            if (!from.Ok() || score <= m_score) continue;
            m_score = score;
            best = ToWide(text);
        }
    }

private:
    // A text has to beat 0, so one that scores 0 is never taken. The score outlives a call of
    // Read, so a second block with the same tag competes with the first.
    int32_t m_score = 0;
};

void ReadParams(z48PByteCursor from, z48std::vector<std::pair<z48PWString, z48PWString>>& params) {
    for (int32_t count = from.Read<int16_t>(); count > 0 && from.Ok(); --count) {
        from.Skip(1);
        const z48PATextRef name = ReadText(from);
        const z48PATextRef value = ReadText(from);
        if (from.Ok()) params.emplace_back(ToWide(name), ToWide(value));
    }
}

}  // namespace

EApiResult TContentFile::Read(z48PWTextRef path, const TLanguageCode& userLanguage) {
    z48PBinFile file;
    return file.Open(path, z48PBinFile::ReadOnly) ? Read(file, userLanguage) : KNotFound;
}

EApiResult TContentFile::Read(z48PStream& file, const TLanguageCode& userLanguage) {
    std::array<uint8_t, TContentHeader::kSize> bytes;
    size = file.GetSize();
    if (file.Read(bytes.data(), bytes.size()) != bytes.size()) return KFailed;
    if (header.Read(bytes) != TContentHeader::EForm::Valid || header.type == 0) return KFailed;
    // An unfinished file ends somewhere in its content, so its last 12 bytes are no trailer.
    if (IsComplete()) ReadTags(file, userLanguage);
    return KNoError;
}

void TContentFile::ReadTags(z48PStream& file, const TLanguageCode& userLanguage) {
    constexpr int64_t kTrailerSize = 12, kMostTags = 16 * 1024 * 1024;
    // In a file of 1000 bytes the trailer begins at 988. An offset of 900 then gives 88 bytes of
    // tagged values.
    const int64_t end = size - kTrailerSize;
    uint64_t offset = 0;
    char signature[4] = {};
    if (!file.Seek(end, z48PStream::Begin) || !file.Read(offset)) return;
    if (file.Read(signature, sizeof signature) != sizeof signature) return;
    if (std::string_view(signature, 3) != "TLV") return;
    // Compared unsigned, before the casts below, where an offset beyond the range of int64_t would
    // turn negative.
    if (offset < TContentHeader::kSize || offset > static_cast<uint64_t>(end)) return;
    const int64_t length = end - static_cast<int64_t>(offset);
    z48std::vector<uint8_t> block;
    // The limit keeps a wrong offset in a big file from claiming that much memory, and lets the
    // length fit the uint32_t of the read below.
    if (length > kMostTags || !z48std::TryResize(block, static_cast<size_t>(length))) return;
    if (!file.Seek(static_cast<int64_t>(offset), z48PStream::Begin)) return;
    if (file.Read(block.data(), static_cast<uint32_t>(length)) != length) return;

    CBestText names, infos;
    for (z48PByteCursor from(block); !from.AtEnd();) {
        const auto tag = from.Read<uint16_t>();
        from.Skip(2);
        const std::span<const uint8_t> value = from.ReadBytes(from.Read<uint32_t>());
        if (!from.Ok()) return;
        switch (tag) {
            case TagCountry:
                countryCode = ToWide(ToText(value));
                break;
            case TagLanguage:
                language = z48PAString(ToText(value));
                break;
            case TagNames:
                names.Read(z48PByteCursor(value), userLanguage, name);
                break;
            case TagInfos:
                infos.Read(z48PByteCursor(value), userLanguage, info);
                break;
            case TagLanguageName:
                languageName = ToWide(ToText(value));
                break;
            case TagParams:
                ReadParams(z48PByteCursor(value), params);
                break;
            case TagUnused:
                break;
            default:
                // Its value has been read already, so the walk goes on with the next tag.
                Z48_LOG(Warning, "Unknow TLV type %d", tag);
        }
    }
}

z48PWString GetFreePath(z48PWTextRef folder, const z48PWString& name, int32_t storeId) {
    z48PWString path(folder);
    path.Append(name);
    TContentFile file;
    // Any error means that no content is in the way, so the plain name will do, as it will when
    // the file there is the same item.
    if (file.Read(path, {}) || file.header.id == storeId) return path;
    z48PWString title(name), extension(name);
    z48PFileUtils::GetFileTitle(title);
    z48PFileUtils::GetFileExt(extension);
    // "Map.bin" of item 42 becomes "Map_42.bin".
    path.Format(u"%s%s_%d.%s", folder, title, storeId, extension);
    return path;
}
