// By what a file is known again after the storage card has been out: another card may have one of the same name.
#pragma once

#include <cstdint>

#include "Platform/Text/TextRef.h"

struct z48PFileStamp {
    int64_t size = -1;  // -1: there is no file
    int64_t time = 0;   // of the last change, in nanoseconds
    // These tell it from the others only as long as the card stays.
    uint64_t device = 0;
    uint64_t number = 0;

    static z48PFileStamp Of(z48PWTextRef path);
    static z48PFileStamp Of(int handle);

    bool HasFile() const { return size >= 0; }
    // Whether what is found later is the file of this stamp.
    bool IsSameFile(const z48PFileStamp& found) const;
    // Whether another card is there, which has another file under that path, or none. Never while there is no card.
    bool IsElsewhere(z48PWTextRef path) const;
    bool operator==(const z48PFileStamp&) const = default;
};
