// The source position that log lines and error records carry: the path from the root without its ending,
// "Platform/IO/FileStream".
#pragma once

#include <string_view>

namespace z48SourceNameDetail {
// This header's own path tells how long the path of the root is.
constexpr size_t kRootLength =
    std::string_view(__FILE__).size() - std::string_view("Platform/Core/SourceName.h").size();
}  // namespace z48SourceNameDetail

consteval std::string_view z48SourceName(std::string_view file) {
    if (file.size() > z48SourceNameDetail::kRootLength) file.remove_prefix(z48SourceNameDetail::kRootLength);
    return file.substr(0, file.rfind('.'));
}

#define Z48_SOURCE (z48SourceName(__FILE__))
