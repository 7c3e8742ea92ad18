// An image file on its way into an icon database.
#pragma once

#include <span>

#include "Icon/Icon_DB_Table.h"
#include "Platform/Image/Offscreen.h"
#include "Platform/Text/TextRef.h"

namespace z48Api::Icon::DB {

class IconPicture {
public:
    // Icons are no larger, unless their files are kept.
    static constexpr int32_t kMaxSide = 256;

    // Takes the bytes of the file, or shrinks an image that is too large. False when it is no image.
    bool Load(z48PWTextRef path, bool keepFileBytes);

    IconFormat GetFormat() const { return m_format; }
    std::span<const uint8_t> GetBytes() const { return {m_bytes.GetData(), m_bytes.GetSize()}; }

private:
    bool Encode(const z48POffscreen& image);

    IconFormat m_format{};
    CMemBuffer m_bytes;
};

}  // namespace z48Api::Icon::DB
