// The reply format of the engine maker's web services: records of named fields.
//
//     name TAB value LF       a field
//     LF                      an empty line ends the record
#pragma once

#include "Platform/Text/TextRef.h"

// Told what is read. False stops the reading.
class IFieldRecordHandler {
public:
    virtual ~IFieldRecordHandler() = default;
    virtual bool OnRecordEnd() = 0;
    virtual bool OnField(const char* name, const char* value) = 0;
};

constexpr int32_t kMostFieldRecords = 1000;

// False when a line is malformed or the handler stops. What was read before it has been told. More records than anyone
// can look through are left out.
bool ParseTabSeparatedRecords(z48PATextRef text, IFieldRecordHandler& handler);
