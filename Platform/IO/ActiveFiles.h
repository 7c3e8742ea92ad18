// The files that are open, so that all of them can be closed when the storage goes away, or moved under their readers.
#pragma once

#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/FileStamp.h"

class z48PBinFile;

struct z48PActiveFileList : z48PHeapObject {
    // Files may open and close while it is held by the same thread. It is taken before the lock of any stream.
    z48PMutex lock;
    z48std::deque<z48PBinFile*> files Z48_GUARDED_BY(lock);

    // The files of streams that are suspended.
    struct TLeftFile {
        const z48PBinFile* stream = nullptr;
        z48PFileStamp stamp = {};
        bool isOnlyRead = false;
        bool isElsewhere = false;  // as is known
    };
    z48PMutex leftLock;  // any other may be held when it is taken
    z48std::vector<TLeftFile> left Z48_GUARDED_BY(leftLock);
};

namespace z48Platform {

// For streams that are suspended and go on.
void LeaveFile(const z48PBinFile& stream, const z48PFileStamp& stamp, bool isOnlyRead);
void ForgetLeftFile(const z48PBinFile& stream);
// Whether that is the file that the stream has left. Of one that it only reads, a copy on another card will do.
bool IsLeftFile(const z48PBinFile& stream, const z48PFileStamp& found);

// Whether another card has taken the place of one for which files were suspended, or one of them has changed there.
// That is told once.
bool NoticeOtherCard();

}  // namespace z48Platform
