// What the clients of the engine maker's web services have in common: where these are, and how a request is written.
#pragma once

#include "Platform/Text/DString.h"

namespace z48Api {
class ICoordinates;
class IServicesManager;
class IString;
}  // namespace z48Api

// "https://host/path", on the host that the settings name: requests tell of the device and where it is.
z48PAString MakeServiceUrl(z48Api::IServicesManager& engine, z48PATextRef path);

// Builds the query of an address: Add("q", text) appends "&q=" and the text, none of whose characters can end it.
class CQueryWriter {
public:
    explicit CQueryWriter(z48PAString& url) : m_url(url) {}

    void Add(const char* name, z48PATextRef text);
    void Add(const char* name, int64_t number);
    // As hexadecimal digits, which is how some services want texts.
    void AddHex(const char* name, z48PATextRef text);
    void AddHex(const char* name, const z48Api::IString& text);
    // "47.123456,8.500000", unless the position is null or undefined.
    void Add(const char* name, const z48Api::ICoordinates* position);

private:
    void AddRaw(const char* name, z48PATextRef value);

    z48PAString& m_url;
};
