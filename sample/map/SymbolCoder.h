// The codes in which maps store numbers and texts.
#pragma once

#include <map>
#include <vector>

#include "sample/Bytes.h"

// Codes for symbols, the shorter the more often they are used. First it learns: everything is written once to no avail,
// then MakeCodes is called, and everything is written again.
class SymbolCoder {
public:
    void Write(BitWriter& to, uint16_t symbol);
    // A number of up to 29 bits in one or two symbols.
    void WriteLong(BitWriter& to, uint32_t value);

    void MakeCodes();
    // The tree as the map stores it.
    std::string GetRecord() const;

private:
    struct Code {
        uint32_t uses = 0;
        std::vector<bool> bits;
    };
    std::map<uint16_t, Code> m_codes;
    bool m_learned = false;
};
