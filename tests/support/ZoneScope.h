// The local time zone for a scope, as the C library writes it: "IST-5:30" lies 5:30 east of UTC.
#pragma once

#include <stdlib.h>
#include <time.h>

#include <optional>
#include <string>

class ZoneScope {
public:
    explicit ZoneScope(const char* zone) {
        if (const char* const old = getenv("TZ")) m_old = old;
        Set(zone);
    }
    ~ZoneScope() { Set(m_old ? m_old->c_str() : nullptr); }
    ZoneScope(const ZoneScope&) = delete;
    ZoneScope& operator=(const ZoneScope&) = delete;

private:
    static void Set(const char* zone) {
        zone ? setenv("TZ", zone, 1) : unsetenv("TZ");
        tzset();
    }

    std::optional<std::string> m_old;
};
