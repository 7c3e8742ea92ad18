// The parameters of one HTTP request: those behind the '?' of a GET, or the body of a POST. Names and values stay as
// they came; nothing is decoded.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

namespace z48Api::WebLBS {

class HttpRequestParser {
public:
    void Reset() { m_parameters.clear(); }
    // Adds the parameters of the whole request. False when it is malformed or has none.
    bool ParseRequest(std::string_view request);

    int32_t GetParameterCount() const { return static_cast<int32_t>(m_parameters.size()); }
    // Empty beyond the count.
    z48PAString GetParameterName(int32_t index) const { return Get(index).name; }
    z48PAString GetParameterValue(int32_t index) const { return Get(index).value; }

private:
    struct TParameter {
        z48PAString name;
        z48PAString value;
    };

    bool ParseGet(std::string_view request);
    bool ParsePost(std::string_view request);
    bool ParseRequestParameters(std::string_view text);
    TParameter Get(int32_t index) const;

    z48std::vector<TParameter> m_parameters;
};

}  // namespace z48Api::WebLBS
