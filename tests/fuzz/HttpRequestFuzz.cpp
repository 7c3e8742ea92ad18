// Requests to the engine's own web server.
#include "WebLBS/HttpRequestParser.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48Api::WebLBS::HttpRequestParser parser;
    parser.ParseRequest({reinterpret_cast<const char*>(data), size});
    for (int32_t i = 0; i <= parser.GetParameterCount(); ++i) parser.GetParameterValue(i);
    return 0;
}
