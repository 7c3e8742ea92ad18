#include "Platform/Core/Exception.h"

#include "Platform/Core/System.h"

namespace {

constexpr const char16_t* kTexts[] = {
    u"",
    u"Error allocating memory",
    u"Bad pointer",
    u"Error opening / closing file",
    u"Error seeking in file",
    u"Error reading file",
    u"Error writing file",
    u"Error accessing file",
    u"File corrupted",
    u"Invalid value or parameter",
    u"The given value already exist",
    u"Not initialized",
    u"Buffer overflow",
    u"Invalid request",
    u"SQL error",
    u"SQL table corrupted",
    u"Unknown error",
    u"Thread synchronization error",
    u"Thread error",
    u"Timer error",
    u"Error on socket initialization",
    u"Error on socket send",
    u"Error on socket receive",
    u"Error on wave device",
    u"Error on a kernel object",
    u"Error initializing library",
    u"Access denied",
    u"Wrong version",
    u"Initialization error",
    u"Not enough space",
    u"Operation cancelled",
};
static_assert(std::size(kTexts) == z48PException::excCancelled + 1);

const char16_t* TextOf(z48PException::PTypes type) {
    return type >= 0 && type < static_cast<int32_t>(std::size(kTexts)) ? kTexts[type]
                                                                       : kTexts[z48PException::excUnknown];
}

}  // namespace

void z48PException::Set(PTypes newType, int32_t newSystemError, uint32_t newLine, std::string_view newFile,
                        const char16_t* newMessage) {
    type = newType;
    systemError = newSystemError;
    line = newLine;
    file.AssignA(newFile.substr(0, file.GetCapacity() - 1));
    message.Assign(newMessage);
}

void z48PException::GetMessage(z48PWStringBase& text) const {
    text.Assign(TextOf(type));
    z48PWText<1200> source;
    source.Format(u" : System err : %d ( %s line %d )", systemError, file.c_str() + file.ReverseFindChar('/') + 1,
                  line);
    text.Append(source).Append(u" : ").Append(message);
}

void z48PRaise(z48PException::PTypes type, int32_t systemError, uint32_t line, std::string_view file,
               const char16_t* message) {
    z48PSystem::RaiseException(type, systemError, line, file, message);
}
