/*
 * Turns one line of a store reply into a TStoreRecord. Parse splits the line into a map of keys
 * and values, fills the fields that every entry has, and calls ReadContent for the rest unless the
 * entry is a folder. Texts travel in hex and go through GetBytes, while numbers are read as they
 * stand.
 */
#include "Engine/Extras/Items/StoreRecord.h"

#include <algorithm>

#include "Platform/IO/FileUtils.h"
#include "Platform/Text/TextCodec.h"

namespace {

// "0x" alone is an empty text.
z48PAString GetBytes(const z48PAString& value) {
    return value == "0x" ? z48PAString() : HexStringToBytes(value);
}

z48PAString GetBytes(const z48PStringMap& pairs, const char* key) {
    return GetBytes(GetMapValue(pairs, key));
}

z48PWString GetText(const z48PStringMap& pairs, const char* key) {
    return z48PWString(z48PATextRef(GetBytes(pairs, key)));
}

int32_t GetNumber(const z48PStringMap& pairs, const char* key) {
    return GetMapValue(pairs, key).ToInt();
}

bool HasKey(const z48PStringMap& pairs, const char* key) {
    return pairs.find(key) != pairs.end();
}

std::optional<int64_t> FindSize(const z48PStringMap& pairs, const char* key) {
    // A missing key gives nullopt, which stays distinct from a size of 0; a negative size is
    // raised to 0.
    if (!HasKey(pairs, key)) return std::nullopt;
    return std::max<int64_t>(GetMapValue(pairs, key).ToInt64(), 0);
}

// The host makes a file of it: the store must not choose the folder.
z48PWString GetOwnName(z48PWString path) {
    // With one kind of separator left, a name such as "maps\a.bin" is cut just like "maps/a.bin".
    path.ReplaceChars(u"\\", u'/');
    z48PFileUtils::GetFileName(path);
    return z48PFileUtils::IsValidFileName(path) ? path : z48PWString();
}

}  // namespace

TLanguageCode MakeContentLanguage(z48PATextRef language, z48PATextRef country) {
    z48PAString code(language), region(country);
    // "eng" with "gbr" becomes "eng-GBR"; without a country the code is "eng" alone, with no
    // hyphen behind it.
    region.SetLength(std::min(region.GetLength(), 3));
    code.MakeLower();
    region.MakeUpper();
    return TLanguageCode::FromString(region.IsEmpty() ? code : code.Append("-").Append(region));
}

std::optional<TStoreRecord> TStoreRecord::Parse(z48PATextRef line) {
    z48PStringMap pairs;
    ParseKeyValueText(pairs, line);
    // All four keys must be there, whatever their values; this is how the status line and other
    // lines without a record are told apart.
    for (const char* key : {"drm_type", "type", "id", "zone_id"}) {
        if (!HasKey(pairs, key)) return std::nullopt;
    }
    TStoreRecord record;
    record.isCatalog = GetNumber(pairs, "type") == 0;
    record.id = GetNumber(pairs, "id");
    record.zoneId = GetNumber(pairs, "zone_id");
    record.typeCode = GetNumber(pairs, "drm_type");
    record.name = GetText(pairs, "name");
    record.info = GetText(pairs, "desc");
    constexpr std::string_view kParam = "param_";
    // The map is sorted, so keys with this prefix stand side by side: the loop starts at the first
    // and ends at the first key without it. "param_color" is kept under the name "color".
    for (auto pair = pairs.lower_bound(z48PAString(z48PATextRef(kParam)));
         pair != pairs.end() && pair->first.View().starts_with(kParam); ++pair) {
        record.params.emplace_back(z48PWString(z48PATextRef(pair->first.View().substr(kParam.size()))),
                                   z48PWString(z48PATextRef(GetBytes(pair->second))));
    }
    if (!record.isCatalog) record.ReadContent(pairs);
    return record;
}

void TStoreRecord::ReadContent(const z48PStringMap& pairs) {
    coverage = GetText(pairs, "coverage");
    const z48PAString country = GetBytes(pairs, "iso3");
    countryCode = z48PWString(z48PATextRef(country));
    isRecommended = GetNumber(pairs, "recommended") != 0;
    serverMapZoneId = GetNumber(pairs, "srv_map_zone_id");
    language = MakeContentLanguage(GetBytes(pairs, "language_code"), country);
    languageName = GetText(pairs, "language_native_name");
    size = FindSize(pairs, "size");
    compatibleSize = FindSize(pairs, "size_compatible");
    // Three cases stay apart: no value when the key is missing, an empty name when the one sent is
    // not valid, otherwise the bare file name.
    if (HasKey(pairs, "filename")) fileName = GetOwnName(GetText(pairs, "filename"));
    if (HasKey(pairs, "vc_group_id")) bundleId = GetNumber(pairs, "vc_group_id");
    version = {static_cast<uint16_t>(GetNumber(pairs, "major")), static_cast<uint16_t>(GetNumber(pairs, "minor"))};
    forceMinor = GetNumber(pairs, "force_minor");
    // What a download adds follows behind the blank.
    url = GetBytes(pairs, "url");
    // An empty address becomes a single blank, so url is never empty for content.
    if (!url.View().ends_with(' ')) url.AppendChar(' ');
    previewType = GetNumber(pairs, "preview_type");
    previewUrl = GetBytes(pairs, "url_preview");
}
