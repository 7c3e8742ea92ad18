// What separates words. Letters of every script belong to words, so only the characters of ASCII are told apart.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

class CCharClassTable {
public:
    enum EClass : uint8_t { Space = 1, Punct = 2 };

    static constexpr uint8_t Flags(char16_t unit) { return unit < kClasses.size() ? kClasses[unit] : 0; }
    static constexpr bool IsSpace(char16_t unit) { return Flags(unit) & Space; }
    static constexpr bool IsPunct(char16_t unit) { return Flags(unit) & Punct; }

private:
    static constexpr std::array<uint8_t, 128> MakeClasses() {
        std::array<uint8_t, 128> classes{};
        for (const char unit : std::string_view(" \t\n\r")) classes[static_cast<size_t>(unit)] = Space;
        // The grave accent is not among them.
        for (const char unit : std::string_view("!\"#$%&'()*+,-./:;<=>?@[\\]^_{|}~")) {
            classes[static_cast<size_t>(unit)] = Punct;
        }
        return classes;
    }

    static const std::array<uint8_t, 128> kClasses;
};

inline constexpr std::array<uint8_t, 128> CCharClassTable::kClasses = MakeClasses();
