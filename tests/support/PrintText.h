// Lets failed comparisons of the engine's strings show their texts.
#pragma once

#include <ostream>

#include "Platform/Text/DString.h"

inline void PrintTo(const z48PAStringBase& text, std::ostream* out) {
    *out << '"' << text.c_str() << '"';
}
inline void PrintTo(const z48PWStringBase& text, std::ostream* out) {
    // The narrow copy is a temporary that lives until the text is written.
    PrintTo(z48PAString(text), out);
}
// Without an overload for the derived type, GoogleTest's generic template would match better than
// the one for the base. The cast keeps this from calling itself.
inline void PrintTo(const z48PAString& text, std::ostream* out) {
    PrintTo(static_cast<const z48PAStringBase&>(text), out);
}
inline void PrintTo(const z48PWString& text, std::ostream* out) {
    PrintTo(static_cast<const z48PWStringBase&>(text), out);
}
