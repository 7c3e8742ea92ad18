// Texts that lie one behind the other in one buffer: the words of a name, to be cut and put in another order.
#pragma once

#include "Platform/TextRef.h"
#include "Platform/Z48Std.h"

class TTextList : public z48PHeapObject {
public:
    int32_t Count() const;
    const char16_t* Get(int32_t index) const;
    const char16_t* First() const;
    const char16_t* Last() const;
    // All of them; each ends in a zero.
    char16_t* GetText();

    void Clear();
    // The buffer becomes a copy of the text, which AddStart then cuts: there is no text in the list yet.
    bool SetText(z48PWTextRef text);
    bool Append(z48PWTextRef text);
    void AddStart(const char16_t* start);
    void Reverse();
};
