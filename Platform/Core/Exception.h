// The cause of the calling thread's last failure. Nothing is thrown: an operation that fails answers so and records
// the cause here, where its callers and the API read it back.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/Core/SourceName.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/SString.h"

class z48PException : public z48PHeapObject {
public:
    enum PTypes : int32_t {
        excInvalid = 0,  // no error
        excMemory = 1,
        excPointer = 2,
        excFileOpen = 3,
        excFileSeek = 4,
        excFileRead = 5,
        excFileWrite = 6,
        excFileAccess = 7,
        excFileCorrupted = 8,
        excInvalidValue = 9,
        excAlreadyExists = 10,
        excNotInitialized = 11,
        excBufferOverflow = 12,
        excInvalidRequest = 13,
        excSql = 14,
        excSqlCorrupted = 15,
        excUnknown = 16,
        excThreadSync = 17,
        excThread = 18,
        excTimer = 19,
        excSocketInit = 20,
        excSocketSend = 21,
        excSocketReceive = 22,
        excWaveDevice = 23,
        excKernelObject = 24,
        excLibraryInit = 25,
        excAccessDenied = 26,
        excWrongVersion = 27,
        excInitialization = 28,
        excNotEnoughSpace = 29,
        excCancelled = 30,
        excExternal = 31,  // a library or a device refused; has no text of its own
    };

    PTypes type = excInvalid;
    int32_t systemError = 0;  // errno of the failing call, 0 when none
    uint32_t line = 0;
    z48PWText<1025> file;
    z48PWText<513> message;

    void Set(PTypes newType, int32_t newSystemError, uint32_t newLine, std::string_view newFile,
             const char16_t* newMessage);

    // "Error reading file : System err : 2 ( Reader line 120 ) : "
    void GetMessage(z48PWStringBase& text) const;
};

// Records the cause of a failure in the calling thread's record; see z48PSystem::RaiseException.
void z48PRaise(z48PException::PTypes type, int32_t systemError, uint32_t line, std::string_view file,
               const char16_t* message = nullptr);

#define Z48_RAISE(type, systemError) z48PRaise(z48PException::type, systemError, __LINE__, Z48_SOURCE)
// For a bad argument: records it, and is false.
#define Z48_REFUSE() (Z48_RAISE(excInvalidValue, 0), false)
