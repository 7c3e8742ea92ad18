// The content of one record, as its owner reads and writes it.
#pragma once

#include <cstdint>

#include "Platform/IO/StreamBase.h"

class z48PDbRecord {
public:
    virtual ~z48PDbRecord() = default;

    // The stream stands at the record's first byte. It does not end with the record: the content tells its own length.
    virtual bool Load(z48PStream& stream) = 0;
    virtual bool Save(z48PStream& stream) = 0;

    // In tables that keep a value in place of a record.
    virtual void SetValue(uint64_t) {}
    virtual uint64_t GetValue() const { return 0; }
};
