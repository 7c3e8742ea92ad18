// The texts of a language file, by their numbers.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "Platform/Core/Platform.h"

class z48PStream;

class CTextTable {
public:
    // From where the texts begin in the stream up to its end. A damaged file leaves the table empty.
    bool Load(z48PStream& stream);
    void Clear();
    bool IsLoaded() const { return !m_offsets.empty(); }

    // Ends in a zero; null when there is no such text.
    const char16_t* Find(uint32_t id) const {
        return id < m_offsets.size() && m_offsets[id] < m_texts.size() ? m_texts.data() + m_offsets[id] : nullptr;
    }

private:
    CMemBuffer m_data;
    std::span<const uint32_t> m_offsets;  // of each text, in units
    std::u16string_view m_texts;
};
