/*
 * Picks the language file that fits a wanted language best and hands out its texts by number.
 * FindFile scans the folder, and OpenFile and VerifyFile check a header and leave the stream where
 * the texts begin. LoadLanguageData then fills the table from that stream and tells the listeners.
 * The table and the current language change under m_textLock, so GetText and GetLanguage can serve
 * other threads, while GetString takes no lock. The folder has to be set before a search can find
 * anything.
 */
#include "Engine/StringRes/StringResourceManager.h"

#include <algorithm>

#include "Engine/Api/Language.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/IO/BufferedFile.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/ObjectTypeNames.h"

namespace {

constexpr std::string_view kSignature = "Z48-LANG";
constexpr uint8_t kMajorVersion = 1;
constexpr uint8_t kMinorVersion = 4;
constexpr char16_t kNoText[] = u"ERROR";
// The host's own texts stand behind the engine's. From this number on it asks for those of the engine.
constexpr int32_t kEngineStringBase = 1000000;
// Scores of TLanguageCode::MatchScore
constexpr int32_t kPerfectMatch = 12;
constexpr int32_t kSameLanguage = 6;

// The codes of the countries and languages that have a text, from the first one's number on. Dashes hold the place of
// other texts.
constexpr int32_t kFirstCountry = 308;
// FindCode counts in steps of four characters, so a code takes three letters and a space, also
// where one literal ends and the next begins. The place gives the text: AFG at 0 has number 308,
// DZA at 2 has 310. Taking out an entry, even one of dashes, would shift the names behind it.
constexpr std::string_view kCountries =
    "AFG ALB DZA ASM AND AGO AIA ATA ATG ARG ARM ABW AUS AUT AZE BHS BHR BGD BRB BLR BEL BLZ BEN BMU BTN BOL BIH "
    "BWA BVT BRA IOT BRN BGR BFA BDI KHM CMR CAN CPV CYM CAF TCD CHL CHN CXR CCK COL COM COG COK CRI CIV HRV CUB "
    "CYP CZE ZAR DNK DJI DMA DOM TLS ECU EGY SLV GNQ ERI EST ETH FLK FRO FJI FIN FRA FXX GUF PYF ATF GAB GMB --- "
    "GEO DEU GHA GIB GRC GRL GRD GLP GUM GTM GIN GNB GUY HTI HMD HND HKG HUN ISL IND IDN IRN IRQ IRL ISR ITA JAM "
    "JPN JOR KAZ KEN KIR PRK KOS KWT KGZ LAO LVA LBN LSO LBR LBY LIE LTU LUX MAC MKD MDG MWI MYS MDV MLI MLT MHL "
    "MTQ MRT MUS MYT MEX FSM MDA MCO MNG MNE MSR MAR MOZ MMR NAM NRU NPL NLD ANT NCL NZL NIC NER NGA NIU NFK MNP "
    "NOR OMN PAK PLW PAN PNG PRY PER PHL PCN POL PRT PRI QAT REU ROU RUS RWA SHN KNA LCA SPM VCT WSM SMR STP SAU "
    "SEN SRB SYC SLE SGP SVK SVN SLB SOM ZAF --- KOR ESP LKA SDN SUR SJM SWZ SWE CHE SYR TWN TJK TZA THA TGO TKL "
    "TON TTO TUN TUR TKM TCA TUV UGA UKR ARE GBR USA UMI URY UZB VUT VAT VEN VNM VGB VIR WLF --- ESH YEM ZMB ZWE";
constexpr int32_t kFirstLanguage = 776;
constexpr std::string_view kLanguages =
    "afr ara bul yue cat hrv ces dan nld eng est fas --- fin --- fra deu ell --- heb hin hun isl ind ita jpn kor "
    "lav lit zsm cmn nor pol por ron rus srp slk slv spa swe --- tha tur ukr urd vie";

// The place of a packed code in such a list, or -1.
int32_t FindCode(std::string_view codes, int32_t code) {
    for (size_t at = 0; at < codes.size(); at += 4) {
        if (codes[at] != '-' && TLanguageCode::Pack(codes.substr(at, 3)) == code) return static_cast<int32_t>(at / 4);
    }
    return -1;
}

// Puts a language of the host in the form that VerifyFile gives the codes of files: both go
// through Normalize(0), so the two can be compared.
TLanguageCode MakeCode(const z48Api::ILanguage& language) {
    TLanguageCode code = {.language = static_cast<int32_t>(language.GetLanguage().GetCode()),
                          .region = static_cast<int32_t>(language.GetRegion().GetCode()),
                          .script = static_cast<int32_t>(language.GetScript().GetCode()),
                          .variant = language.GetVariant()};
    code.Normalize(0);
    return code;
}

// A line of a file in UTF-8 or UTF-16.
bool ReadLine(z48PStream& stream, bool wide, z48PWString& line) {
    if (wide) return stream.ReadLine(line);
    z48PAString narrow;
    return stream.ReadLine(narrow) && line.AssignA(narrow);
}

// "Languages.ini" names files that are not for use, in the second field of its lines: "...|file|...;".
void RemoveExcluded(z48PDirList& files, const z48PWString& folder) {
    z48PWString root;
    z48PSystem::GetAppResBasePath(root, z48PSystem::Primary);
    const z48PWString path = root + u"Languages.ini";
    z48PBinFile list;
    if (z48PFileUtils::GetFileSize(path) < 0 || !list.Open(path, z48PBinFile::ReadOnly)) return;
    char16_t first = 0;
    list.Read(first);
    // Tells the encoding by the first two bytes. An ASCII letter in UTF-16 has a zero high byte,
    // as 'a' is 0x0061, whereas two ASCII characters of a UTF-8 file make a larger number: "a|"
    // reads as 0x7C61 in little-endian order.
    const bool wide = first < 0x100 || first == u'\uFEFF';
    list.SeekToBegin();

    const z48PWString places[] = {folder, root + u"Data/StringRes/"};
    z48PWString line;
    while (ReadLine(list, wide, line)) {
        if (line.FindChar(u';') < 0) continue;
        z48PWStringTokenizer fields(line, u"|", false);
        fields.NextToken();
        const char16_t* field = fields.NextToken();
        z48PWString name(field ? field : u"");
        name.Trim();
        if (name.IsEmpty()) continue;
        for (const z48PWString& place : places) {
            const int32_t index = files.FindEntry(place + name);
            if (index >= 0) files.RemoveAt(index);
        }
    }
}

bool ReadTexts(z48PStream& stream, const char* kind, const CStringResourceManager::TTexts& expected,
               CStringResourceManager::TTexts& found) {
    if (!stream.Read(found.count) || !stream.Read(found.checksum)) return false;
    if (expected.count != 0 && found.count != expected.count) {
        Z48_LOG(Error, "Expected %d strings for %s, found %d", expected.count, kind, found.count);
        return false;
    }
    if (expected.checksum != 0 && found.checksum != expected.checksum) {
        Z48_LOG(Error, "Expected CRC=%d for %s, found %d", static_cast<int32_t>(expected.checksum), kind,
                static_cast<int32_t>(found.checksum));
        return false;
    }
    return true;
}

// The name is stored as a 16-bit count of UTF-16 units, then the units. The count is held against
// the rest of the stream before memory is taken: 7 units need 14 bytes.
bool ReadName(z48PStream& stream, z48PWString& name) {
    int16_t length = 0;
    if (!stream.Read(length) || length < 0 || length * 2 > stream.GetRemaining()) return false;
    char16_t* units = name.GetBuffer(static_cast<uint32_t>(length));
    const uint32_t size = static_cast<uint32_t>(length) * 2;
    if (!units || stream.Read(units, size) != size) return false;
    name.ReleaseBuffer(static_cast<uint32_t>(length));
    return true;
}

}  // namespace

// A file that was found good. The stream stands where its texts begin.
struct CStringResourceManager::TFile : z48PHeapObject {
    z48PBufferedBinFile stream;
    THeader header;
};

bool CStringResourceManager::VerifyFile(z48PStream& stream, const TTexts& expectedUiTexts, THeader& header) {
    // Starts as zeros, so a file that ends too early fails the comparison and the result of the
    // read needs no check.
    char signature[kSignature.size()] = {};
    stream.Read(signature, sizeof signature);
    if (std::string_view(signature, sizeof signature) != kSignature) {
        Z48_LOG(Error, "Z48-LANG signature not found");
        return false;
    }
    uint8_t major = 0, minor = 0;
    stream.Read(major);
    stream.Read(minor);
    if (major != kMajorVersion || minor != kMinorVersion) {
        Z48_LOG(Error, "Version %d.%d not supported. Must be 1.4", major, minor);
        return false;
    }
    // The engine's numbers are compared and dropped, while those of the host go into the header,
    // since SetExpectedUiStrings asks for them later. The reads have to keep the order of the
    // fields in the file.
    TTexts engineTexts;
    TLanguageCode& code = header.language.code;
    if (!ReadTexts(stream, "engine", kEngineTexts, engineTexts) ||
        !ReadTexts(stream, "UI", expectedUiTexts, header.uiTexts) || !stream.Read(code.language) ||
        !stream.Read(code.region) || !stream.Read(code.script) || !stream.Read(code.variant) ||
        !ReadName(stream, header.language.name)) {
        return false;
    }
    code.Normalize(0);
    return true;
}

// Null stands for two cases: a file that can't be read or has a wrong header, which is logged, and
// one whose direction the filter passes over, which is not.
std::unique_ptr<CStringResourceManager::TFile> CStringResourceManager::OpenFile(z48PWTextRef path) const {
    auto file = std::make_unique<TFile>();
    if (!file->stream.Open(path, z48PBinFile::ReadOnly) || !VerifyFile(file->stream, m_expectedUiTexts, file->header)) {
        Z48_LOG(Error, "while reading %s", z48PAString(path).c_str());
        return nullptr;
    }
    const EDirection direction =
        file->header.language.code.IsRightToLeft() ? EDirection::RightToLeft : EDirection::LeftToRight;
    if (m_direction != EDirection::Any && m_direction != direction) return nullptr;
    return file;
}

// Answers the best file still open, its stream ready for loading. Without a wanted language each
// score is -1, which never beats the starting value, so the answer is null and just the list is
// made.
std::unique_ptr<CStringResourceManager::TFile> CStringResourceManager::FindFile(const TLanguageCode* wanted,
                                                                                bool list) {
    if (list) m_available.clear();
    z48PDirList files(m_folder);
    if (!files.Scan(u"*.langz", false, true)) {
        Z48_LOG(Error, "Invalid path with installed languages='%s'!", z48PAString(m_folder).c_str());
        return nullptr;
    }
    RemoveExcluded(files, m_folder);

    std::unique_ptr<TFile> best;
    int32_t bestScore = -1;
    // A perfect match ends the search early, but not when listing, which needs the remaining files
    // too.
    for (; files.GetName() && (list || bestScore < kPerfectMatch); files.Next()) {
        std::unique_ptr<TFile> file = OpenFile(files.GetName());
        if (!file) continue;
        if (list) AddAvailable(file->header.language);
        const int32_t score = wanted ? TLanguageCode::MatchScore(file->header.language.code, *wanted) : -1;
        // Among equal scores the first file stays. With 0, 6, 6 and 12 the choice goes from the
        // first to the second and then to the fourth.
        if (score <= bestScore) continue;
        best = std::move(file);
        bestScore = score;
    }
    return best;
}

void CStringResourceManager::AddAvailable(const TLanguage& language) {
    const auto later = std::upper_bound(m_available.begin(), m_available.end(), language,
                                        [](const TLanguage& a, const TLanguage& b) { return a.name < b.name; });
    m_available.insert(later, language);
}

// Tells whether a language was listed, which is not the same as whether texts were loaded. The
// folder is stored first because FindFile scans m_folder.
bool CStringResourceManager::SetLanguagesFolder(z48PWTextRef folder) {
    m_folder = folder;
    TLanguageCode english = {.language = TLanguageCode::Pack("eng")};
    english.Normalize(0);
    ForgetTexts(english);
    if (std::unique_ptr<TFile> file = FindFile(&english, true)) LoadLanguageData(std::move(file));
    return !m_available.empty();
}

bool CStringResourceManager::SetCurrentLanguage(const TLanguageCode& code) {
    // m_language holds the code of the file that was loaded, not the one asked for. So when a near
    // relative serves a language, asking for that language again searches the folder once more.
    if (m_texts.IsLoaded() && code == m_language.code) return true;
    Z48_ASSERT_AS(code.script != 0, "iLanguage.code.scriptID != 0");
    ForgetTexts(code);
    std::unique_ptr<TFile> file = FindFile(&code, false);
    return file && LoadLanguageData(std::move(file));
}

bool CStringResourceManager::SetCurrentLanguageFile(z48PWTextRef path) {
    z48PWString name(path);
    if (name[name.GetLength() - 1] != u'z') name.AppendChar(u'z');
    // When the file can't be opened the present texts stay, unlike in SetCurrentLanguage.
    std::unique_ptr<TFile> file = OpenFile(name);
    return file && LoadLanguageData(std::move(file));
}

// Between this and the next load GetLanguage answers the new code, and GetText answers "ERROR".
void CStringResourceManager::ForgetTexts(const TLanguageCode& newLanguage) {
    z48PMutexLock lock(m_textLock);
    m_texts.Clear();
    m_language.code = newLanguage;
}

bool CStringResourceManager::LoadLanguageData(std::unique_ptr<TFile> file) {
    m_uiTexts = file->header.uiTexts;
    m_path = file->stream.GetPath();
    bool loaded = false;
    {
        // Language and texts change in one hold of the lock, so no other thread reads a table that
        // is half filled.
        z48PMutexLock lock(m_textLock);
        m_language = file->header.language;
        loaded = m_texts.Load(file->stream);
    }
    file.reset();
    // Listeners are called after the lock is released, as they may take it themselves through
    // GetText. They are told of a failed load too, since Load has emptied the table by then.
    z48PWalkList<IStringResourceListener>::CCursor cursor(m_listeners);
    while (IStringResourceListener* listener = cursor.Next()) listener->OnTextsLoaded();
    return loaded;
}

void CStringResourceManager::RefreshAvailableLanguages() {
    FindFile(nullptr, true);
}

int32_t CStringResourceManager::FindAvailableByScript(int32_t script) {
    // An empty list is filled first, which is why this method is not const.
    // FindAvailableByLanguage takes the list as it is.
    if (m_available.empty()) RefreshAvailableLanguages();
    const auto found = std::find_if(m_available.begin(), m_available.end(),
                                    [&](const TLanguage& language) { return language.code.script == script; });
    return found == m_available.end() ? -1 : static_cast<int32_t>(found - m_available.begin());
}

int32_t CStringResourceManager::FindAvailableByLanguage(int32_t code) const {
    const auto found = std::find_if(m_available.begin(), m_available.end(),
                                    [&](const TLanguage& language) { return language.code.language == code; });
    return found == m_available.end() ? -1 : static_cast<int32_t>(found - m_available.begin());
}

// The pointer leads into the text table, so it is lost with the next load. A negative number turns
// into a huge unsigned one in FindString and ends as "ERROR".
const char16_t* CStringResourceManager::GetString(int32_t id) const {
    const char16_t* text = FindString(id);
    return text ? text : kNoText;
}

z48PWString CStringResourceManager::GetText(int32_t id) const {
    z48PMutexLock lock(m_textLock);
    return z48PWString(GetString(id));
}

TLanguageCode CStringResourceManager::GetLanguage() const {
    z48PMutexLock lock(m_textLock);
    return m_language.code;
}

const char16_t* CStringResourceManager::GetCountryName(int32_t code) const {
    const int32_t index = FindCode(kCountries, code);
    return index < 0 ? nullptr : GetString(kFirstCountry + index);
}

void CStringResourceManager::GetObjectTypeName(z48PWStringBase& name, int32_t code, z48PWTextRef defaultName,
                                               int32_t kind) const {
    const int32_t id = GetObjectTypeStringId(code, kind);
    name.Assign(id < 0 ? defaultName : GetString(id));
}

// Sets what files opened from now on must hold, without loading again. The answer tells whether
// the loaded file has exactly these numbers; here a 0 does not take any.
bool CStringResourceManager::SetExpectedUiStrings(int32_t count, uint32_t checksum) {
    m_expectedUiTexts = {count, checksum};
    return m_uiTexts.count == count && m_uiTexts.checksum == checksum;
}

const char16_t* CStringResourceManager::GetUiString(int32_t id) {
    // Host texts follow the 874 of the engine: 3 becomes 877, and 1000005 becomes the engine's 5.
    const bool isEngineString = id > kEngineStringBase;
    return GetString(isEngineString ? id - kEngineStringBase : kEngineTexts.count + id);
}

const z48Api::IString& CStringResourceManager::GetLanguageName(const z48Api::ILanguage& language) {
    const int32_t index = FindCode(kLanguages, MakeCode(language).language);
    // Without texts, a language that is not in the list comes to number 776 - 1 = 775, which the
    // empty table does not have, so the answer is "ERROR" rather than "Unknown".
    const bool isUnknown = m_texts.IsLoaded() && index < 0;
    // Both name methods answer this one member, so the next call of either overwrites the text
    // behind an earlier reference.
    m_name = z48ApiImpl::CStringImpl(isUnknown ? u"Unknown" : GetString(kFirstLanguage + index));
    return m_name;
}

const z48Api::IString& CStringResourceManager::GetLanguageDisplayName(const z48Api::ILanguage& language) {
    const TLanguageCode code = MakeCode(language);
    const TLanguage* best = nullptr;
    // One below the lowest score that counts, so 6 is accepted and 5 is not.
    int32_t bestScore = kSameLanguage - 1;
    for (const TLanguage& available : m_available) {
        const int32_t score = TLanguageCode::MatchScore(code, available.code);
        if (score <= bestScore) continue;
        best = &available;
        bestScore = score;
    }
    if (!best) return GetLanguageName(language);
    m_name = z48ApiImpl::CStringImpl(best->name);
    return m_name;
}

void CStringResourceManager::AddListener(IStringResourceListener* listener) {
    // A listener that is added twice is still told once per load. It has to be removed before it
    // dies, since LoadLanguageData calls it through this pointer.
    if (!m_listeners.Contains(listener)) m_listeners.Add(listener);
}
