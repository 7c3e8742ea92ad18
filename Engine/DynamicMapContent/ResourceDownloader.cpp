/*
 * Brings the resource files up to date in three stages: a background thread lists the local files
 * with their digests, a web request sends that list, and a queue fetches what the reply names. A
 * repeating timer leads from the first stage to the second, and OnReply from the second to the
 * third. The form is begun in StartUpdate and completed only when the list is ready. Failures
 * after the start also end in the queue, which tells the listener.
 */
#include "Engine/DynamicMapContent/ResourceDownloader.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/DynamicMapContent/ResourceCheck.h"
#include "Engine/Utils/ResourceFiles.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/md5.h"
#include "Platform/Internet/KeyValueText.h"
#include "Platform/Text/StringImpl.h"
#include "Platform/Text/TextCodec.h"

using z48ApiImpl::TextOf;

namespace {

constexpr std::u16string_view kPartSuffix = u"_part";
constexpr char16_t kLanguagePacks[] = u"Data\\StringRes\\";
constexpr char16_t kLanguagePackPattern[] = u"Data/StringRes/*.langz";

// '*' stands for any text within one name.
bool Matches(std::u16string_view name, z48PWString wanted) {
    // Names are compared with '/' only, so the pattern is brought to that form; the caller does
    // the same for the name.
    wanted.ReplaceChars(u"\\", u'/');
    const std::u16string_view pattern = wanted.View();
    const size_t star = pattern.find(u'*');
    if (star == pattern.npos) return name == pattern;
    const std::u16string_view before = pattern.substr(0, star), after = pattern.substr(star + 1);
    return name.size() >= before.size() + after.size() && name.starts_with(before) && name.ends_with(after) &&
           name.find(u'/', before.size()) == name.npos;
}

z48PWString JoinPath(const z48PWString& folder, z48PWTextRef name) {
    z48PWString path(folder);
    z48PFileUtils::AppendPath(path, name);
    return path;
}

}  // namespace

bool IsUpdatableFile(z48PWTextRef name) {
    const auto matches = [&](const char16_t* pattern) { return Matches(name.View(), z48PWString(pattern)); };
    return matches(kLanguagePackPattern) || std::ranges::any_of(kResourceFiles, matches);
}

// --- What is here

bool CResourceInventory::Begin(z48PWTextRef primary, z48PWTextRef secondary) {
    if (IsStarted()) return false;
    m_folders[0] = primary;
    m_folders[1] = secondary;
    m_text.Clear();
    return Start();
}

void CResourceInventory::Run() {
    for (const char16_t* pattern : kResourceFiles) {
        z48PWString name(pattern);
        // A pattern with a star is looked up as the one name that remains without it.
        name.ReplaceAll(u"*", u"");
        AddFile(name);
    }
    AddLanguagePacks(m_folders[0]);
    // One folder given twice would otherwise have its packs listed twice.
    if (m_folders[1] != m_folders[0]) AddLanguagePacks(m_folders[1]);
}

void CResourceInventory::AddFile(z48PWTextRef name) {
    for (const z48PWString& folder : m_folders) {
        // The first folder where the file opens ends the search, so a copy in the second is not
        // told.
        if (!folder.IsEmpty() && AddEntry(name, JoinPath(folder, name))) return;
    }
}

void CResourceInventory::AddLanguagePacks(z48PWTextRef folder) {
    if (folder.IsEmpty()) return;
    z48PDirList files(folder);
    for (files.AddFolder(kLanguagePackPattern, true); files.GetName(); files.Next()) {
        z48PWString name(files.GetName());
        z48PFileUtils::GetFileName(name);
        // The pack is opened by the path from the listing, but told under its fixed folder with
        // backslashes, wherever it was found.
        AddEntry(kLanguagePacks + name, files.GetName());
    }
}

bool CResourceInventory::AddEntry(z48PWTextRef name, const z48PWString& path) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return false;
    z48PMD5 digest;
    // The thread looks between blocks of 16 KB whether it should still run, so a large file does
    // not hold up its end for long.
    uint8_t buffer[16 * 1024];
    while (const uint32_t count = ShouldRun() ? file.Read(buffer, sizeof buffer) : 0) digest.Update(buffer, count);
    digest.Finalize();
    z48PAString entry(name);
    entry.Append("=").Append(digest.GetHexDigest());
    if (!m_text.IsEmpty()) m_text.Append(";");
    // Name and digest are turned into hex together, so a ';' in a file name can't be taken for the
    // separator between entries.
    m_text.Append(BytesToHexString(entry));
    return true;
}

// --- The update

bool CResourceDownloader::StartUpdate(const IString* primaryFolder, const IString* secondaryFolder, bool useSecondary,
                                      const IString& deviceModel, const IString& applicationName,
                                      z48Api::IProgressListener* listener) {
    if ((!primaryFolder && !secondaryFolder) || IsRunning()) return false;
    const z48PWTextRef primary = primaryFolder ? TextOf(*primaryFolder) : u"";
    const z48PWTextRef secondary = secondaryFolder ? TextOf(*secondaryFolder) : u"";
    // The second folder is the target when it is asked for or is the only one. If it is asked for
    // but missing, the first is used. The inventory looks into both either way.
    m_targetFolder = secondaryFolder && (useSecondary || !primaryFolder) ? secondary : primary;
    m_listener = listener;

    z48PAString version;
    version.Format("%i.%i.%s", z48GetVersionMajor(), z48GetVersionMinor(), z48PSystem::GetBuildTag());
    const auto toHex = [](z48PWTextRef text) { return BytesToHexString(z48PAString(text)); };
    // The form ends with an open "updates=", which TimerEvent fills by appending the inventory, so
    // that field has to stay last. The texts go as hex and need no escaping.
    m_form.Format(
        "command=resource_update&app_name=%s&app_ver=%s&sdk_client=%s&sdk_major=%d&sdk_minor=%d&sdk_week=%d"
        "&sdk_revision=%s&device_model=%s&updates=",
        toHex(TextOf(applicationName)).c_str(), BytesToHexString(version).c_str(),
        BytesToHexString(z48Platform::GetEdition().storeName).c_str(), z48GetVersionMajor(), z48GetVersionMinor(),
        z48GetVersionBuild(), BytesToHexString(z48PSystem::GetBuildTag()).c_str(), toHex(TextOf(deviceModel)).c_str());

    constexpr uint32_t kLookEveryMs = 200;
    return m_inventory.Begin(primary, secondary) && m_timer.StartRepeating(kLookEveryMs);
}

void CResourceDownloader::TimerEvent() {
    // The text belongs to the thread until it has ended; ticks before that do nothing.
    if (m_inventory.IsStarted()) return;
    // Before the timer stops: without memory the next tick tries again.
    std::unique_ptr<IWebReply> reply(new CTextReply);
    m_form.Append(m_inventory.GetText());
    m_timer.Stop();
    const int32_t code = m_request.Start(m_url, m_form, std::move(reply), nullptr);
    // A request that could not start goes the way of a failed reply, so the listener hears of it
    // too.
    if (code) OnReply(code, nullptr);
}

int32_t CResourceDownloader::OnReply(int32_t code, IWebReply* reply) {
    // An earlier update that ran out of memory while adding files has left some in the queue,
    // since Start does not begin them when it gets a failure. They must not be fetched with this
    // one.
    m_queue.Clear();
    if (!code) {
        const z48PAString& text = static_cast<CTextReply*>(reply)->GetText();
        code = z48ApiImpl::CatchOutOfMemory([&] { return AddFiles(text); });
    }
    // Called on success and failure alike: with a code or without files the queue tells the
    // listener the end at once.
    m_queue.Start(m_listener, code);
    return code;
}

z48Api::EApiResult CResourceDownloader::AddFiles(const z48PAString& reply) {
    z48PAStringTokenizer lines(reply, "\n", true);
    while (const char* line = lines.NextToken()) AddFile(line);
    return z48Api::KNoError;
}

void CResourceDownloader::AddFile(std::string_view line) {
    z48PStringMap pairs;
    ParseKeyValueText(pairs, line);
    // A line without both keys is passed over and the others still count.
    if (!pairs.contains("url") || !pairs.contains("path")) return;
    z48PWString name(HexStringToBytes(GetMapValue(pairs, "path")));
    name.ReplaceChars(u"\\", u'/');
    // Turns "\Data\StringRes\x.langz" into "Data/StringRes/x.langz", the form that the patterns
    // are compared with.
    name.TrimLeftChar(u'/');
    // The name comes from the reply, so it has to match a known pattern before it is joined to the
    // target folder.
    if (!IsUpdatableFile(name)) return;
    const z48PWString path = JoinPath(m_targetFolder, name);
    CResourceDownloadQueue::TRequest file;
    file.url = HexStringToBytes(GetMapValue(pairs, "url"));
    // Both begin as the whole path, and the next two calls cut each down to its own part.
    file.folder = file.fileName = path;
    z48PFileUtils::GetFolder(file.folder);
    z48PFileUtils::GetFileName(file.fileName);
    file.partSuffix = z48PWTextRef(kPartSuffix);
    file.keepsReaders = true;
    m_queue.AddItem(std::move(file));
}

bool CResourceDownloader::Accepts(const z48PWString& finished) {
    const std::u16string_view name = finished.View();
    // The finished file still has its suffix: "x.langz_part" is checked as "x.langz", as
    // "langz_part" is no known extension. The suffix is cut off by length without being looked
    // for, so the path must end with it.
    return CanOpenResource(name.substr(0, name.size() - kPartSuffix.size()), finished);
}
