/*
 * Feeds the parser response headers as plain strings and checks the status line, the sizes worked
 * out from the headers, and header lookup. One test parses through the constructor, one parses
 * again on the same object with other flags, and one hands the text over in pieces until the blank
 * line completes it.
 */
#include "Platform/Internet/HttpHeaderParser.h"

#include <gtest/gtest.h>

#include "tests/support/PrintText.h"

TEST(HttpHeaderParser, TellsWhatADownloadDelivers) {
    const struct {
        const char* what;
        const char* headers;
        // With a final size the body is that size less the offset, 5000 - 1000 = 4000, even where
        // Content-Length says 9. Otherwise Content-Length decides. The uncompressed size equals
        // the body size unless its own header gives it, as with 9000.
        int64_t offset, body, uncompressed;
    } cases[] = {
        {"a part", "X-Z48-OFFSET: 1000\r\nX-Z48-FINAL-SIZE: 5000\r\nContent-Length: 4000\r\n", 1000, 4000, 4000},
        {"a packed part",
         "X-Z48-OFFSET: 1000\r\nX-Z48-FINAL-SIZE: 5000\r\nContent-Length: 9\r\nX-Z48-UNCOMPRESSED-SIZE: 9000\r\n", 1000,
         4000, 9000},
        {"a plain server", "content-length:  70 \r\n", 0, 70, 70},
        {"no sizes", "", 0, 0, 0},
        {"no numbers", "Content-Length: many\r\nX-Z48-OFFSET: -\r\n", 0, 0, 0},
    };
    for (const auto& c : cases) {
        const std::string text = std::string("HTTP/1.1 206 Partial Content\r\n") + c.headers + "\r\n";
        const HttpHeaderParser parser(text, true);
        EXPECT_EQ(parser.GetStatusCode(), 206) << c.what;
        EXPECT_EQ(parser.GetStatusText(), "Partial Content") << c.what;
        EXPECT_EQ(parser.GetOffset(), c.offset) << c.what;
        EXPECT_EQ(parser.GetBodySize(), c.body) << c.what;
        EXPECT_EQ(parser.GetUncompressedSize(), c.uncompressed) << c.what;
        // The seven known headers count even when the text names none of them.
        EXPECT_EQ(parser.GetHeaderCount(), 7u) << c.what;
    }
}

TEST(HttpHeaderParser, KeepsOtherHeadersOnlyWhenAsked) {
    constexpr const char* kText =
        "http/1.0 200\r\nSet-Cookie:\t a=b \r\nno header\r\nX-Z48-Session: 7\r\n\r\nbody: x\r\n\r\n";
    HttpHeaderParser parser(kText, true);
    EXPECT_EQ(parser.GetStatusCode(), 200);
    EXPECT_EQ(parser.GetStatusText(), "");
    EXPECT_EQ(parser.GetHeaderCount(), 7u);
    EXPECT_EQ(parser.GetSession(), "7");

    // Now Set-Cookie is kept as the eighth. The line without a colon and the one after the blank
    // line add nothing.
    EXPECT_TRUE(parser.Parse(kText, false, true));
    EXPECT_EQ(parser.GetHeaderCount(), 8u);
    EXPECT_EQ(parser.GetHeader("SET-COOKIE"), "a=b");
    // Names are stored in upper case and looked up exactly as given.
    EXPECT_EQ(parser.GetHeader("Set-Cookie"), "");
    EXPECT_EQ(parser.GetHeaderName(0), "CONTENT-LENGTH");
    EXPECT_EQ(parser.GetHeaderValue(1), "a=b") << "in the order of the names";
    EXPECT_EQ(parser.GetHeaderName(8), "");
}

TEST(HttpHeaderParser, WaitsForTheWholeHeader) {
    HttpHeaderParser parser;
    EXPECT_FALSE(parser.AppendAndParse("HTTP/1.1 404 Not Fo"));
    EXPECT_EQ(parser.GetStatusCode(), 0);
    EXPECT_TRUE(parser.AppendAndParse("und\r\nX-Z48-FILENAME: a.map\r\n\r\n"));
    EXPECT_EQ(parser.GetStatusCode(), 404);
    EXPECT_EQ(parser.GetFileName(), "a.map");
    // A rejected text leaves the earlier result in place.
    EXPECT_FALSE(parser.Parse("FTP 200 OK\r\n\r\n", false, false));
    EXPECT_EQ(parser.GetStatusCode(), 404);
}
