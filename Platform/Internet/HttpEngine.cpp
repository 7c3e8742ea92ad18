/*
 * Forwards an engine's calls to its worker, which runs the requests through libcurl on its own
 * thread, and the process-wide settings to the registry that the workers share. Get is a Post with
 * an empty form, so both take the same path.
 */
#include "Platform/Internet/HttpEngine.h"

#include "Platform/Internet/HttpEngines/Curl.h"

HttpEngine::HttpEngine() : m_worker(new HttpEnginePrivate) {}

// Defined here because the unique_ptr needs the complete worker type to delete it. The worker's
// destructor aborts the transfer and joins the thread.
HttpEngine::~HttpEngine() = default;

int32_t HttpEngine::Get(z48PATextRef url, IHttpEngineListener* listener, int64_t offset) {
    return Post(url, "", listener, offset);
}

int32_t HttpEngine::Post(z48PATextRef url, z48PATextRef form, IHttpEngineListener* listener, int64_t offset) {
    return m_worker->Request(url, form, listener, offset);
}

int32_t HttpEngine::Cancel(bool wait, int32_t status) {
    return m_worker->Cancel(wait, status);
}

void HttpEngine::SetConnectTimeout(int32_t seconds) {
    m_worker->timeouts.connect = seconds;
}

void HttpEngine::SetTimeout(int32_t seconds) {
    m_worker->timeouts.total = seconds;
}

// Only sets a flag: a running transfer keeps its handles, and the worker replaces them when it
// prepares the next request.
void HttpEngine::ResetConnection() {
    m_worker->ResetConnection();
}

void HttpEngine::SetDefaultConnectTimeout(int32_t seconds) {
    // Without a registry the value is dropped, not kept for later.
    if (HttpRegistry* registry = z48Platform::GetHttpRegistry()) registry->timeouts.connect = seconds;
}

void HttpEngine::SetDefaultTimeout(int32_t seconds) {
    if (HttpRegistry* registry = z48Platform::GetHttpRegistry()) registry->timeouts.total = seconds;
}

void HttpEngine::SetCertificateBundle(z48PATextRef path) {
    if (HttpRegistry* registry = z48Platform::GetHttpRegistry()) registry->SetCertificateBundle(path);
}

void z48Platform::ResetHttpConnections(bool cancel, int32_t status) {
    if (HttpRegistry* registry = GetHttpRegistry()) registry->Reset(cancel, status);
}
