/*
 * Splits one HTTP request into pairs of name and value. ParseRequest picks the way to the
 * parameter text by the method, and both ways end in ParseRequestParameters, which appends to
 * m_parameters. The list grows from request to request until Reset is called.
 */
#include "WebLBS/HttpRequestParser.h"

#include "Platform/Core/Log.h"

namespace z48Api::WebLBS {

bool HttpRequestParser::ParseRequest(std::string_view request) {
    // Without a space the whole text is taken as the method, and fails unless it is exactly GET or
    // POST.
    const std::string_view method = request.substr(0, request.find(' '));
    if (method == "GET") return ParseGet(request);
    if (method == "POST") return ParsePost(request);
    Z48_LOG(Error, "[WEBLBS] HttpRequestParser : Unsupported HTTP method ");
    return false;
}

// Only the first line counts: the headers may hold addresses with parameters, too.
bool HttpRequestParser::ParseGet(std::string_view request) {
    request = request.substr(0, request.find("\r\n"));
    const size_t mark = request.find('?');
    if (mark == request.npos) {
        Z48_LOG(Error, "[WEBLBS] HttpRequestParser : No parameters in request");
        return false;
    }
    const size_t end = request.find(' ', mark);
    if (end == request.npos) {
        Z48_LOG(Error, "[WEBLBS] HttpRequestParser : Invalid GET REQUEST ");
        return false;
    }
    // For "GET /a?x=1&y=2 HTTP/1.1" the mark is at 6 and the end at 14, which leaves the 7
    // characters "x=1&y=2".
    return ParseRequestParameters(request.substr(mark + 1, end - mark - 1));
}

bool HttpRequestParser::ParsePost(std::string_view request) {
    constexpr std::string_view kEndOfHeader = "\r\n\r\n";
    const size_t end = request.find(kEndOfHeader);
    if (end == request.npos) {
        Z48_LOG(Error, "[WEBLBS] HttpRequestParser : Invalid POST request ");
        return false;
    }
    return ParseRequestParameters(request.substr(end + kEndOfHeader.size()));
}

bool HttpRequestParser::ParseRequestParameters(std::string_view text) {
    while (!text.empty()) {
        const std::string_view pair = text.substr(0, text.find('&'));
        // The first '=' divides: "a=b=c" is the name "a" with the value "b=c". Pairs added before
        // a malformed one stay in the list.
        const size_t separator = pair.find('=');
        if (separator == pair.npos) {
            Z48_LOG(Error, "[WEBLBS] HttpRequestParser : Invalid request line");
            return false;
        }
        m_parameters.push_back({z48PAString(z48PATextRef(pair.substr(0, separator))),
                                z48PAString(z48PATextRef(pair.substr(separator + 1)))});
        // The last pair has no '&' behind it, so its size plus one would go past the end.
        text.remove_prefix(std::min(pair.size() + 1, text.size()));
    }
    return true;
}

auto HttpRequestParser::Get(int32_t index) const -> TParameter {
    return index >= 0 && index < GetParameterCount() ? m_parameters[static_cast<size_t>(index)] : TParameter();
}

}  // namespace z48Api::WebLBS
