/*
 * Feeds whole HTTP requests to the parser and compares the parameters it finds, written as one
 * line of text, together with the reason it logs for a refusal. GET parameters come from the
 * request line and POST parameters from the body.
 */
#include "WebLBS/HttpRequestParser.h"

#include "tests/support/TestPlatform.h"

using z48Api::WebLBS::HttpRequestParser;

namespace {

class HttpRequests : public PlatformTest {
protected:
    // "name=value|name=value", behind "!" when the request is refused.
    static std::string Parse(const std::string& request) {
        HttpRequestParser parser;
        const bool isRead = parser.ParseRequest(request);
        std::string text = isRead ? "" : "!";
        for (int32_t i = 0; i < parser.GetParameterCount(); ++i) {
            text += std::string(i ? "|" : "") + parser.GetParameterName(i).c_str() + '=' +
                    parser.GetParameterValue(i).c_str();
        }
        // One past the last index and a negative one both answer an empty string.
        EXPECT_TRUE(parser.GetParameterName(parser.GetParameterCount()).IsEmpty());
        EXPECT_TRUE(parser.GetParameterValue(-1).IsEmpty());
        return text;
    }
};

}  // namespace

TEST_F(HttpRequests, HaveParameters) {
    // Values stay as they were sent: "c=x%20y+z=1" is split at its first "=" only and nothing is
    // decoded. A query in the Referer header does not count. Parameters before a broken one are
    // kept although the request is refused, so "a=1&b" leaves "a=1" and "b&a=1" leaves nothing.
    static const struct {
        const char* request;
        const char* parameters;
        const char* log = nullptr;
    } kCases[] = {
        {"GET /cmd?command=Close HTTP/1.1", "command=Close"},
        {"GET /?a=&b=2&c=x%20y+z=1 HTTP/1.1\r\nHost: x\r\n\r\n", "a=|b=2|c=x%20y+z=1"},
        {"POST / HTTP/1.1\r\nHost: x\r\n\r\ncommand=Synckeys", "command=Synckeys"},
        {"GET /cmd HTTP/1.1", "!", "No parameters in request"},
        {"GET /cmd HTTP/1.1\r\nReferer: http://x/?command=Close \r\n\r\n", "!", "No parameters in request"},
        {"GET /x?a=1", "!", "Invalid GET REQUEST "},
        {"POST / HTTP/1.1\r\ncommand=Close", "!", "Invalid POST request "},
        {"PUT /?a=1 HTTP/1.1", "!", "Unsupported HTTP method "},
        {"", "!", "Unsupported HTTP method "},
        {"GET /?a=1&b HTTP/1.1", "!a=1", "Invalid request line"},
        {"GET /?b&a=1 HTTP/1.1", "!", "Invalid request line"},
    };
    for (const auto& test : kCases) {
        EXPECT_EQ(Parse(test.request), test.parameters) << test.request;
        if (test.log) {
            EXPECT_EQ(m_log.Count(std::string("[WEBLBS] HttpRequestParser : ") + test.log), 1u) << test.request;
        }
        // Each case expects its message exactly once, so those of the case before must be gone.
        m_log.Clear();
    }
}
