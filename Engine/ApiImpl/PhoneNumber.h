// Phone numbers as they are dialled.
#pragma once

#include "Platform/Text/StringBaseW.h"

namespace z48ApiImpl {

// "+(44)-(0)20 5555" is +44205555 from abroad and 205555 at home. A number without "+" stays as it is.
void FormatPhoneNumber(z48PWStringBase& number, z48PWTextRef text, bool international);

}  // namespace z48ApiImpl
