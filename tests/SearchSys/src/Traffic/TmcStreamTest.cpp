/*
 * Checks the byte form of traffic content both ways: hand-made bytes are read and compared field
 * by field, and generated content is written, read back and written again. Read takes a body
 * without the five bytes of length and flags that stand before each written piece; Transfer strips
 * them piece by piece while one TTmcContent gathers the result. Contents are compared through
 * WritePlain, so equal means equal plain bytes. Other tests cut the input short, refuse memory or
 * send far too much.
 */
#include "SearchSys/src/Traffic/TmcStream.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

class TmcStream : public PlatformTest {};

bool Read(const std::string& bytes, TTmcContent& content) {
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    return ReadTmcContent(stream, content);
}

std::string WritePlain(const TTmcContent& content) {
    z48PBinMem stream;
    stream.Create(0, true);
    EXPECT_TRUE(WriteTmcContent(stream, content, {}));
    return {reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())};
}

// One record of each kind, put together by hand.
TEST_F(TmcStream, HasTheBytesOfTheServer) {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes, which would end a plain literal. Numbers are
    // little-endian: E8 03 and six zeros are 1000, one second into 1990. A count of 3 and the
    // first place 100 stand for 100, 101 and 102. In the last row 100 + 50 = 150 and 200 - 20 =
    // 180 complete the box, and 150 - 10 = 140 and 180 + 5 = 185 give the position.
    const std::string message =
        "\x81\x9D\x52\xFF\x05\x07\0\0\0\x03\x64\0\0\0\x32\x03\xE8\x03\0\0\0\0\0\0"s  // up to the time
        "\x02\0A1\x01\0x"s                                                           // road, text
        "\xC8\0\0\0\x64\0\0\0\x32\0\0\0\xEC\xFF\xFF\xFF\x0A\0\0\0\xFB\xFF\xFF\xFF\x2A\0\0\0"s;
    // Used twice below, yet it gives two different links, because numbers add up from record to
    // record: the second is 9 + 9 = 18 in tile word 16 + 16 = 32.
    const std::string link = "\x0A\x09\0\0\0\x04\x10\0\0\0"s;
    // Nine bytes of header, the last four of them the byte count of the records. Only one char of
    // that count is filled in, so records must stay below 256 bytes; the message has 59.
    const auto group = [](char kind, const std::string& records) {
        const auto length = static_cast<char>(records.size());
        return kind + "\x01\0\0\0"s + length + "\0\0\0"s + records;
    };
    const std::string bytes =
        "\0"s + group(0, message) + group(1, link + link) + group(2, "\x7F\x3D\x05\0\0\0\x02\0\0\0"s);

    TTmcContent content;
    ASSERT_TRUE(Read(bytes, content));
    ASSERT_EQ(content.messages.size(), 1u);
    const TTrafficMessageEx& first = content.messages[0];
    EXPECT_TRUE(first.isProcessed);
    EXPECT_EQ(std::tuple(first.country, first.direction, first.category, first.index), std::tuple(0x52, -1, 5, 7));
    EXPECT_EQ(first.locations, (z48std::vector<uint32_t>{100, 101, 102}));
    EXPECT_EQ(std::pair(first.speedEffect, first.vehicles), std::pair(uint8_t{50}, uint8_t{3}));
    EXPECT_EQ(first.time, z48PTime::FromFields(1990, 1, 1, 0, 0, 1, 0));
    EXPECT_EQ(first.GetItemText().View().substr(0, 4), u"A1 \n");
    EXPECT_EQ(first.box, recti(100, 180, 150, 200));
    EXPECT_EQ(first.position, vec2i(140, 185));
    EXPECT_EQ(first.areaKey, 42u);

    ASSERT_EQ(content.links.size(), 2u);
    EXPECT_EQ(content.links[1].link, (TLinkRef{18, TTileId::FromWord(32)}));
    EXPECT_EQ(std::pair(content.links[1].message, content.links[1].roadClass), std::pair(2, uint8_t{4}));

    ASSERT_EQ(content.blocks.size(), 2u);
    EXPECT_EQ(content.blocks[0].link, (TLinkRef{0, TTileId::FromWord(INT32_MAX)}));
    EXPECT_EQ(content.blocks[0].vehicles, TRoadBlock::All);
    EXPECT_EQ(content.blocks[1].link, (TLinkRef{5, TTileId::FromWord(2)}));

    // The cuts that may pass are 1, behind the leading byte, 69, behind the messages, and 98,
    // behind the links. Any other splits a group, and no bytes at all fail too.
    for (size_t size = 0; size < bytes.size(); ++size) {
        TTmcContent part;
        const bool endsGroup = size == 1 || size == 1 + 9 + message.size() || size == 1 + 18 + message.size() + 20;
        EXPECT_EQ(Read(bytes.substr(0, size), part), endsGroup) << size;
    }
}

TEST_F(TmcStream, HalfARecordAtTheEndIsLeftOut) {
    using namespace std::string_literals;
    TTmcContent content;
    // The group's length of 3 matches the bytes that follow, so the read succeeds. \x7F is a whole
    // record, while \x3D begins one of nine bytes.
    ASSERT_TRUE(Read("\0\x02\x01\0\0\0\x03\0\0\0\x7F\x3D\x05"s, content));
    EXPECT_EQ(content.blocks.size(), 1u);
}

// A text that there is no memory for would make another message of it.
TEST_F(TmcStream, IsReadWholeOrNotAtAll) {
    TTmcContent content;
    content.messages.resize(2);
    for (TTrafficMessageEx& message : content.messages) message.text = u"A jam behind the bridge";
    const std::string bytes = WritePlain(content), answer = bytes.substr(5);  // behind its length
    bool isRefused = true;
    // Each round refuses a later allocation, until one ends with none refused. A failed read is
    // accepted only if memory was refused, so the last round has to succeed.
    for (int64_t granted = 0; isRefused; ++granted) {
        TTmcContent loaded;
        bool isRead = false;
        isRefused = RefuseOne(granted, [&] { isRead = Read(answer, loaded); });
        EXPECT_TRUE(isRead ? WritePlain(loaded) == bytes : isRefused) << granted;
    }
}

// As it is sent, in so many pieces; none when one of them can't be read.
std::optional<size_t> Transfer(const TTmcContent& content, const TServerForm& form, TTmcContent& loaded) {
    z48PBinMem stream;
    stream.Create(0, true);
    EXPECT_TRUE(WriteTmcContent(stream, content, form));
    const std::span<const uint8_t> bytes = stream.GetBytes();
    size_t pieces = 0;
    for (size_t at = 0; at < bytes.size(); ++pieces) {
        // The length counts the flags byte but not its own four. With a length of 11, the body is
        // the 10 bytes from at + 5, and the next piece begins at at + 15.
        const uint32_t length = z48LoadUnaligned<uint32_t>(&bytes[at]);
        z48PBinMem piece(bytes.subspan(at + 5, length - 1));
        // The same content goes into each call, so the reader has to add to it rather than start
        // over.
        if (!ReadTmcContent(piece, loaded)) return std::nullopt;
        at += length + 4;
    }
    return pieces;
}

// A packed byte may stand for a thousand.
TEST_F(TmcStream, AnAnswerCantFillTheMemory) {
    TTmcContent content, loaded;
    content.blocks.resize(2'000'000);
    EXPECT_EQ(Transfer(content, {true, true}, loaded), std::nullopt);
    EXPECT_LE(loaded.blocks.size() * sizeof(TRoadBlock), TTmcContent::kMostMemory);
}

TTmcContent MakeContent() {
    TTmcContent content;
    for (int32_t i = 0; i < 3000; ++i) {
        TTrafficMessageEx& message = content.messages.emplace_back();
        message.index = i;
        message.country = static_cast<uint8_t>(i / 1000);
        // Up to six places, all with the same number, unlike the run 100, 101, 102 above: message
        // 3 gets {3, 3, 3}.
        message.locations.assign(static_cast<size_t>(i % 7), static_cast<uint32_t>(i));
        message.speedEffect = static_cast<uint8_t>(i % 3 * 40);
        message.time = z48PTime(i * z48PTime::kPerSecond);
        message.road = i % 2 ? u"A1" : u"Straße Ω";
        message.text.Format(u"Stau %d", i);
        message.box = {i, -i, i + 100, 2 * i};
        message.position = {i, i};
        // Squares make the steps between link numbers grow; the largest, 2999 * 2999 = 8994001,
        // still fits int32_t. Links 6 and 7 both belong to message 3.
        content.links.push_back({{static_cast<uint32_t>(i * i), TTileId(3, 4, 5)}, TLinkRef::kNone, i / 2, 3, false});
        content.blocks.push_back(
            {.link = {static_cast<uint32_t>(i), TTileId(3, 4, 5)}, .reduceFactor = 0.5f, .message = i});
    }
    return content;
}

TEST_F(TmcStream, ComesBackInEveryForm) {
    const TTmcContent content = MakeContent();
    const std::string plain = WritePlain(content);
    for (const TServerForm& form : {TServerForm{}, {true, false}, {true, true}}) {
        TTmcContent loaded;
        const std::optional<size_t> pieces = Transfer(content, form, loaded);
        ASSERT_TRUE(pieces);
        EXPECT_EQ(*pieces > 1, !form.compress) << "a long answer is cut";
        EXPECT_TRUE(WritePlain(loaded) == plain);
    }
}

}  // namespace
