// Reads vector icons: headers, and the numbers in the way that an image stores them.
#pragma once

#include <cairo.h>

#include "Platform/Geometry/Vector2.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Image/CVGFormat.h"

// Over a whole image, header and all, as offsets in it want it.
class CCVGReader : public z48PByteCursor {
public:
    explicit CCVGReader(std::span<const uint8_t> image) : z48PByteCursor(image) {}

    // Leaves the reader behind the header.
    bool ReadCvgHeader();
    bool ReadMvgHeader();

    z48Cvg::EStorage GetStorage() const { return m_storage; }

    float ReadNumber();
    vec2d ReadPoint();
    int32_t ReadCount();
    // A float in every storage. What is no number, or none that a drawing could hold, fails the reader.
    float ReadFloat();
    // The fields of a transform. False when the operation is none that does anything.
    bool ReadTransform(uint8_t operation, cairo_matrix_t& matrix);

    // Log an operation that is none, or that has no place where it stands, with the place in the source that wanted it.
    bool ReadOperation(uint8_t& operation, const char* file = __builtin_FILE(), int32_t line = __builtin_LINE());
    bool RefuseOperation(uint8_t operation, const char* file = __builtin_FILE(), int32_t line = __builtin_LINE());

private:
    enum class EForm { Unknown, First, Second };
    EForm ReadSignature(std::string_view signature);

    z48Cvg::EStorage m_storage = z48Cvg::EStorage::Packed;
};
