// Between the texts of the engine and those of the standard library.
#pragma once

#include <string>

#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"

inline std::u16string ToText(z48PWTextRef text) {
    return std::u16string(text.View());
}

inline z48PWString Wide(const std::string& utf8) {
    return z48PWString(z48PATextRef(utf8));
}

inline std::string Bytes(const z48PBinMem& stream) {
    return {reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())};
}
