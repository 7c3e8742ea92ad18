// The first 64 bytes of everything that the content store delivers: region files of maps, safety cameras, voices.
#pragma once

#include <array>
#include <cstdint>
#include <span>

struct TContentHeader {
    static constexpr size_t kSize = 64;
    static constexpr std::array<uint8_t, 4> kSignature = {'Z', '4', '8', 'C'};

    // Type codes of the store for maps.
    static constexpr int32_t kMap = 15;
    static constexpr int32_t kOlderMap = 2;

    int32_t type = 0;
    int32_t id = 0;      // in the store
    int32_t zoneId = 0;  // of a map: the code by which its region is named, see GetObjectTypeStringId
    uint16_t major = 0;  // version
    uint16_t minor = 0;
    // What follows is scrambled for one device. Such files are of no use here, but they are not damaged.
    bool enciphered = false;
    int64_t contentSize = 0;  // bytes behind the header

    enum class EForm : uint8_t { Valid, Damaged, Unknown };
    EForm Read(std::span<const uint8_t, kSize> bytes);

    int64_t GetEnd() const { return static_cast<int64_t>(kSize) + contentSize; }
};
