/*
 * Gives each thread its own record through a pthread key of the platform context. A worker makes
 * its record with CreateThreadData and must give it back with DeleteThreadData, while the engine's
 * record and the one for foreign threads stay with the context and are merely bound.
 * z48PThreadDataScope lends the latter to a calling thread and puts back what was bound before.
 */
#include <new>

#include "Platform/Core/PlatformContext.h"
#include "Platform/Core/System.h"

namespace z48Platform {
namespace {

bool Bind(z48PlatformContext& context, z48PThreadData* data) {
    return pthread_setspecific(context.threadKey, data) == 0;
}

// The data of the engine thread and of the foreign threads belong to the context, whoever uses them.
bool IsShared(const z48PlatformContext& context, const z48PThreadData* data) {
    return data == context.engineThreadData.get() || data == context.apiThreadData.get();
}

}  // namespace

z48PThreadData* GetThreadData() {
    z48PlatformContext* context = GetContext();
    return context ? static_cast<z48PThreadData*>(pthread_getspecific(context->threadKey)) : nullptr;
}

bool CreateThreadData() {
    z48PlatformContext* context = GetContext();
    if (!context) return false;
    std::unique_ptr<z48PThreadData> data(new (std::nothrow) z48PThreadData);
    if (!data || !Bind(*context, data.get())) return false;
    // The key holds the record from here on; until it is bound, the unique_ptr frees it on
    // failure.
    data.release();
    z48PSystem::SeedRandom();
    return true;
}

void DeleteThreadData() {
    z48PlatformContext* context = GetContext();
    z48PThreadData* data = GetThreadData();
    if (!data) return;
    // Unbound first, so that nothing running during the delete finds a dying record. The context
    // cannot be null here, since there would have been no data either.
    Bind(*context, nullptr);
    if (!IsShared(*context, data)) delete data;
}

bool IsEngineThread() {
    z48PlatformContext* context = GetContext();
    return context && pthread_equal(context->engineThread, pthread_self());
}

void SetEngineThread() {
    z48PlatformContext* context = GetContext();
    if (!context || IsEngineThread()) return;
    // A record that the thread made for itself would be lost once the engine's is bound over it.
    DeleteThreadData();
    Bind(*context, context->engineThreadData.get());
    context->engineThread = pthread_self();
}

}  // namespace z48Platform

z48PThreadDataScope::z48PThreadDataScope() Z48_NO_THREAD_SAFETY_ANALYSIS : m_previous(z48Platform::GetThreadData()) {
    z48PlatformContext* context = z48Platform::GetContext();
    if (!context) return;
    // Locked before binding and unlocked after the old record is back, because all foreign threads
    // share one record.
    context->apiLock.Lock();
    z48Platform::Bind(*context, context->apiThreadData.get());
}

z48PThreadDataScope::~z48PThreadDataScope() Z48_NO_THREAD_SAFETY_ANALYSIS {
    z48PlatformContext* context = z48Platform::GetContext();
    if (!context) return;
    z48Platform::Bind(*context, m_previous);
    context->apiLock.Unlock();
}
