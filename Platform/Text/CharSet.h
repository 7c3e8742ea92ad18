// A small set of units to test a whole text against: delimiters, blanks, characters that a file name may not have.
#pragma once

#include <cstdint>
#include <string_view>

template <class Char>
class z48PCharSet {
public:
    // The view must live as long as the set.
    explicit constexpr z48PCharSet(std::basic_string_view<Char> members) : m_members(members) {
        for (Char unit : members) {
            if (IsAscii(unit)) {
                m_ascii[unit >> 6] |= uint64_t(1) << (unit & 63);
            } else {
                m_beyondAscii = true;
            }
        }
    }

    constexpr bool Has(Char unit) const {
        if (IsAscii(unit)) return m_ascii[unit >> 6] >> (unit & 63) & 1;
        return m_beyondAscii && m_members.find(unit) != m_members.npos;
    }

private:
    static constexpr bool IsAscii(Char unit) { return static_cast<char16_t>(unit) < 0x80; }

    std::basic_string_view<Char> m_members;
    uint64_t m_ascii[2] = {};
    bool m_beyondAscii = false;
};
