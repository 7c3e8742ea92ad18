/*
 * Checks the text functions beneath the string classes: conversion between UTF-8 and UTF-16,
 * formatting, filling of placeholders, scanning, the C string functions and numbers under a
 * foreign locale. Several results differ from those of the C library on purpose of the expected
 * values, so the cases here, not the C standard, say what callers get. The last test changes the
 * locale of the whole process and must set it back.
 */
#include "Platform/Text/StrOps.h"

#include <gtest/gtest.h>
#include <locale.h>

#include <cstdlib>
#include <string>

#include "Platform/Text/DString.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"

TEST(Utf8, BothWays) {
    // The stretch before the odd character is long enough to go through in blocks.
    const std::u16string ascii(37, u'x');
    // A surrogate pair is written as two groups of three bytes, one for each half, and not as the
    // usual group of four.
    const struct {
        std::u16string wide;
        std::string utf8;
    } cases[] = {{u"\u00E9", "\xC3\xA9"},
                 {u"\u20AC", "\xE2\x82\xAC"},
                 {u"\xD83D\xDE00", "\xED\xA0\xBD\xED\xB8\x80"},
                 {ascii, std::string(37, 'x')},
                 {ascii + u"\u00E9" + ascii, std::string(37, 'x') + "\xC3\xA9" + std::string(37, 'x')}};
    for (const auto& test : cases) {
        EXPECT_EQ(z48PAString(z48PWTextRef(test.wide)), z48PATextRef(test.utf8));
        EXPECT_EQ(z48PWString(z48PATextRef(test.utf8)), z48PWTextRef(test.wide));
    }
    // The group of four bytes is read as well and gives the same pair of units.
    EXPECT_EQ(z48PWString("\xF0\x9F\x98\x80"), u"\U0001F600");
}

TEST(Utf8, MalformedText) {
    // Broken bytes do not become a replacement character. In the third case the lead byte is
    // dropped, "A" is kept, and the byte left over is dropped too.
    const struct {
        const char* utf8;
        const char16_t* wide;
    } cases[] = {{"\xA9", u""},         {"\xC3", u""},      {"\xC3\x41\xA9", u"A"}, {"\xC3\xC3\xA9", u"\u0003"},
                 {"\xFF\xBF\xBF", u""}, {"a\xE2\x82", u"a"}};
    for (const auto& test : cases) EXPECT_EQ(z48PWString(z48PATextRef(test.utf8)), test.wide) << test.utf8;
}

TEST(Utf8, WhatDoesNotFitLeavesNothing) {
    char bytes[8] = "?";
    // The text needs 1 + 2 + 3 = 6 bytes. With room for five the result is 0 and the buffer is
    // emptied, not filled with the part that fits.
    EXPECT_EQ(z48Utf16ToUtf8(u"a\u00E9\u20AC", 3, bytes, 5), 0u);
    EXPECT_STREQ(bytes, "");
    EXPECT_EQ(z48Utf16ToUtf8(u"a\u00E9\u20AC", 3, bytes, 6), 6u);
    // Without a buffer the call just measures.
    EXPECT_EQ(z48Utf16ToUtf8(u"a\u00E9\u20AC", 3, nullptr, 0), 6u);
    char16_t units[8] = u"?";
    EXPECT_EQ(z48Utf8ToUtf16("abc", 3, units, 2), 0u);
    EXPECT_EQ(units[0], 0);
    EXPECT_EQ(z48Utf8ToUtf16("abc", 3, units, 3), 3u);
    EXPECT_EQ(units[3], 0);
}

TEST(StrOps, WideFormat) {
    const auto format = [](const char16_t* text, auto... args) {
        z48PWString result;
        result.Format(text, args...);
        return result;
    };
    // The minus in the last directive does not align to the left: 7 is still padded in front.
    EXPECT_EQ(format(u"%5d|%05d|%+d|%-5d", -42, -42, 7, 7), u"  -42|-0042|+7|    7");
    EXPECT_EQ(format(u"%o %04x %X %p", 8, 255, 0, reinterpret_cast<void*>(0x80000000)), u"8 00ff 0 80000000");
    // Without a precision, or with 0, two decimals are written, but a plain zero is just "0".
    // Rounding carries into the whole part: 0.96 gives 1.0 and 2.95 gives 3.0.
    EXPECT_EQ(format(u"%f|%.0f|%f|%.3f|%.1f|%.1f", 1.0, 2.5, 0.0, 0.0, 0.96, 2.95), u"1.00|2.50|0|0.000|1.0|3.0");
    // The double nearest to 1.005 lies a little below it and so rounds to 1.00, while 1e15 + 0.125
    // is held exactly.
    EXPECT_EQ(format(u"%.2f %.3f %.1f", -1.005, 1e15 + 0.125, 0.04), u"-1.00 1000000000000000.125 0.0");
    // The unsupported directive writes nothing but uses up its argument, so that 3 still goes to
    // the "%d".
    EXPECT_EQ(format(u"%e%d", 1.5, 3), u"3");
    EXPECT_EQ(format(u"%s %s 100%%", static_cast<const char16_t*>(nullptr), u"x"), u"(null) x 100%");
    EXPECT_EQ(format(u"%u %d %lld %hhd %hu", -1, -1, INT64_MIN, 255, -1),
              u"4294967295 -1 -9223372036854775808 -1 65535");
    // The star takes its width, 3, from the arguments, and the lone percent sign at the end
    // vanishes.
    EXPECT_EQ(format(u"%*d %c%", 3, 1, u'é'), u"  1 é");
    EXPECT_EQ(format(u"%d %s", u"text", 1), u"0 (null)") << "arguments know their type";
    const z48PWString long_text(1000, u'x');
    EXPECT_EQ(format(u"%s", long_text), long_text);

    char16_t buffer[5];
    // The result is 5, not the ten units of the whole text as snprintf would tell; four units and
    // the end fit.
    EXPECT_EQ(z48snwprintf(buffer, 5, u"0123456789"), 5u);
    EXPECT_EQ(std::u16string_view(buffer), u"0123");
}

TEST(StrOps, FillPlaceholders) {
    const auto fill = [](const char16_t* text, auto... args) {
        z48PWString result;
        z48FillPlaceholders(result, text, args...);
        return result;
    };
    EXPECT_EQ(fill(u"In %s, take %ls.", u"200 m", u"A 7"), u"In 200 m, take A 7.");
    // 2.25 lies exactly halfway and goes up to 2.3, where printf would usually write 2.2.
    EXPECT_EQ(fill(u"%02d:%02d, %.1f km", 7, 5, 2.25), u"07:05, 2.3 km");
    EXPECT_EQ(fill(u"100% sure, 50%% of %d", 8), u"100% sure, 50% of 8");
    // The "%s" writes nothing for the number 7 but uses it up, the unknown "%n" stays as text, and
    // the first "%d" gets 8.
    EXPECT_EQ(fill(u"Exit %s%n%d%d.", 7, 8), u"Exit %n8.") << "7 is no text, and there is no third number";
    EXPECT_EQ(fill(u"%999999999d", 7).GetLength(), 63);
    // What is filled in is not searched for placeholders again.
    EXPECT_EQ(fill(u"%s %", u"%s"), u"%s %");
}

TEST(StrOps, Scan) {
    int32_t hours = 0, minutes = 0;
    EXPECT_EQ(z48PWString(u"12:34").Scan(u"%d:%d", &hours, &minutes), 2);
    EXPECT_EQ(hours * 100 + minutes, 1234);
    EXPECT_EQ(z48sscanf("x", "%d", &hours), 0);
    // The width splits the digits into 123 and 45, which the sum below puts together again.
    EXPECT_EQ(z48sscanf("12345", "%3d%d", &hours, &minutes), 2);
    EXPECT_EQ(hours * 100 + minutes, 12345);

    uint32_t hex = 0;
    double number = 0;
    float single = 0;
    z48PAString word;
    const char* place = nullptr;
    const char text[] = "ff  -2.5.5 word 100% skipped 1";
    // The first number ends at its second point, so ".5" is left for the next. "%*s" skips a word
    // without an output, and "%p" stores the place reached and counts, which makes six.
    EXPECT_EQ(z48sscanf(text, "%x %lf%f %s 100%% %*s %p%d", &hex, &number, &single, &word, &place, &hours), 6);
    EXPECT_EQ(hex, 255u);
    EXPECT_DOUBLE_EQ(number, -2.5);
    EXPECT_FLOAT_EQ(single, .5f);
    EXPECT_EQ(word, "word");
    // The size includes the end of the text, so two less is the place of the last character, "1".
    EXPECT_EQ(place, text + sizeof text - 2);
    EXPECT_EQ(hours, 1);

    EXPECT_EQ(z48sscanf("1 2", "%s %d", &hours, &minutes), 0) << "outputs know their type";
    // A number of 200 digits is refused, not cut or clamped.
    EXPECT_EQ(z48sscanf(std::string(200, '1').c_str(), "%d", &hours), 0);
}

TEST(StrOps, CStrings) {
    char16_t text[16];
    // Unlike strncpy, the copy is closed after the three units, which the next call needs.
    EXPECT_EQ(std::u16string_view(z48wcsncpy(text, u"abcde", 3)), u"abc");
    EXPECT_EQ(std::u16string_view(z48wcscat(text, u";d;")), u"abc;d;");
    EXPECT_EQ(z48wcschr(text, u';'), text + 3);
    EXPECT_EQ(z48wcschr(text, 0), text + 6);
    EXPECT_EQ(z48wcsrchr(text, u';'), text + 5);
    EXPECT_EQ(z48wcsrchr(text, u'x'), nullptr);
    EXPECT_EQ(z48wcspbrk(text, u"d;"), text + 3);
    EXPECT_EQ(z48wcsstr(text, u";d"), text + 3);
    // The C function would find the empty text at the start; this one finds nothing.
    EXPECT_EQ(z48wcsstr(u"", u""), nullptr);
    EXPECT_EQ(z48wcsncmp(u"abcx", u"abcy", 3), 0);
    EXPECT_EQ(z48wcscmp(u"ab", u"abc"), -1);
    EXPECT_EQ(z48wcsicmp(u"ÀB", u"àc"), -1);
    char16_t* context = nullptr;
    // The text is "abc;d;" here. The context carries the place from call to call, and no empty
    // part follows the last separator.
    EXPECT_EQ(std::u16string_view(z48wcstok(text, u";", &context)), u"abc");
    EXPECT_EQ(std::u16string_view(z48wcstok(nullptr, u";", &context)), u"d");
    EXPECT_EQ(z48wcstok(nullptr, u";", &context), nullptr);
}

TEST(StrOps, NumbersIgnoreTheProcessLocale) {
    // A locale of our own making, as few machines have one that writes a comma.
    const TempFolder locales;
    const std::string make = "localedef -i de_DE -f UTF-8 --no-archive " + locales / "de_DE.UTF-8" + " 2>/dev/null";
    ASSERT_EQ(std::system(make.c_str()), 0);
    // Tells the C library where to look for the locale; it is needed just while setlocale loads
    // it.
    setenv("LOCPATH", locales.Path().c_str(), 1);
    ASSERT_TRUE(setlocale(LC_ALL, "de_DE.UTF-8"));
    unsetenv("LOCPATH");
    // Proves that the comma is in force, since otherwise the checks below would pass without
    // testing anything.
    ASSERT_DOUBLE_EQ(std::strtod("0,5", nullptr), 0.5);

    char text[32];
    EXPECT_DOUBLE_EQ(StrToDouble("-12.25 km"), -12.25);
    EXPECT_DOUBLE_EQ(StrToDoubleW(u"1.5e3"), 1500);
    EXPECT_STREQ(DoubleToText(0.5, text), "0.500000");
    z48PAString narrow;
    narrow.Format("%.1f", 0.5);
    EXPECT_EQ(narrow, "0.5");
    tm time{};
    time.tm_hour = 5;
    // Months count from 0 and years from 1900, so 7 and 108 mean August 2008.
    time.tm_mday = 6;
    time.tm_mon = 7;
    time.tm_year = 108;
    char16_t wide[32];
    z48wcsftime(wide, 32, u"%x %H:%M:%S", time);
    EXPECT_EQ(std::u16string_view(wide), u"08/06/08 05:00:00");
    setlocale(LC_ALL, "C");
}
