// The engine's wide format. See z48vsnwprintf.
#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StrOps.h"

namespace {

// Keeps what fits and counts the rest.
class COutput {
public:
    // One unit is set aside for the closing zero. With size 0 nothing is written and the text is
    // merely measured.
    COutput(char16_t* to, uint32_t size) : m_to(to), m_room(size ? size - 1 : 0) {}

    void Put(char16_t unit) {
        if (m_length < m_room) m_to[m_length] = unit;
        // Counts on when the buffer is full, which is how Finish notices a cut.
        ++m_length;
    }
    void Put(std::u16string_view text) {
        const size_t fitting = std::min<uint64_t>(text.size(), Room());
        std::char_traits<char16_t>::move(m_to + Used(), text.data(), fitting);
        m_length += text.size();
    }
    void Fill(char16_t unit, uint64_t count) {
        std::fill_n(m_to + Used(), std::min(count, Room()), unit);
        m_length += count;
    }
    // The length of the text, or size when it was cut.
    uint32_t Finish(uint32_t size) {
        // Used() is at most size - 1, so the zero fits. "hello" in a buffer of 4 leaves "hel" and
        // answers 4, whereas "hel" answers 3; an answer equal to size therefore means a cut.
        if (size) m_to[Used()] = 0;
        const uint32_t length = z48Saturate<uint32_t>(m_length);
        return size ? std::min(length, size) : length;
    }

private:
    // Limited to m_room, or the unsigned subtraction in Room() would wrap once the text is too
    // long.
    uint64_t Used() const { return std::min(m_length, m_room); }
    uint64_t Room() const { return m_room - Used(); }

    char16_t* m_to;
    uint64_t m_room;
    uint64_t m_length = 0;
};

// What stands between '%' and the conversion.
struct TSpec {
    char16_t sign = 0;  // written before numbers that are not negative
    bool zeros = false;
    uint32_t width = 0;
    // Used by 'f' alone, where 0 also stands for a precision that was not given.
    uint32_t precision = 0;
    // Without a size the argument counts as 32 bits wide, even if it was passed as a 64-bit
    // integer.
    uint32_t bits = 32;
};

// Reads the format by shortening m_format from the front and takes arguments off m_args in the
// same way; these two are its whole parsing state. Output goes through COutput, so nothing here
// needs to watch the size of the buffer.
class CFormatter {
public:
    CFormatter(COutput& output, std::u16string_view format, std::span<const z48PFormatArg> args, char16_t separator)
        : m_output(output), m_format(format), m_args(args), m_separator(separator) {}

    void Run() {
        while (!m_format.empty()) {
            const size_t plain = std::min(m_format.find(u'%'), m_format.size());
            m_output.Put(m_format.substr(0, plain));
            m_format.remove_prefix(plain);
            // Has to be tried before the single '%', which would match as well.
            if (Skip(u"%%")) {
                m_output.Put(u'%');
            } else if (Skip(u"%")) {
                const TSpec spec = ReadSpec();
                Convert(Peek(), spec);
                // The conversion letter goes only now, since Convert got it from Peek. A format
                // that ends behind its '%' has none left to remove; Peek then gave 0 and nothing
                // was written. An unknown letter is dropped without using up an argument.
                m_format.remove_prefix(std::min<size_t>(1, m_format.size()));
            }
        }
    }

private:
    z48PFormatArg NextArg() {
        // An argument of no kind reads as 0, null or "(null)", so a format that asks for too many
        // still prints something.
        if (m_args.empty()) return {};
        const z48PFormatArg arg = m_args.front();
        m_args = m_args.subspan(1);
        return arg;
    }

    char16_t Peek() const { return m_format.empty() ? u'\0' : m_format.front(); }

    bool Skip(std::u16string_view prefix) {
        if (!m_format.starts_with(prefix)) return false;
        m_format.remove_prefix(prefix.size());
        return true;
    }

    uint32_t ReadNumber() {
        // The star takes its number from the arguments, ahead of the value to print and the width
        // before the precision.
        if (Skip(u"*")) return z48Saturate<uint32_t>(NextArg().AsInteger());
        uint32_t number = 0;
        for (; z48IsDigit(Peek()); m_format.remove_prefix(1)) {
            // The limit keeps the next step in range: 0xFFFFFF * 10 + 9 still fits 32 bits.
            number = std::min(number * 10 + (Peek() - u'0'), 0xFFFFFFu);
        }
        return number;
    }

    TSpec ReadSpec() {
        TSpec spec;
        for (;; m_format.remove_prefix(1)) {
            const char16_t flag = Peek();
            if (flag == ' ' || flag == '+') {
                spec.sign = flag;
            } else if (flag == '0') {
                spec.zeros = true;
            } else if (flag != '#' && flag != '-') {
                // '#' and '-' are accepted without effect. Zeros are flags up to the first other
                // digit, so "08" means padding with zeros to width 8.
                break;
            }
        }
        spec.width = ReadNumber();
        if (Skip(u".")) spec.precision = ReadNumber();
        for (;;) {
            // The longer names come first: "ll" read as two single l would end at 32 bits, and
            // "hh" at 16. When several sizes follow each other, the last one counts.
            if (Skip(u"I64") || Skip(u"ll")) {
                spec.bits = 64;
            } else if (Skip(u"I32") || Skip(u"l")) {
                spec.bits = 32;
            } else if (Skip(u"hh")) {
                spec.bits = 8;
            } else if (Skip(u"h")) {
                spec.bits = 16;
            } else if (!Skip(u"F") && !Skip(u"L") && !Skip(u"N")) {
                return spec;
            }
        }
    }

    void Convert(char16_t conversion, const TSpec& spec) {
        switch (conversion) {
            case 'c':
            case 'C':
                return m_output.Put(static_cast<char16_t>(NextArg().AsInteger()));
            case 's':
                return m_output.Put(NextArg().AsText());
            case 'd':
            case 'i':
                return PutSigned(NextArg().AsInteger(), spec);
            case 'u':
            case 'o':
                return PutDigits(Narrow(NextArg().AsInteger(), spec.bits), 10, u"0123456789", 0, spec);
            case 'x':
                return PutDigits(Narrow(NextArg().AsInteger(), spec.bits), 16, u"0123456789abcdef", 0, spec);
            case 'X':
                return PutDigits(Narrow(NextArg().AsInteger(), spec.bits), 16, u"0123456789ABCDEF", 0, spec);
            case 'p':
                // A pointer keeps its full size, and a width matters only together with the zero
                // flag.
                return PutDigits(reinterpret_cast<uintptr_t>(NextArg().AsPointer()), 16, u"0123456789ABCDEF", 0,
                                 spec.zeros ? spec : TSpec());
            case 'f':
                return PutDouble(NextArg().AsDouble(), spec.precision);
            case 'e':
            case 'g':
            case 'G':
            case 'n':
                // The argument is used up all the same, so that the conversions behind it get
                // their own.
                NextArg();  // known, but not written
        }
    }

    static uint64_t Narrow(int64_t value, uint32_t bits) {
        // The shift binds tighter than the '&', so it makes the mask: with 8 bits -1 becomes 0xFF,
        // with 32 bits 0xFFFFFFFF.
        return static_cast<uint64_t>(value) & ~uint64_t(0) >> (64 - bits);
    }

    void PutSigned(int64_t value, const TSpec& spec) {
        const uint32_t unused = 64 - spec.bits;
        // Moves the sign bit of the narrow number to the top and back again, which spreads it: 200
        // taken as 8 bits becomes -56.
        value = static_cast<int64_t>(static_cast<uint64_t>(value) << unused) >> unused;
        // Subtracts without sign, because the smallest 64-bit number has no positive counterpart.
        const uint64_t magnitude = value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
        PutDigits(magnitude, 10, u"0123456789", value < 0 ? u'-' : spec.sign, spec);
    }

    // The sign counts toward the width; it stands before padding zeros and behind padding blanks.
    void PutDigits(uint64_t value, uint32_t base, const char16_t* digits, char16_t sign, const TSpec& spec) {
        char16_t text[20];  // a 64-bit number in decimal
        char16_t* at = std::end(text);
        // Fills from the back, as the lowest digit comes first, and runs once even for 0 to write
        // "0".
        do {
            *--at = digits[value % base];
            value /= base;
        } while (value);
        // For 42 with "%+05d" the length is 3 and the padding 2, which gives "+0042"; with "%+5d"
        // the blanks come first and give "  +42".
        const uint32_t length = static_cast<uint32_t>(std::end(text) - at) + (sign ? 1 : 0);
        const uint32_t padding = spec.width > length ? spec.width - length : 0;
        if (!spec.zeros) m_output.Fill(u' ', padding);
        if (sign) m_output.Put(sign);
        if (spec.zeros) m_output.Fill(u'0', padding);
        m_output.Put({at, std::end(text)});
    }

    void PutDouble(double value, uint32_t precision) {
        constexpr uint32_t kMostDigits = 15;  // a double knows no more
        // The second test holds for NaN, which is written like zero. Without a precision zero is a
        // plain "0", while other values get two digits.
        if (value == 0 || value != value) {
            m_output.Put(u'0');
            if (precision) m_output.Put(m_separator);
            return m_output.Fill(u'0', precision);
        }
        if (precision == 0) precision = 2;
        if (value < 0) m_output.Put(u'-');
        value = std::fabs(value);
        uint64_t whole = z48Saturate<uint64_t>(value);
        // With at most 15 digits scale stays exact in a double; the places beyond are filled with
        // zeros at the end.
        const uint32_t digits = std::min(precision, kMostDigits);
        uint64_t scale = 1;
        for (uint32_t i = 0; i < digits; ++i) scale *= 10;
        // Beyond 2^53 there is no fraction.
        uint64_t fraction =
            value < 0x1p53 ? z48Round<uint64_t>((value - static_cast<double>(whole)) * static_cast<double>(scale)) : 0;
        // Rounding can reach a whole: 1.999 with two digits gives a fraction of 100, which becomes
        // 0 and carries over to "2.00".
        if (fraction >= scale) {
            fraction -= scale;
            ++whole;
        }
        PutDigits(whole, 10, u"0123456789", 0, {});
        m_output.Put(m_separator);
        // The zeros in front matter: the fraction of 1.05 is 5 and has to appear as "05".
        PutDigits(fraction, 10, u"0123456789", 0, {.zeros = true, .width = digits});
        m_output.Fill(u'0', precision - digits);
    }

    COutput& m_output;
    std::u16string_view m_format;
    std::span<const z48PFormatArg> m_args;
    char16_t m_separator;
};

// The length of the placeholder that the text starts with, or 0: '%', digits and a point, a size, the conversion.
size_t PlaceholderLength(std::u16string_view text) {
    // For "%5.2f" size and conversion are both 4 and the length is 5; for "%ld" they are 1 and 2,
    // and it is 3. Flags and stars are not part of these placeholders. When the text ends too
    // early both searches give npos.
    const size_t size = text.find_first_not_of(u"0123456789.", 1);
    const size_t conversion = text.find_first_not_of(u"hl", size);
    if (conversion == text.npos || std::u16string_view(u"sSdiuxXcf").find(text[conversion]) == text.npos) return 0;
    return conversion + 1;
}

z48PFormatArg::EKind ArgumentOf(char16_t conversion) {
    if (conversion == 's' || conversion == 'S') return z48PFormatArg::EKind::Text;
    return conversion == 'f' ? z48PFormatArg::EKind::Double : z48PFormatArg::EKind::Integer;
}

}  // namespace

uint32_t z48vsnwprintf(char16_t* to, uint32_t size, z48PWTextRef format, std::span<const z48PFormatArg> args,
                       char16_t decimalSeparator) {
    COutput output(to, size);
    CFormatter(output, format.View(), args, decimalSeparator).Run();
    return output.Finish(size);
}

// Fills a text that is meant for people, where a stray '%' may occur. The result is assembled in a
// string of its own, so text and args may point into the old one until the end.
bool z48FillPlaceholdersV(z48PWStringBase& result, z48PWTextRef text, std::span<const z48PFormatArg> args) {
    z48PWString filled;
    std::u16string_view rest = text.View();
    while (!rest.empty()) {
        const size_t plain = std::min(rest.find(u'%'), rest.size());
        filled.Append(rest.substr(0, plain));
        rest.remove_prefix(plain);
        if (rest.empty()) break;

        const size_t length = PlaceholderLength(rest);
        if (length == 0) {
            // "%%" becomes one '%', and a '%' that starts no placeholder stays, as in "50% off".
            filled.AppendChar(u'%');
            rest.remove_prefix(rest.starts_with(u"%%") ? 2 : 1);
            continue;
        }
        // A placeholder without an argument vanishes. One whose argument has the wrong kind
        // vanishes too but uses it up, so the later ones stay in step.
        if (!args.empty()) {
            const z48PFormatArg& arg = args.front();
            const z48PFormatArg::EKind wanted = ArgumentOf(rest[length - 1]);
            if (arg.GetKind() == wanted && wanted == z48PFormatArg::EKind::Text) {
                filled.Append(arg.AsText());
            } else if (arg.GetKind() == wanted) {
                // At most 63 units come out; z48vsnwprintf cuts the rest and closes the text with
                // a zero.
                char16_t number[64];  // whatever width the text asks for
                z48vsnwprintf(number, std::size(number), rest.substr(0, length), {&arg, 1});
                filled.Append(number);
            }
            args = args.subspan(1);
        }
        rest.remove_prefix(length);
    }
    result = filled;
    return !result.IsEmpty();
}
