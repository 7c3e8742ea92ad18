/*
 * Writes the addresses of web requests. MakeServiceUrl puts together scheme, host and path, and
 * CQueryWriter then appends parameters to a string that belongs to its caller and must outlive it.
 * The public methods turn a value into text, and AddRaw joins it on as it is, so escaping has to
 * be done before.
 */
#include "Engine/Utils/WebServices.h"

#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/Api/ServicesManager.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Internet/UrlEncoding.h"
#include "Platform/Text/StringImpl.h"
#include "Platform/Text/TextCodec.h"

using z48ApiImpl::TextOf;

z48PAString MakeServiceUrl(z48Api::IServicesManager& engine, z48PATextRef path) {
    z48PAString url("https://");
    if (const auto* const endpoint = engine.GetExtension<z48Api::IServicesEndpoint>()) {
        url.AppendW(TextOf(endpoint->GetServicesHost()));
    }
    url.Append("/").Append(path);
    return url;
}

void CQueryWriter::AddRaw(const char* name, z48PATextRef value) {
    m_url.Append("&").Append(name).Append("=").Append(value);
}

void CQueryWriter::Add(const char* name, z48PATextRef text) {
    z48PAString value;
    UrlEncodeString(text, value);
    // These follow the encoding, as the percent sign of an earlier "%26" could be encoded again.
    // "a=b" ends as "a%3Db".
    value.ReplaceAll("&", "%26");
    value.ReplaceAll("#", "%23");
    value.ReplaceAll("=", "%3D");
    AddRaw(name, value);
}

void CQueryWriter::Add(const char* name, int64_t number) {
    z48PAString value;
    // The cast fits the argument to %lld where int64_t is another type.
    value.Format("%lld", static_cast<long long>(number));
    AddRaw(name, value);
}

void CQueryWriter::AddHex(const char* name, z48PATextRef text) {
    AddRaw(name, BytesToHexString(text));
}

void CQueryWriter::AddHex(const char* name, const z48Api::IString& text) {
    AddHex(name, z48PAString(TextOf(text)));
}

void CQueryWriter::Add(const char* name, const z48Api::ICoordinates* position) {
    if (!position || !position->IsValid()) return;
    z48PAString value;
    value.Format("%.6f,%.6f", position->GetLatitude(), position->GetLongitude());
    AddRaw(name, value);
}
