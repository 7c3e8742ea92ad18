/*
 * Splits text into names and values and passes fields and record ends to a handler, until the text
 * ends, a line is malformed, the handler refuses or the limit is reached.
 */
#include "Platform/Internet/FieldRecords.h"

#include "Platform/Text/DString.h"

// The first line may be empty: it is then a name without a value.
bool ParseTabSeparatedRecords(z48PATextRef text, IFieldRecordHandler& handler) {
    z48PAStringTokenizer tokenizer(text, "\n\t", false);
    z48PAString delimiter;
    const char* name = nullptr;
    int32_t records = 0;
    while (const char* token = tokenizer.NextTokenWithDelimiters(delimiter)) {
        const bool isValue = delimiter == "\t";
        if (!*token && delimiter == "\n") {
            if (!handler.OnRecordEnd()) return false;
            if (++records == kMostFieldRecords) break;
        } else if (isValue != (name != nullptr)) {
            // A value came without a name, or a name while another still waits for its value.
            return false;
        } else if (isValue) {
            if (!handler.OnField(name, token)) return false;
            name = nullptr;
        } else {
            name = token;
        }
    }
    return true;
}
