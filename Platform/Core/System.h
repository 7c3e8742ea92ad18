// The system object: resource folders, application id, disk space and memory of the phone, the thread's error record
// and the engine's version.
#pragma once

#include <atomic>
#include <cstdint>

#include "Platform/Core/Exception.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Time/Time.h"

constexpr int32_t z48GetVersionMajor() {
    return 5;
}
constexpr int32_t z48GetVersionMinor() {
    return 12;
}
constexpr int32_t z48GetVersionBuild() {
    return 23;
}
constexpr int32_t z48GetVersionVariant() {
    return 1;
}

class z48PSystem : public z48PHeapObject {
public:
    bool Init();

    // The calling thread's error record.
    static void SetLastError(z48PException::PTypes type, int32_t systemError, uint32_t line, std::string_view file,
                             const char16_t* message);
    static void ClearLastError();
    // The same; answers the record, null on a thread that has no thread data. Nothing is thrown.
    static z48PException* RaiseException(z48PException::PTypes type, int32_t systemError, uint32_t line,
                                         std::string_view file, const char16_t* message);
    // Null when the thread has recorded nothing yet.
    static const z48PException* GetLastError();

    [[noreturn]] static void Abort(const char16_t* text, const z48PException* record);
    static void ShowMessage(const char16_t* title, const char16_t* text, int32_t flags);

    // 16 upper-case characters, filled with '0' in front. Sent to the online services.
    void SetApplicationId(z48PWTextRef id);
    const z48PAString& GetApplicationId() const { return m_applicationId; }

    // Resource folders end in '/'. The secondary one is the storage card.
    enum EFolder : int32_t { Primary = 0, Secondary = 1 };
    bool SetAppResBasePaths(z48PWTextRef primary, z48PWTextRef secondary);
    bool HasResourceFolders() const;
    // Kinds 1 (primary) and 3 (secondary).
    bool GetPath(int32_t kind, z48PWStringBase& path) const;
    // The folder of that type or, when it is not set, the other one. Answers which one it was, -1 for none.
    int32_t GetAppResBasePathNS(z48PWStringBase& path, int32_t type) const;
    static int32_t GetAppResBasePath(z48PWStringBase& path, int32_t type);
    static void GetLogFolder(z48PWStringBase& path);
    void SetResourceStorage(int32_t folder) { m_resourceStorage = folder; }
    int32_t GetResourceStorage() const { return m_resourceStorage; }

    // Set when a write or a move failed on a full volume; whoever reports it clears it.
    void SetStorageFull(bool full) { m_storageFull = full; }
    bool IsStorageFull() const { return m_storageFull; }

    // The engine starts only with so much free space on its storage.
    static constexpr int64_t kSpaceForStart = 15 << 20;
    // What fills the storage, downloads and caches of tiles, leaves more: logs, settings and places still grow.
    static constexpr int64_t kSpaceToLeave = 2 * kSpaceForStart;

    // Bytes on the volume of the path or of its nearest parent that exists; -1 on failure.
    static int64_t GetDiskFreeSpace(z48PWTextRef path);
    // How much of it downloads and caches may take.
    static int64_t GetSpaceToFill(z48PWTextRef path);
    static int64_t GetDiskTotalSpace(z48PWTextRef path);
    int64_t GetResourceFreeSpace(int32_t type) const;
    int64_t GetResourceTotalSpace(int32_t type) const;
    // A test puts its own answer in place of the free space of every volume; -1 takes it away.
    static void OverrideFreeSpace(int64_t bytes);

    static uint64_t GetFreeMemory();
    static uint64_t GetTotalMemory();
    int64_t GetMemoryUsedSinceStart() const;

    z48PTime GetStartTime() const { return m_startTime; }
    static int64_t GetElapsedMs(z48PTime since);
    static void SeedRandom();
    // The unit of file, cache and socket buffer sizes.
    static constexpr uint32_t GetSectorSize() { return 512; }
    static constexpr int32_t GetByteOrder() { return 0; }  // little-endian
    static const char* GetBuildTag();
    // One id has no name and leaves the text as it is.
    static void GetOSName(int32_t id, z48PWStringBase& name);
    static TLanguageCode GetSystemLanguage();

    // The path ends in a mask, which may hold folders, and becomes that of the first match. Unchanged when there is
    // none.
    static bool FindFirstFile(z48PWStringBase& path);

    static bool GetCurrentDirectory(z48PWStringBase& path);
    static bool GetUserName(z48PWStringBase& name);
    static bool GetHostName(z48PWStringBase& name);
    static bool GetExecutablePath(z48PWStringBase& path);
    static bool GetExecutableName(z48PWStringBase& name);
    // Folders end in '/'. That of the application lies two above that of its executable.
    static bool GetExecutableFolder(z48PWStringBase& folder);
    static bool GetApplicationFolder(z48PWStringBase& folder);
    static int32_t StartProcess(z48PWTextRef path);
    static bool TerminateProcess(int32_t process);

private:
    z48PWString m_primaryFolder;
    z48PWString m_secondaryFolder;
    std::atomic<int32_t> m_resourceStorage = 0;
    std::atomic<bool> m_storageFull = false;
    uint64_t m_freeMemoryAtStart = 0;
    z48PTime m_startTime;
    z48PAString m_applicationId;
};
