// What the store tells of one of its entries: a line of a reply, made into values. Replies are read on the HTTP worker,
// so that the engine thread only takes the records over.
#pragma once

#include <optional>
#include <utility>

#include "Engine/Api/Types.h"
#include "Platform/Internet/KeyValueText.h"
#include "Platform/Text/LanguageCode.h"

// A language as the store writes it, "eng" and "GBR" in any case. The country may be empty. Empty when it is malformed.
TLanguageCode MakeContentLanguage(z48PATextRef language, z48PATextRef country);

struct TStoreRecord {
    // Nothing for a line that is no record.
    static std::optional<TStoreRecord> Parse(z48PATextRef line);

    int32_t id = 0;
    int32_t zoneId = 0;
    int32_t typeCode = 0;
    z48PWString name;
    z48PWString info;
    z48std::vector<std::pair<z48PWString, z48PWString>> params;

    // A folder of the catalogue has nothing else.
    bool isCatalog = true;

    z48PWString coverage;
    z48PWString countryCode;
    TLanguageCode language;
    z48PWString languageName;
    bool isRecommended = false;
    int32_t serverMapZoneId = 0;
    std::optional<int64_t> size;
    std::optional<int64_t> compatibleSize;
    std::optional<int32_t> bundleId;
    std::optional<z48PWString> fileName;
    z48Api::TVersion version;
    int32_t forceMinor = 0;
    z48PAString url;
    int32_t previewType = 0;
    z48PAString previewUrl;

private:
    void ReadContent(const z48PStringMap& pairs);
};
