#include "Platform/Core/Platform.h"

#include <curl/curl.h>
#include <pcre.h>

#include <csignal>
#include <cstdlib>
#include <new>

#include "Platform/Core/PlatformContext.h"

namespace {

using TContext = z48PlatformContext;

constexpr size_t kMemoryBudget = 30485760;

// One step of the start and what takes it back, which also runs after the step has failed.
struct TStep {
    bool (*start)(TContext& context);
    void (*stop)(TContext& context);
};

bool StartHttpLibrary(TContext&) {
    return curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK;
}

void StopHttpLibrary(TContext&) {
    curl_global_cleanup();
}

// Only behind the HTTP library. A key that is given back is taken by the next TLS connection, whose state a thread
// frees at its end only when its key comes after that of the library's first step.
bool StartThreadKey(TContext& context) {
    return pthread_key_create(&context.threadKey, nullptr) == 0;
}

void StopThreadKey(TContext& context) {
    pthread_key_delete(context.threadKey);
}

bool StartThreadData(TContext& context) {
    context.engineThreadData.reset(new (std::nothrow) z48PThreadData);
    context.apiThreadData.reset(new (std::nothrow) z48PThreadData);
    return context.engineThreadData && context.apiThreadData &&
           pthread_setspecific(context.threadKey, context.engineThreadData.get()) == 0;
}

void StopThreadData(TContext& context) {
    z48Platform::DeleteThreadData();
    context.apiThreadData.reset();
    context.engineThreadData.reset();
}

bool StartHeap(TContext&) {
    return z48PMemMgr::Get().Init(kMemoryBudget) &&
           z48PWorkBuffer::Allocate(z48PScanRasterizer::GetRequiredWorkBuffSize());
}

void KeepHeap(TContext&) {}

// The regular-expression library works on the engine heap.
bool StartRegularExpressions(TContext&) {
    pcre_malloc = pcre_stack_malloc = z48PHeapAllocate;
    pcre_free = pcre_stack_free = z48PHeapFree;
    return true;
}

void StopRegularExpressions(TContext&) {
    pcre_malloc = pcre_stack_malloc = std::malloc;
    pcre_free = pcre_stack_free = std::free;
}

template <auto Member>
bool Make(TContext& context) {
    auto& member = context.*Member;
    member.reset(new typename std::remove_reference_t<decltype(member)>::element_type);
    return true;
}

template <auto Member>
bool MakeAndInit(TContext& context) {
    return Make<Member>(context) && (context.*Member)->Init();
}

template <auto Member>
void Drop(TContext& context) {
    (context.*Member).reset();
}

constexpr TStep kSteps[] = {
    {StartHttpLibrary, StopHttpLibrary},
    {StartThreadKey, StopThreadKey},
    {StartThreadData, StopThreadData},
    {StartHeap, KeepHeap},
    {Make<&TContext::activeFiles>, Drop<&TContext::activeFiles>},
    {MakeAndInit<&TContext::system>, Drop<&TContext::system>},
    {Make<&TContext::log>, Drop<&TContext::log>},
    {Make<&TContext::blockAllocMgr>, Drop<&TContext::blockAllocMgr>},
    {MakeAndInit<&TContext::scanRasterizer>, Drop<&TContext::scanRasterizer>},
    {Make<&TContext::vectorRenderer>, Drop<&TContext::vectorRenderer>},
    {Make<&TContext::timerManager>, Drop<&TContext::timerManager>},
    {StartRegularExpressions, StopRegularExpressions},
    {Make<&TContext::httpRegistry>, Drop<&TContext::httpRegistry>},
    {Make<&TContext::trafficCounter>, Drop<&TContext::trafficCounter>},
    {Make<&TContext::dispatcher>, Drop<&TContext::dispatcher>},
};

bool TakeSteps(TContext& context) {
    try {
        for (const TStep& step : kSteps) {
            ++context.steps;
            if (!step.start(context)) return false;
        }
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

}  // namespace

bool z48Platform::Init() {
    if (IsInitialized()) return true;
    auto* const context = new (std::nothrow) TContext;
    if (!context) return false;
    SetContext(context);
    if (TakeSteps(*context)) return true;
    Done();
    return false;
}

void z48Platform::Done() {
    std::unique_ptr<TContext> context(GetContext());
    if (!context) return;
    // An alarm that is still under way must not find a platform that is half gone.
    sigset_t alarm;
    sigemptyset(&alarm);
    sigaddset(&alarm, SIGALRM);
    pthread_sigmask(SIG_BLOCK, &alarm, nullptr);

    while (context->steps > 0) kSteps[--context->steps].stop(*context);
    SetContext(nullptr);
}
