#include "Engine/ApiImpl/SettingsService.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/StrOps.h"
#include "Platform/Text/StringImpl.h"

using z48Api::IString;

namespace {

constexpr uint32_t kIdleTimeMs = 10000;
constexpr char kLineEnd[] = "\r\n";

// As it is stored. Line ends would make two lines of one.
z48PAString ToLine(const IString& text) {
    z48PAString line(text.GetData(), text.GetLength());
    line.ReplaceChars(kLineEnd, ' ');
    return line;
}

z48PAString ToKey(const IString& text) {
    z48PAString key = ToLine(text);
    key.MakeUpper();
    return key;
}

}  // namespace

CSettingsService::CSettingsService(const IString* path) {
    const z48PWTextRef name = path ? path->GetData() : u"default.ini";
    if (!z48PFileUtils::IsAbsolutePath(name)) z48PSystem::GetAppResBasePath(m_path, z48PSystem::Secondary);
    z48PFileUtils::AppendPath(m_path, name);
    m_idleTimer.AddObserver(this);
    ReadSettings();
}

CSettingsService::~CSettingsService() {
    z48PTryStep([this] { Flush(); });
}

void CSettingsService::GetFilePath(IString& path) const {
    ThrowIfOutOfMemory(path.Assign(m_path.c_str(), m_path.GetLength()));
}

void CSettingsService::Flush() {
    m_idleTimer.Stop();
    if (!WriteSettings()) return;
    m_sections.clear();
    m_isRead = false;
}

void CSettingsService::ReadSettings() {
    m_idleTimer.StartOnce(kIdleTimeMs);
    if (m_isRead) return;
    m_isRead = LoadFile();
    if (!m_isRead) Z48_LOG(Error, "Cannot open settings file for reading!");
}

// Makes the file when there is none. A file that can't be read to its end counts as unread: it must not be replaced by
// a part of itself.
bool CSettingsService::LoadFile() {
    z48PBinFile file;
    if (!file.Open(m_path, z48PFileUtils::IsMissing(m_path) ? z48PBinFile::CreateReadWrite : z48PBinFile::ReadOnly)) {
        return false;
    }
    TSections sections;
    z48PAString section;
    z48PAString line;
    while (file.ReadLine(line)) {
        const std::string_view text = z48Trimmed(line.View());
        if (text.empty()) continue;
        if (text.front() == '[') {
            section = text;
            continue;
        }
        const size_t equals = text.find('=');
        const std::string_view value = equals == text.npos ? text : text.substr(equals + 1);
        sections[section][z48PAString(text.substr(0, equals))] = value;
    }
    if (file.GetRemaining() > 0) return false;
    for (const auto& [name, keys] : m_changes) {
        for (const auto& [key, value] : keys) sections[name][key] = value;
    }
    m_sections = std::move(sections);
    return true;
}

bool CSettingsService::WriteSettings() {
    if (m_changes.empty()) return true;
    z48PFileReplacement replacement;
    if (!LoadFile() || !replacement.Open(m_path)) {
        Z48_LOG(Error, "Cannot open settings file for writing!");
        return false;
    }
    z48PAString text;
    for (const auto& [name, keys] : m_sections) {
        if (!text.IsEmpty()) text.Append(kLineEnd);
        text.Append(name).Append(kLineEnd);
        for (const auto& [key, value] : keys) text.Append(key).Append("=").Append(value).Append(kLineEnd);
    }
    if (!replacement.GetFile().WriteText(text) || !replacement.Commit()) {
        Z48_LOG(Error, "Cannot write the settings file");
        return false;
    }
    m_changes.clear();
    return true;
}

const z48PAString* CSettingsService::Find(const IString& key) {
    ReadSettings();
    const auto& keys = m_sections[m_section];
    const auto found = keys.find(ToKey(key));
    return found == keys.end() ? nullptr : &found->second;
}

void CSettingsService::Set(const IString& key, const z48PAString& value) {
    ReadSettings();
    const z48PAString name = ToKey(key);
    // Such a line would be read back as another key, or as a section.
    if (name.FindChar('=') >= 0 || name[0] == '[') {
        Z48_LOG(Error, "A setting can't be named \"%s\"", name.c_str());
        return;
    }
    auto& keys = m_sections[m_section];
    if (const auto known = keys.find(name); known != keys.end() && known->second == value) return;
    m_changes[m_section][name] = value;
    keys[name] = value;
}

void CSettingsService::SetSection(const IString& name) {
    m_section = z48PAString("[") + ToKey(name) + "]";
}

void CSettingsService::SetString(const IString& key, const IString& value) {
    Set(key, ToLine(value));
}

void CSettingsService::SetBoolean(const IString& key, bool value) {
    Set(key, value ? "true" : "false");
}

void CSettingsService::SetInt(const IString& key, int32_t value) {
    z48PAString text;
    text.Format("%i", value);
    Set(key, text);
}

void CSettingsService::SetDouble(const IString& key, double value) {
    z48PAString text;
    text.Format("%.6f", value);
    Set(key, text);
}

IString& CSettingsService::GetString(const IString& key, const IString& defaultValue, IString& value) {
    if (const z48PAString* found = Find(key)) {
        ThrowIfOutOfMemory(value.Assign(z48ApiImpl::CStringImpl(z48PWString(*found))));
    } else {
        ThrowIfOutOfMemory(value.Assign(defaultValue));
    }
    return value;
}

bool CSettingsService::GetBoolean(const IString& key, bool defaultValue) {
    const z48PAString* found = Find(key);
    return found ? !(*found == "false" || *found == "0") : defaultValue;
}

int32_t CSettingsService::GetInt(const IString& key, int32_t defaultValue) {
    const z48PAString* found = Find(key);
    return found ? found->ToInt() : defaultValue;
}

double CSettingsService::GetDouble(const IString& key, double defaultValue) {
    const z48PAString* found = Find(key);
    return found ? found->ToDouble() : defaultValue;
}
