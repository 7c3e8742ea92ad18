/*
 * Decodes headers, numbers and transforms on top of a byte cursor. ReadCvgHeader has to come
 * first, since it sets the storage by which ReadNumber, and through it points, counts and
 * transforms, take their bytes. The number readers return plain values and leave errors to the
 * state of the cursor, so a caller can read several fields and ask Ok once.
 */
#include "Platform/Image/CVGReader.h"

#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"

using namespace z48Cvg;

namespace {

// The value of the lowest bits as a number with a sign.
constexpr int32_t ExtendSign(uint32_t value, int32_t bits) {
    // Moves the sign bit up to bit 31 and lets the shift back spread it: 0x7FFF in 15 bits becomes
    // -1.
    return static_cast<int32_t>(value << (32 - bits)) >> (32 - bits);
}

const char* GetName(const char* file) {
    const char* slash = std::strrchr(file, '/');
    return slash ? slash + 1 : file;
}

}  // namespace

CCVGReader::EForm CCVGReader::ReadSignature(std::string_view signature) {
    const std::span<const uint8_t> bytes = ReadBytes(Read<uint32_t>());
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // The whole text has to be tested first, because the first form also begins with the 10
    // characters of the second.
    if (text.starts_with(signature)) return EForm::First;
    if (!text.starts_with(signature.substr(0, kSignatureNameLength))) return EForm::Unknown;
    const uint32_t version = Read<uint32_t>();
    return Skip(sizeof(uint32_t)) && version == kVersion ? EForm::Second : EForm::Unknown;
}

bool CCVGReader::ReadCvgHeader() {
    const EForm form = ReadSignature(kCvgSignature);
    if (form == EForm::Unknown) return false;
    // The first form has no byte for the storage. In the second one any byte converts to the enum,
    // hence the range check behind it.
    m_storage = form == EForm::First ? EStorage::Packed : EStorage(Read<uint8_t>());
    return Ok() && Z48_ASSERT_AS(m_storage <= EStorage::Compressed, "false");
}

bool CCVGReader::ReadMvgHeader() {
    return ReadSignature(kMvgSignature) != EForm::Unknown;
}

// Packed numbers stand with their highest byte first. Its highest bit tells that there are only two bytes.
float CCVGReader::ReadNumber() {
    if (m_storage == EStorage::Plain) return ReadFloat();
    const uint32_t first = Read<uint8_t>();
    uint32_t value = first << 8 | Read<uint8_t>();
    // The bytes 80 64 are a short number: the low 15 bits give 100, so 1.0. The bytes 00 27 10 are
    // a long one: 10000, so 100.0. Two bytes reach from -163.84 to 163.83.
    if (!(first & 0x80)) value = value << 8 | Read<uint8_t>();
    return static_cast<float>(ExtendSign(value, first & 0x80 ? 15 : 23) / 100.0);
}

vec2d CCVGReader::ReadPoint() {
    const float x = ReadNumber();
    return {x, ReadNumber()};
}

int32_t CCVGReader::ReadCount() {
    return z48Saturate<int32_t>(ReadNumber());
}

float CCVGReader::ReadFloat() {
    constexpr float kMost = 1e6;
    const float value = Read<float>();
    // Written so that a NaN, which fails both comparisons, takes the failing path.
    if (value >= -kMost && value <= kMost) return value;
    Fail();
    return 0;
}

bool CCVGReader::ReadTransform(uint8_t operation, cairo_matrix_t& matrix) {
    float n[6] = {};
    const auto read = [&](int32_t count) {
        for (int32_t i = 0; i < count; ++i) n[i] = ReadNumber();
    };
    switch (operation) {
        case Matrix:
            read(6);
            cairo_matrix_init(&matrix, n[0], n[1], n[2], n[3], n[4], n[5]);
            break;
        case Scale:
            read(2);
            cairo_matrix_init_scale(&matrix, n[0], n[1]);
            break;
        case Translate:
            read(2);
            cairo_matrix_init_translate(&matrix, n[0], n[1]);
            break;
        case Rotate:
            read(3);
            // Cairo applies the call made last first: a point is moved so that the pivot n[1],
            // n[2] is the origin, turned by n[0] radians, and moved back.
            cairo_matrix_init_translate(&matrix, n[1], n[2]);
            cairo_matrix_rotate(&matrix, n[0]);
            cairo_matrix_translate(&matrix, -n[1], -n[2]);
            break;
        default:
            return false;
    }
    return Ok();
}

bool CCVGReader::ReadOperation(uint8_t& operation, const char* file, int32_t line) {
    operation = Read<uint8_t>();
    // The upper bound lets callers use the operation as an index into a table of End + 1 entries.
    if (Ok() && operation <= End) return true;
    Z48_LOG(Error, "File %s, Func %d, Error reading (handeling )operation type %d", GetName(file), line, operation);
    return false;
}

bool CCVGReader::RefuseOperation(uint8_t operation, const char* file, int32_t line) {
    Z48_LOG(Error, "File %s, Func %d, Error handling operation type %d", GetName(file), line, operation);
    return false;
}
