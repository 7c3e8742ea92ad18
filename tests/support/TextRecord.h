// A record of a table that holds a text, or a number in tables that keep values.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "Platform/Db/db_record.h"

struct TextRecord : z48PDbRecord {
    TextRecord() = default;
    explicit TextRecord(std::string newText) : text(std::move(newText)) {}

    bool Load(z48PStream& stream) override {
        uint16_t length = 0;
        if (!stream.Read(length)) return false;
        text.resize(length);
        return stream.Read(text.data(), length) == length;
    }
    bool Save(z48PStream& stream) override {
        const auto length = static_cast<uint16_t>(text.size());
        return stream.Write(length) && stream.Write(text.data(), length) == length;
    }
    void SetValue(uint64_t value) override { text = std::to_string(value); }
    uint64_t GetValue() const override { return std::stoull(text); }

    std::string text;
};
