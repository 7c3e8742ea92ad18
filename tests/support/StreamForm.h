// What values look like in a stream.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "Platform/IO/MemStream.h"

using TBytes = std::vector<uint8_t>;

template <class T>
TBytes StreamFormOf(const T& value) {
    z48PBinMem stream(0u);
    EXPECT_TRUE(value.WriteToStream(stream));
    const auto bytes = stream.GetBytes();
    return {bytes.begin(), bytes.end()};
}

// Reads the bytes into a new value. They must give the same form again, and a part of them must not pass for a value.
template <class T>
T FromStreamForm(const TBytes& form) {
    for (size_t size = 0; size < form.size(); ++size) {
        z48PBinMem part(form.data(), static_cast<uint32_t>(size));
        EXPECT_FALSE(T().ReadFromStream(part)) << size << " of " << form.size() << " bytes";
    }
    T value;
    z48PBinMem stream{std::span<const uint8_t>(form)};
    EXPECT_TRUE(value.ReadFromStream(stream));
    EXPECT_TRUE(stream.IsEOF());
    EXPECT_EQ(StreamFormOf(value), form);
    return value;
}
