// Named values in a text file with sections. Names are kept in capitals, so their case doesn't count.
//
// Changes reach the file ten seconds after the last access, with Flush, or when the service is released.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

class ISettingsService {
public:
    virtual ~ISettingsService() = default;
    virtual void GetFilePath(IString& path) const = 0;
    virtual void Flush() = 0;

    // All values below are those of the current section.
    virtual void SetSection(const IString& name) = 0;
    virtual void SetDefaultSection() = 0;

    virtual void SetString(const IString& key, const IString& value) = 0;
    virtual void SetBoolean(const IString& key, bool value) = 0;
    virtual void SetInt(const IString& key, int32_t value) = 0;
    virtual void SetDouble(const IString& key, double value) = 0;

    // Answers the given text.
    virtual IString& GetString(const IString& key, const IString& defaultValue, IString& value) = 0;
    virtual bool GetBoolean(const IString& key, bool defaultValue) = 0;
    virtual int32_t GetInt(const IString& key, int32_t defaultValue) = 0;
    virtual double GetDouble(const IString& key, double defaultValue) = 0;
};

}  // namespace z48Api
