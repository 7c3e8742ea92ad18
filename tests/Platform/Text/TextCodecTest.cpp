#include "Platform/Text/TextCodec.h"

#include <gtest/gtest.h>

#include "Platform/Internet/UrlEncoding.h"
#include "Platform/Text/ObjectTypeNames.h"
#include "tests/support/PrintText.h"

namespace {

std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace

TEST(TextCodec, Hexadecimal) {
    EXPECT_EQ(BytesToHexString("\x01\xAB"), "0x01ab");
    EXPECT_EQ(HexStringToBytes("0x01aB"), "\x01\xAB");
    EXPECT_EQ(HexStringToBytes("0x"), "0x");
    EXPECT_EQ(HexStringToBytes("41"), "41");
    EXPECT_EQ(BytesToHexUpper(Bytes({"\0\xFE", 2})), "00FE");

    uint8_t bytes[3] = {1, 1, 1};
    EXPECT_EQ(HexToBytesN(bytes, "414"), -1);
    EXPECT_EQ(HexToBytesN({bytes, 1}, "4142"), 1);
    EXPECT_EQ(bytes[0] << 8 | bytes[1], 0x4101) << "nothing behind the last byte";
    EXPECT_EQ(HexToBytesN(bytes, "4142"), 2);
    EXPECT_EQ(bytes[2], 0);
}

TEST(TextCodec, RefusesWhatFitsNoText) {
    const uint8_t first = 0;
    EXPECT_THROW(BytesToHexUpper({&first, size_t{1} << 30}), std::bad_alloc);
    EXPECT_THROW(Base64Encode({&first, size_t{3} << 29}), std::bad_alloc);
}

TEST(TextCodec, NumbersInIdentifiers) {
    EXPECT_EQ(HexStrToUInt("0x1F"), 31u);
    EXPECT_EQ(DecStrToUInt("ASBT2"), 2u);
    EXPECT_EQ(DecStrToUInt("1a2"), 12u);
    EXPECT_EQ(DecStrToInt64("1a2"), 102);
    EXPECT_EQ(DecStrToInt64("-5"), 5);
    const uint32_t words[] = {0xF0, 0x0F, 0x100};
    EXPECT_EQ(XorWords32(words), 0x1FFu);
    EXPECT_EQ(XorWords32({}), 0u);
}

TEST(TextCodec, Base64) {
    for (const auto& [plain, encoded] :
         {std::pair("", ""), {"M", "TQ=="}, {"Ma", "TWE="}, {"Man", "TWFu"}, {"\xFF\xEE\xDD\xCC", "/+7dzA=="}}) {
        EXPECT_EQ(Base64Encode(Bytes(plain)), encoded);
        uint8_t decoded[4];
        const int32_t size = Base64Decode(decoded, encoded);
        ASSERT_GE(size, 0);
        EXPECT_EQ(std::string_view(reinterpret_cast<char*>(decoded), static_cast<size_t>(size)), plain);
    }
    uint8_t small[2];
    EXPECT_EQ(Base64Decode(small, "TWFu"), -1);
    EXPECT_EQ(Base64Decode(small, "T"), 0);
}

TEST(UrlEncoding, WholeTexts) {
    z48PAString text;
    EXPECT_TRUE(UrlEncodeString("a b+c%?&\xC3\xA9", text));
    EXPECT_EQ(text, "a%20b%2Bc%25?&%C3%A9");
    EXPECT_TRUE(UrlDecodeString(text, text));
    EXPECT_EQ(text, "a b+c%?&\xC3\xA9");
    EXPECT_TRUE(UrlDecodeString("a+%e9", text));
    EXPECT_EQ(text, "a \xE9");
    for (const char* malformed : {"a%4", "a%", "a%4g"}) {
        EXPECT_FALSE(UrlDecodeString(malformed, text));
        EXPECT_EQ(text, "");
    }
    EXPECT_EQ(UrlEscapeA("a-\xC3\xA9"), "a%2d%c3%a9");
}

TEST(UrlEncoding, StopsBeforeWhatDoesNotFit) {
    char to[4];
    const z48PUrlProgress encoded = UrlEncode(to, "ab c");
    EXPECT_EQ(encoded.consumed, 2u);
    EXPECT_EQ(encoded.written, 2u);
    EXPECT_EQ(UrlDecode({to, 1}, "%41%42").consumed, 3u);
}

TEST(ObjectTypeNames, OfTheirKind) {
    EXPECT_EQ(GetObjectTypeStringId(7), 568);
    EXPECT_EQ(GetObjectTypeStringId(7, 9), 716);
    EXPECT_EQ(GetObjectTypeStringId(15), -1);
    EXPECT_EQ(GetObjectTypeStringId(1101), -1);
    EXPECT_EQ(GetObjectTypeStringId(1102), 405);
    EXPECT_EQ(GetObjectTypeStringId(INT32_MAX, 20), -1);
}
