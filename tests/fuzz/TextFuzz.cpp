// Texts from files, the network and Java: converted, scanned, read as a language and as a translated text.
#include <cstdlib>

#include "Platform/Internet/FieldRecords.h"
#include "Platform/Internet/UrlEncoding.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/Folding.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/StrOps.h"
#include "Platform/Text/TextCodec.h"

namespace {

class CNoHandler : public IFieldRecordHandler {
public:
    bool OnRecordEnd() override { return true; }
    bool OnField(const char* name, const char* value) override { return name && value; }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const z48PATextRef narrow(reinterpret_cast<const char*>(data), size);

    // What has once been UTF-16 comes back as it was, except for the zeros that end a text.
    const z48PWString wide(narrow);
    const z48PWString again{z48PATextRef(z48PAString(z48PWTextRef(wide)))};
    if (again != wide) std::abort();

    // The first line is the format or the translated text, the rest is what it is used on.
    const size_t line = std::min(narrow.View().find('\n'), narrow.size());
    const z48PATextRef format = narrow.View().substr(0, line);
    const z48PATextRef text = narrow.View().substr(line);
    int32_t number = 0;
    double real = 0;
    z48PAString word;
    const char* place = nullptr;
    z48sscanf(text, format, &number, &real, &word, &place);

    z48PWString filled;
    z48FillPlaceholders(filled, z48PWString(format), z48PWString(text), 12, 1.5, u"x");
    filled.Format(wide.c_str(), z48PWString(text), 12, 1.5, u"x");

    const TLanguageCode code = TLanguageCode::FromString(narrow);
    z48PAString name;
    code.ToString(name);
    if (code.language && TLanguageCode::FromString(name) != code) std::abort();

    // What was encoded decodes to the same text.
    z48PAString encoded, decoded;
    if (!UrlEncodeString(narrow, encoded) || !UrlDecodeString(encoded, decoded) || decoded != narrow) std::abort();
    if (HexStringToBytes(BytesToHexString(narrow)) != narrow && !narrow.IsEmpty()) std::abort();
    UrlDecodeString(narrow, decoded);
    HexStringToBytes(narrow);
    uint8_t bytes[64];
    Base64Decode(bytes, narrow);

    CNoHandler handler;
    ParseTabSeparatedRecords(narrow, handler);
    z48PWString folded(wide);
    StrOps::Normalize(folded, false);
    StrOps::RemoveMarkedPart(folded);
    return 0;
}
