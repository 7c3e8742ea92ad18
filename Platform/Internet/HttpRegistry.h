// What the HTTP engines of the process have in common. One object lives in the platform context.
#pragma once

#include <atomic>
#include <memory>

#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"
#include "host/web/Certificates.h"

class HttpEnginePrivate;

// Seconds; 0 is no limit.
struct HttpTimeouts {
    std::atomic<int32_t> connect = 0;
    std::atomic<int32_t> total = 0;
};

// Name lookups and cookies. libcurl frees no share that a handle still uses, so whoever owns such a handle holds on to
// the share as well.
class HttpShare {
public:
    HttpShare();
    ~HttpShare();
    HttpShare(const HttpShare&) = delete;
    HttpShare& operator=(const HttpShare&) = delete;

    // libcurl's handle, null when there is none to be had; requests then run alone.
    void* GetHandle() const { return m_handle; }

private:
    bool Init();

    z48PMutex m_lock;  // libcurl's, taken after all others
    void* m_handle;
};

class HttpRegistry : public z48PHeapObject {
public:
    void Add(HttpEnginePrivate* engine);
    void Remove(HttpEnginePrivate* engine);

    // The same for all requests until the next Reset.
    std::shared_ptr<HttpShare> GetShare();
    void Reset(bool cancel, int32_t status);

    void SetCertificateBundle(z48PATextRef path);
    z48PAString GetCertificateBundle();

    // These prevail over an engine's own.
    HttpTimeouts timeouts;

private:
    // May be taken while an engine's lock is held. Only that of an engine's connections is taken under it.
    z48PMutex m_lock;
    z48std::set<HttpEnginePrivate*> m_engines Z48_GUARDED_BY(m_lock);
    std::shared_ptr<HttpShare> m_share Z48_GUARDED_BY(m_lock);
    z48PAString m_certificateBundle Z48_GUARDED_BY(m_lock){GetHostCertificates()};
};

namespace z48Platform {
// Null while the platform does not run.
HttpRegistry* GetHttpRegistry();
}  // namespace z48Platform
