#include "Platform/Core/System.h"

#include <pwd.h>
#include <spawn.h>
#include <sys/statfs.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <initializer_list>

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/SystemPath.h"
#include "Platform/Time/Clock.h"

namespace {

constexpr int32_t kApplicationIdLength = 16;

std::atomic<int64_t> g_freeSpaceOverride = -1;

// The sum of the named values of the kernel's memory report, in bytes.
uint64_t SumMemoryInfo(std::initializer_list<std::string_view> names) {
    std::FILE* report = std::fopen("/proc/meminfo", "re");
    if (!report) return 0;
    uint64_t kilobytes = 0;
    char line[128];
    while (std::fgets(line, sizeof line, report)) {
        for (std::string_view name : names) {
            if (std::string_view(line).starts_with(name)) kilobytes += std::strtoull(line + name.size(), nullptr, 10);
        }
    }
    std::fclose(report);
    return kilobytes * 1024;
}

// The volume of the path or of its nearest parent that exists.
bool GetVolume(z48PWTextRef path, struct statfs& volume) {
    z48PSystemPath at(path);
    at.TrimRightChar('/');
    while (statfs(at.IsEmpty() ? "." : at.c_str(), &volume) != 0) {
        if ((errno != ENOENT && errno != ENOTDIR) || at.IsEmpty() || at == "/") return false;
        const int32_t slash = at.ReverseFindChar('/');
        at.SetLength(slash > 0 ? slash : slash + 1);  // "/" stays, "name" becomes the current folder
    }
    return true;
}

void SetFolder(z48PWString& folder, z48PWTextRef path) {
    if (path.IsNull()) return;
    folder = path;
    if (folder[folder.GetLength() - 1] != u'/') folder.AppendChar(u'/');
}

}  // namespace

bool z48PSystem::Init() {
    m_startTime = z48PTime::GetCurrentTime();
    m_freeMemoryAtStart = GetFreeMemory();
    SeedRandom();
    SetApplicationId(u"ZORVA48__ZORVA48");
    return m_applicationId.GetLength() == kApplicationIdLength;
}

void z48PSystem::SetLastError(z48PException::PTypes type, int32_t systemError, uint32_t line, std::string_view file,
                              const char16_t* message) {
    z48PThreadData* data = z48Platform::GetThreadData();
    if (!data) {
        Z48_LOG(Fatal, "FATAL ERROR z48Platform::GetThreadData is NULL");
        return;
    }
    if (!data->error) data->error.emplace();
    data->error->Set(type, systemError, line, file, message);
}

void z48PSystem::ClearLastError() {
    SetLastError(z48PException::excInvalid, 0, __LINE__, Z48_SOURCE, nullptr);
}

z48PException* z48PSystem::RaiseException(z48PException::PTypes type, int32_t systemError, uint32_t line,
                                          std::string_view file, const char16_t* message) {
    Z48_ASSERT_AS(type != z48PException::excInvalid, "Type != z48PException::excInvalid");
    SetLastError(type, systemError, line, file, message);
    z48PThreadData* data = z48Platform::GetThreadData();
    return data ? &*data->error : nullptr;
}

const z48PException* z48PSystem::GetLastError() {
    const z48PThreadData* data = z48Platform::GetThreadData();
    return data && data->error ? &*data->error : nullptr;
}

void z48PSystem::Abort(const char16_t* text, const z48PException* record) {
    const int32_t status = record ? record->type : 0;
    z48PWString cause(u"Unknown error");
    if (record) record->GetMessage(cause);
    z48PWString message;
    message.Format(u"%s ( %s )", text ? text : u"", cause);
    ClearLastError();
    Z48_LOG(Fatal, "%s", z48PAString(message).c_str());
    std::_Exit(status);  // other threads are at work: nothing can be taken down in order
}

void z48PSystem::ShowMessage(const char16_t* /*title*/, const char16_t* /*text*/, int32_t /*flags*/) {
    ClearLastError();  // there is no message box
}

void z48PSystem::SetApplicationId(z48PWTextRef id) {
    z48PAString text;
    text.AssignW(id);
    text.MakeUpper();
    const int32_t missing = kApplicationIdLength - text.GetLength();
    if (missing > 0) text.Insert(z48PAString(missing, '0'), 0);
    m_applicationId = std::move(text);
}

bool z48PSystem::SetAppResBasePaths(z48PWTextRef primary, z48PWTextRef secondary) {
    SetFolder(m_primaryFolder, primary);
    SetFolder(m_secondaryFolder, secondary);
    return true;
}

bool z48PSystem::HasResourceFolders() const {
    return !m_primaryFolder.IsEmpty() && !m_secondaryFolder.IsEmpty();
}

bool z48PSystem::GetPath(int32_t kind, z48PWStringBase& path) const {
    path.Clear();
    if (kind == 1) return path.Assign(m_primaryFolder);
    if (kind == 3) return path.Assign(m_secondaryFolder);
    return false;
}

int32_t z48PSystem::GetAppResBasePathNS(z48PWStringBase& path, int32_t type) const {
    path.Clear();
    if (type != Primary && type != Secondary) {
        Z48_LOG(Error, "GetAppResBasePath: Invalid resource type");
        return -1;
    }
    for (int32_t folder : {type, 1 - type}) {
        const z48PWString& text = folder == Primary ? m_primaryFolder : m_secondaryFolder;
        if (text.IsEmpty()) continue;
        path.Assign(text);
        return folder;
    }
    return -1;
}

int32_t z48PSystem::GetAppResBasePath(z48PWStringBase& path, int32_t type) {
    if (const z48PSystem* system = z48Platform::GetSystem()) return system->GetAppResBasePathNS(path, type);
    path.Clear();
    return -1;
}

void z48PSystem::GetLogFolder(z48PWStringBase& path) {
    GetAppResBasePath(path, Secondary);
    path.Append(u"log/");
}

int64_t z48PSystem::GetDiskFreeSpace(z48PWTextRef path) {
    if (const int64_t set = g_freeSpaceOverride; set >= 0) return set;
    struct statfs volume;
    // Some of what is free is kept for the system.
    return GetVolume(path, volume) ? static_cast<int64_t>(volume.f_bavail) * volume.f_bsize : -1;
}

int64_t z48PSystem::GetSpaceToFill(z48PWTextRef path) {
    const int64_t free = GetDiskFreeSpace(path);
    return free < 0 ? -1 : std::max<int64_t>(free - kSpaceToLeave, 0);
}

int64_t z48PSystem::GetDiskTotalSpace(z48PWTextRef path) {
    struct statfs volume;
    return GetVolume(path, volume) ? static_cast<int64_t>(volume.f_blocks) * volume.f_bsize : -1;
}

int64_t z48PSystem::GetResourceFreeSpace(int32_t type) const {
    z48PWString path;
    return GetAppResBasePathNS(path, type) < 0 ? -1 : GetDiskFreeSpace(path);
}

int64_t z48PSystem::GetResourceTotalSpace(int32_t type) const {
    z48PWString path;
    return GetAppResBasePathNS(path, type) < 0 ? -1 : GetDiskTotalSpace(path);
}

void z48PSystem::OverrideFreeSpace(int64_t bytes) {
    g_freeSpaceOverride = bytes;
}

uint64_t z48PSystem::GetFreeMemory() {
    return SumMemoryInfo({"MemFree:", "Inactive:"});
}

uint64_t z48PSystem::GetTotalMemory() {
    return SumMemoryInfo({"MemTotal:"});
}

int64_t z48PSystem::GetMemoryUsedSinceStart() const {
    return static_cast<int64_t>(m_freeMemoryAtStart - GetFreeMemory());
}

int64_t z48PSystem::GetElapsedMs(z48PTime since) {
    return (z48PTime::GetCurrentTime().GetMicroseconds() - since.GetMicroseconds()) / z48PTime::kPerMillisecond;
}

void z48PSystem::SeedRandom() {
    srand48(static_cast<int32_t>(z48PClock::Wall()));
}

const char* z48PSystem::GetBuildTag() {
    return "437899f";
}

void z48PSystem::GetOSName(int32_t id, z48PWStringBase& name) {
    struct TName {
        int32_t id;
        const char16_t* name;
    };
    static constexpr TName kNames[] = {
        {1, u"Windows 95"}, {2, u"Windows 98"}, {3, u"Windows Me"}, {4, u"Windows NT"}, {5, u"Windows 2000"},
        {6, u"Windows XP"}, {12, u"GNU/Linux"}, {13, u"Mac OS X"},  {14, u"SHP"},
    };
    constexpr int32_t kNotNamed = 11;
    if (id == kNotNamed) return;
    const TName* const known = std::ranges::find(kNames, id, &TName::id);
    name.Assign(known != std::end(kNames) ? known->name : u"Unknown");
}

TLanguageCode z48PSystem::GetSystemLanguage() {
    TLanguageCode language{.language = TLanguageCode::Pack("eng")};
    if (z48Api::CPlatformCallbacks* host = z48Platform::GetHostServices()) host->GetLanguage(language);
    return language;
}

bool z48PSystem::FindFirstFile(z48PWStringBase& path) {
    const int32_t mask = path.FindLastChar(u'/') + 1;
    z48PDirList list(path.View().substr(0, mask));
    return list.Scan(path.c_str() + mask, false, true) && path.Assign(list.GetName());
}

bool z48PSystem::GetCurrentDirectory(z48PWStringBase& path) {
    char buffer[PATH_MAX];
    return getcwd(buffer, sizeof buffer) && path.AssignA(buffer);
}

bool z48PSystem::GetUserName(z48PWStringBase& name) {
    char buffer[4096];
    passwd entry;
    passwd* found = nullptr;
    return getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) == 0 && found && name.AssignA(found->pw_name);
}

bool z48PSystem::GetHostName(z48PWStringBase& name) {
    char buffer[513] = {};
    return gethostname(buffer, sizeof buffer - 1) == 0 && name.AssignA(buffer);
}

bool z48PSystem::GetExecutablePath(z48PWStringBase& path) {
    char buffer[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", buffer, sizeof buffer);
    return length > 0 && path.AssignAN(buffer, static_cast<uint32_t>(length));
}

bool z48PSystem::GetExecutableName(z48PWStringBase& name) {
    if (!GetExecutablePath(name)) return false;
    name.Delete(0, name.ReverseFindChar(u'/') + 1);
    return true;
}

bool z48PSystem::GetExecutableFolder(z48PWStringBase& folder) {
    return GetExecutablePath(folder) && folder.Truncate(folder.ReverseFindChar(u'/') + 1);
}

bool z48PSystem::GetApplicationFolder(z48PWStringBase& folder) {
    return GetExecutableFolder(folder) && folder.AppendN(u"../../");
}

int32_t z48PSystem::StartProcess(z48PWTextRef path) {
    z48PAString program;
    program.AssignW(path);
    z48PAString name = program.Mid(program.ReverseFindChar('/') + 1);
    char* arguments[] = {name.Units().data(), nullptr};
    pid_t process = 0;
    return posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, environ) == 0 ? process : 0;
}

bool z48PSystem::TerminateProcess(int32_t process) {
    if (process <= 0 || kill(process, SIGTERM) != 0) return false;
    waitpid(process, nullptr, WNOHANG);
    return true;
}
