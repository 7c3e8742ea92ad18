/*
 * Keeps what the engines share behind one registry lock: the set of registered engines, the curl
 * share and the certificate path. The share is built when first asked for and handed out as a
 * shared pointer, so after a Reset its old holders keep the old one while the next GetShare builds
 * another.
 */
#include "Platform/Internet/HttpRegistry.h"

#include <curl/curl.h>

#include "Platform/Core/PlatformContext.h"
#include "Platform/Internet/HttpEngines/Curl.h"

namespace {

// The last argument is the CURLSHOPT_USERDATA pointer, so one mutex covers DNS and cookies alike.
void LockShare(CURL*, curl_lock_data, curl_lock_access, void* lock) Z48_NO_THREAD_SAFETY_ANALYSIS {
    static_cast<z48PMutex*>(lock)->Lock();
}

void UnlockShare(CURL*, curl_lock_data, void* lock) Z48_NO_THREAD_SAFETY_ANALYSIS {
    static_cast<z48PMutex*>(lock)->Unlock();
}

}  // namespace

HttpShare::HttpShare() : m_handle(curl_share_init()) {
    if (!m_handle || Init()) return;
    curl_share_cleanup(m_handle);
    m_handle = nullptr;
}

HttpShare::~HttpShare() {
    if (m_handle) curl_share_cleanup(m_handle);
}

// The chain stops at the first option that libcurl refuses; the constructor then frees the handle
// and leaves it null.
bool HttpShare::Init() {
    const auto set = [this](CURLSHoption option, auto value) {
        return curl_share_setopt(m_handle, option, value) == CURLSHE_OK;
    };
    return set(CURLSHOPT_USERDATA, &m_lock) && set(CURLSHOPT_LOCKFUNC, LockShare) &&
           set(CURLSHOPT_UNLOCKFUNC, UnlockShare) && set(CURLSHOPT_SHARE, CURL_LOCK_DATA_DNS) &&
           set(CURLSHOPT_SHARE, CURL_LOCK_DATA_COOKIE);
}

void HttpRegistry::Add(HttpEnginePrivate* engine) {
    z48PMutexLock lock(m_lock);
    m_engines.insert(engine);
}

void HttpRegistry::Remove(HttpEnginePrivate* engine) {
    z48PMutexLock lock(m_lock);
    m_engines.erase(engine);
}

std::shared_ptr<HttpShare> HttpRegistry::GetShare() {
    z48PMutexLock lock(m_lock);
    if (!m_share) m_share = std::allocate_shared<HttpShare>(z48std::allocator<HttpShare>());
    return m_share;
}

// The lock is held for the whole walk, so a Remove on another thread waits until no engine is in
// use here. The engines stay registered.
void HttpRegistry::Reset(bool cancel, int32_t status) {
    z48PMutexLock lock(m_lock);
    m_share.reset();
    for (HttpEnginePrivate* engine : m_engines) {
        if (cancel) engine->Abort(status);
        engine->ResetConnection();
    }
}

void HttpRegistry::SetCertificateBundle(z48PATextRef path) {
    z48PMutexLock lock(m_lock);
    m_certificateBundle.Assign(path);
}

z48PAString HttpRegistry::GetCertificateBundle() {
    z48PMutexLock lock(m_lock);
    return m_certificateBundle;
}

HttpRegistry* z48Platform::GetHttpRegistry() {
    z48PlatformContext* context = GetContext();
    return context ? context->httpRegistry.get() : nullptr;
}
