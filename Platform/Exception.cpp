#include "Platform/Exception.h"

#include "Platform/Unbuilt.h"

void z48PRaise(z48PException::PTypes /*type*/, int32_t /*systemError*/, uint32_t /*line*/, std::string_view /*file*/,
               const char16_t* /*message*/) {
    Z48_UNBUILT();
}
