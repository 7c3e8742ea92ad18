// The files that the engine needs to start, below the storage folders. '*' stands for any text: of the world map and of
// the globe there are smaller versions, which serve until the full ones have come. The update service knows the files by
// these very names, backslashes included.
#pragma once

inline constexpr const char16_t* kResourceFiles[] = {
    u"Data/Res/atm_128.stx", u"Data/Res/earth*.stx", u"Data/Res/Fonts.chf",
    u"Data/Res/Font.sys",    u"Data/Res/Icon.db",    u"Data\\Res\\WWM*.mmd",
};
