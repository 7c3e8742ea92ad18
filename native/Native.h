// The one engine of the process, as natives find it.
//
// Java calls the natives on the thread that started the engine, and hears all callbacks there. Nothing is locked: to
// other threads it is as if there were no engine, and they can neither start one nor stop it.
#pragma once

#include <cstdint>

class JNIEngine;

inline constexpr char kNativeClass[] = "com/kvo/velmor/engine/Native";

// Other positive values are the negated code with which the engine refused to start.
enum EEngineStatus : int32_t {
    KEngineRunning = 0,
    KEngineNotStarted = 1,
    KEngineStorageFull = 9,
    KEngineNotCreated = 14,
};

// Null while none runs. Natives that Java calls from the first callbacks of a start, or from those of a stop, find
// none.
JNIEngine* GetEngine();
// On any thread.
int32_t GetEngineStatus();
// What commands answer Java where there is no engine for them. On any thread.
int32_t AnswerWithoutEngine();
// Whether another thread has the engine. The natives that need none must leave the local store to it then.
bool IsEngineElsewhere();

// Applies the places of the sibling application that wait, and shows them.
void UpdatePendingList();

// Lives as long as a native runs. Java may ask for the stop from a callback, while the engine is at work further up the
// stack: the engine ends with the outermost native.
class NativeCall {
public:
    NativeCall();
    ~NativeCall();
    NativeCall(const NativeCall&) = delete;
};
