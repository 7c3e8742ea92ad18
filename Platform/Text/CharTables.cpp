/*
 * Builds two tables at compile time, one of script ranges in ascending order and one of folded
 * units with a space for those not listed, and can swap them for tables read from a data file.
 * s_current points at the set in use: the built-in one from the start, another after StrOps::Load
 * succeeds, the built-in one again after StrOps::Done. A load that fails changes nothing. The swap
 * takes no lock and frees the former replacement, so no one may be using the tables meanwhile or
 * keep a pointer to them across it.
 */
#include "Platform/Text/CharTables.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/UnitRange.h"

namespace {

using TScriptRange = z48PCharTables::TScriptRange;

struct TFoldedRow {
    uint16_t first;
    // Only the first 16 are copied; the last one leaves room for the terminator when a row is
    // written as a string literal.
    char16_t folded[17];
};

struct TFoldedLetter {
    uint16_t letter;
    uint16_t folded;
};

struct TDigitRange {
    uint16_t first;
    uint16_t last;
    // What the first unit of the range stands for; the following units count up from it.
    uint16_t value;
};

#include "Platform/Text/CharFolding.inc"

// The code points of each script. One line a script, its four letters first.
constexpr std::string_view kScripts =
    "Latn 0041-005A 0061-007A 00AA 00BA 00C0-00D6 00D8-00F6 00F8-02B8 02E0-02E4 1D00-1D25 1D2C-1D5C 1D62-1D65 "
    "1D6B-1D77 1D79-1DBE 1E00-1EFF 2071 207F 2090-209C 212A-212B 2132 214E 2160-2188 2C60-2C7F A722-A787 A78B-A78E "
    "A790-A7FF FB00-FB06 FF21-FF3A FF41-FF5A\n"
    "Bopo 02EA-02EB 3105-312D 31A0-31BA\n"
    "Grek 0370-0373 0375-037D 0384 0386 0388-038A 038C 038E-03A1 03A3-03E1 03F0-03FF 1D26-1D2A 1D5D-1D61 1D66-1D6A "
    "1DBF 1F00-1F57 1F59 1F5B 1F5D 1F5F-1FB4 1FB6-1FC4 1FC6-1FDB 1FDD-1FF4 1FF6-1FFE 2126\n"
    "Copt 03E2-03EF 2C80-2CFF\n"
    "Cyrl 0400-0484 0487-0527 1D2B 1D78 2DE0-2DFF A640-A697\n"
    "Armn 0531-055F 0561-0587 058A FB13-FB17\n"
    "Hebr 0591-05F4 FB1D-FB36 FB38-FB3C FB3E FB40-FB41 FB43-FB44 FB46-FB4F\n"
    "Arab 0600-060B 060D-061A 061E 0620-063F 0641-064A 0656-065E 066A-066F 0671-06DC 06DE-06FF 0750-077F FB50-FD3D "
    "FD50-FDFC FE70-FE74 FE76-FEFC\n"
    "Syrc 0700-070D 070F-074F\n"
    "Thaa 0780-07B1\n"
    "Nkoo 07C0-07FA\n"
    "Samr 0800-083E\n"
    "Mand 0840-085E\n"
    "Deva 0900-0950 0953-0963 0966-096F 0971-0977 0979-097F A8E0-A8FB\n"
    "Beng 0981-0983 0985-09A8 09AA-09B0 09B2-09DD 09DF-09FB\n"
    "Guru 0A01-0A03 0A05-0A28 0A2A-0A30 0A32-0A33 0A35-0A36 0A38-0A3C 0A3E-0A5C 0A5E-0A75\n"
    "Gujr 0A81-0A83 0A85-0A8D 0A8F-0A91 0A93-0AA8 0AAA-0AB0 0AB2-0AB3 0AB5-0AC5 0AC7-0AC9 0ACB-0AEF 0AF1\n"
    "Orya 0B01-0B03 0B05-0B28 0B2A-0B30 0B32-0B33 0B35-0B5D 0B5F-0B77\n"
    "Taml 0B82-0B83 0B85-0B90 0B92-0B9A 0B9C 0B9E-0BC8 0BCA-0BFA\n"
    "Telu 0C01-0C03 0C05-0C0C 0C0E-0C10 0C12-0C28 0C2A-0C33 0C35-0C44 0C46-0C48 0C4A-0C56 0C58-0C7F\n"
    "Knda 0C82-0C83 0C85-0C8C 0C8E-0C90 0C92-0CA8 0CAA-0CB3 0CB5-0CC4 0CC6-0CC8 0CCA-0CDE 0CE0-0CEF 0CF1-0CF2\n"
    "Mlym 0D02-0D03 0D05-0D0C 0D0E-0D10 0D12-0D44 0D46-0D48 0D4A-0D7F\n"
    "Sinh 0D82-0D83 0D85-0DB1 0DB3-0DBB 0DBD-0DD4 0DD6 0DD8-0DF4\n"
    "Thai 0E01-0E3A 0E40-0E5B\n"
    "Laoo 0E81-0E82 0E84-0E88 0E8A-0E97 0E99-0E9F 0EA1-0EA3 0EA5 0EA7-0EAB 0EAD-0EB9 0EBB-0EC4 0EC6 0EC8-0EDD\n"
    "Tibt 0F00-0F47 0F49-0F97 0F99-0FBC 0FBE-0FCC 0FCE-0FD4 0FD9-0FDA\n"
    "Mymr 1000-109F AA60-AA7B\n"
    "Geor 10A0-10FA 10FC 2D00-2D25\n"
    "Hang 1100-11FF 302E-302F 3131-318E 3200-321E 3260-327E A960-A97C AC00-D7FB FFA0-FFDC\n"
    "Ethi 1200-1248 124A-1256 1258 125A-1288 128A-12B0 12B2-12BE 12C0 12C2-12D6 12D8-1310 1312-1399 2D80-2DA6 "
    "2DA8-2DAE 2DB0-2DB6 2DB8-2DBE 2DC0-2DC6 2DC8-2DCE 2DD0-2DD6 2DD8-2DDE AB01-AB26 AB28-AB2E\n"
    "Cher 13A0-13F4\n"
    "Cans 1400-167F 18B0-18F5\n"
    "Ogam 1680-169C\n"
    "Runr 16A0-16EA 16EE-16F0\n"
    "Tglg 1700-170C 170E-1714\n"
    "Hano 1720-1734\n"
    "Buhd 1740-1753\n"
    "Tagb 1760-176C 176E-1770 1772-1773\n"
    "Khmr 1780-17F9 19E0-19FF\n"
    "Mong 1800-1801 1804 1806-180E 1810-18AA\n"
    "Limb 1900-194F\n"
    "Tale 1950-1974\n"
    "Talu 1980-19DF\n"
    "Bugi 1A00-1A1F\n"
    "Lana 1A20-1A5E 1A60-1AAD\n"
    "Bali 1B00-1B7C\n"
    "Sund 1B80-1BB9\n"
    "Batk 1BC0-1BFF\n"
    "Lepc 1C00-1C4F\n"
    "Olck 1C50-1C7F\n"
    "Brai 2800-28FF\n"
    "Glag 2C00-2C2E 2C30-2C5E\n"
    "Tfng 2D30-2D7F\n"
    "Hani 2E80-2E99 2E9B-2FD5 3005 3007 3021-3029 3038-303B 3400-4DB5 4E00-9FCB F900-FAD9\n"
    "Hira 3041-3096 309D-309F\n"
    "Kana 30A1-30FA 30FD-30FF 31F0-31FF 32D0-32FE 3300-3357 FF66-FF6F FF71-FF9D\n"
    "Yiii A000-A4C6\n"
    "Lisu A4D0-A4FF\n"
    "Vaii A500-A62B\n"
    "Bamu A6A0-A6F7\n"
    "Sylo A800-A82B\n"
    "Phag A840-A877\n"
    "Saur A880-A8D9\n"
    "Kali A900-A92F\n"
    "Rjng A930-A95F\n"
    "Java A980-A9CD A9CF-A9DF\n"
    "Cham AA00-AA5F\n"
    "Tavt AA80-AADF\n"
    "Mtei ABC0-ABF9\n";

// The number of ranges in kScripts has to equal kScriptRanges: one too many does not compile, one
// too few leaves a zero entry that sorts to the front.
consteval std::array<TScriptRange, z48PCharTables::kScriptRanges> BuildScripts() {
    std::array<TScriptRange, z48PCharTables::kScriptRanges> ranges{};
    size_t count = 0;
    std::string_view rest = kScripts;
    const auto readUnit = [&rest] {
        int unit = 0;
        // Four hexadecimal digits, the highest first: "005A" goes through 0, 0 and 5 to 90.
        for (char digit : rest.substr(0, 4)) unit = unit * 16 + z48HexDigit(digit);
        rest.remove_prefix(4);
        return static_cast<uint16_t>(unit);
    };
    while (!rest.empty()) {
        const int32_t script = TLanguageCode::Pack(rest.substr(0, 4));
        rest.remove_prefix(4);
        // At the top of each round the text stands at the blank before a range or at the end of
        // the line. The count is raised in the loop header so that the continue below counts its
        // range as well.
        for (; rest[0] != '\n'; ++count) {
            rest.remove_prefix(1);
            TScriptRange& range = ranges[count];
            range.script = script;
            // A lone code point such as 00AA becomes a range of one, unless a dash and a second
            // number follow.
            range.first = range.last = readUnit();
            if (rest[0] != '-') continue;
            rest.remove_prefix(1);
            range.last = readUnit();
        }
        rest.remove_prefix(1);
    }
    // The text is grouped by script, so its code points jump back: Latn ends with FF41-FF5A and
    // Bopo starts with 02EA. Sorting gives the order that IsAscending demands of a file.
    std::sort(ranges.begin(), ranges.end(),
              [](const TScriptRange& a, const TScriptRange& b) { return a.first < b.first; });
    return ranges;
}

consteval std::array<char16_t, z48PCharTables::kFoldedUnits> BuildFolded() {
    std::array<char16_t, z48PCharTables::kFoldedUnits> folded;
    folded.fill(u' ');
    for (const TUnitRange& range : kOwnLetters) {
        for (uint32_t unit = range.first; unit <= range.last; ++unit) folded[unit] = static_cast<char16_t>(unit);
    }
    // From here on a later list wins over an earlier one where both name the same unit, so the
    // order of these steps matters.
    for (const TFoldedLetter& letter : kFoldedLetters) folded[letter.letter] = letter.folded;
    for (const TFoldedRow& row : kFoldedRows) std::copy_n(row.folded, 16, folded.begin() + row.first);
    for (const TDigitRange& digits : kDigits) {
        for (uint32_t unit = digits.first; unit <= digits.last; ++unit) {
            // With a first unit of 0x0660 and a value of 0, the unit 0x0663 becomes '0' + 0 + 3,
            // which is '3'.
            folded[unit] = static_cast<char16_t>(u'0' + digits.value + (unit - digits.first));
        }
    }
    return folded;
}

constexpr z48PCharTables kBuiltIn = {{}, BuildScripts(), BuildFolded()};

// Owns the tables that came from a file; null while the built-in ones are in use.
std::unique_ptr<const z48PCharTables> g_replacement;

bool IsAscending(const std::array<TScriptRange, z48PCharTables::kScriptRanges>& ranges) {
    // Starting below zero lets the first range begin at unit 0. Ranges may adjoin but not overlap:
    // after 0041-005A the next may start at 005B, not at 005A.
    int32_t last = -1;
    for (const TScriptRange& range : ranges) {
        if (range.first <= last || range.last < range.first) return false;
        last = range.last;
    }
    return true;
}

}  // namespace

// Set before any constructor of a global object runs, so the tables can be used even from there.
constinit const z48PCharTables* z48PCharTables::s_current = &kBuiltIn;

// Rows of ten bytes (the script with its terminator, first and last unit), then the folded units.
bool z48PCharTables::Replace(std::span<const uint8_t> file) {
    z48PByteCursor cursor(file);
    // Filled apart from the tables in use, which stay as they are when the file is refused.
    std::unique_ptr<z48PCharTables> tables(new z48PCharTables);
    for (TScriptRange& range : tables->scripts) {
        range.script = cursor.Read<int32_t>();
        // Skips the rest of the script's six bytes; with the four read before and two for each
        // unit that makes the ten of a row.
        cursor.Skip(2);
        range.first = cursor.Read<uint16_t>();
        range.last = cursor.Read<uint16_t>();
    }
    for (char16_t& unit : tables->folded) unit = cursor.Read<uint16_t>();
    if (!cursor.Ok() || !IsAscending(tables->scripts)) return false;
    // The pointer moves first, because the assignment below frees the former replacement and
    // empties the local owner.
    s_current = tables.get();
    g_replacement = std::move(tables);
    return true;
}

void z48PCharTables::Restore() {
    // Again the pointer leaves the replacement before that is freed. Without a replacement this
    // does no harm, so it may be called at any time after a failed load.
    s_current = &kBuiltIn;
    g_replacement.reset();
}

bool StrOps::Load() {
    // Has to follow the layout that Replace reads: ten bytes a range, two a folded unit.
    constexpr uint32_t kFileSize = 10 * z48PCharTables::kScriptRanges + 2 * z48PCharTables::kFoldedUnits;
    const z48PSystem* system = z48Platform::GetSystem();
    z48PWString path;
    if (!system || !system->GetPath(3, path)) return false;
    z48PFileUtils::AppendPath(path, u"Data/Res/StrOps.dat");
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    z48std::vector<uint8_t> bytes;
    if (!file.IsOpen() || !z48std::TryResize(bytes, kFileSize)) return false;
    // A shorter file is refused before anything is parsed; what a longer one holds beyond this
    // size is not looked at.
    return file.Read(bytes.data(), kFileSize) == kFileSize && z48PCharTables::Replace(bytes);
}

void StrOps::Done() {
    z48PCharTables::Restore();
}
