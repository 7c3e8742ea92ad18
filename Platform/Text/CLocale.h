// The C library writes and reads numbers and times as the process locale says, and the Java machine sets one. Calls to
// strtod, vsnprintf, strftime and the like stand inside such a scope, where they follow the "C" locale.
#pragma once

#include <locale.h>

class z48PCLocaleScope {
public:
    z48PCLocaleScope() : m_previous(uselocale(Get())) {}
    ~z48PCLocaleScope() { uselocale(m_previous); }
    z48PCLocaleScope(const z48PCLocaleScope&) = delete;
    z48PCLocaleScope& operator=(const z48PCLocaleScope&) = delete;

private:
    static locale_t Get() {
        static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }

    locale_t m_previous;
};
