// The files that are open, so that all of them can be closed when the storage goes away, or moved under their readers.
#pragma once

#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"

class z48PBinFile;

struct z48PActiveFileList : z48PHeapObject {
    // Files may open and close while it is held by the same thread. It is taken before the lock of any stream.
    z48PMutex lock;
    z48std::deque<z48PBinFile*> files Z48_GUARDED_BY(lock);
};
