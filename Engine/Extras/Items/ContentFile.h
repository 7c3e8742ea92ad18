// What a file of installed content tells of itself: its header and, in complete files, a block of tagged values behind
// the content.
//
//     header, content, tagged values: u16 type, u16, u32 length, value
//     at the end: u64 where they begin, "TLV", a byte
#pragma once

#include <optional>
#include <utility>

#include "Engine/Utils/ContentHeader.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

struct TContentFile {
    // KNotFound when it can't be opened, KFailed when it is no content.
    z48Api::EApiResult Read(z48PWTextRef path, const TLanguageCode& userLanguage);
    z48Api::EApiResult Read(z48PStream& file, const TLanguageCode& userLanguage);

    // What the header promises is there.
    bool IsComplete() const { return header.contentSize == 0 || header.GetEnd() == size; }

    TContentHeader header;
    int64_t size = 0;  // of the file

    // These are told by some files only. Name and info come in several languages, of which the user's best is taken.
    std::optional<z48PWString> name;
    std::optional<z48PWString> info;
    std::optional<z48PWString> countryCode;
    std::optional<z48PAString> language;  // without its country, see MakeContentLanguage
    std::optional<z48PWString> languageName;
    z48std::vector<std::pair<z48PWString, z48PWString>> params;

private:
    void ReadTags(z48PStream& file, const TLanguageCode& userLanguage);
};

// Where a content that comes with that name can lie in the folder. Two may have one name: the second one gets its id
// into it then, as downloads have.
z48PWString GetFreePath(z48PWTextRef folder, const z48PWString& name, int32_t storeId);
