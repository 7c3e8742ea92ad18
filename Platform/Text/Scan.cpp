/*
 * Walks a text and a format side by side and stores the fields it finds through a list of typed
 * outputs. Run in CScanner takes the format from the front; at a conversion, ReadConversion sets
 * the width, the letter and the drop flag, then ReadField measures the field, cuts it off the text
 * and hands it to Store. Views and outputs shrink as they are used, so a scanner serves for one
 * run. A mismatch or an unsuitable output ends the scan, and fields stored before it keep their
 * values.
 */
#include "Platform/Text/Scan.h"

#include <algorithm>
#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StringBase.h"

namespace {

template <class Char>
bool IsBlank(Char unit) {
    return unit == ' ' || unit == '\t' || unit == '\n';
}

// How many units at the start pass the test, at most limit.
template <class Char, class Test>
size_t Span(std::basic_string_view<Char> text, size_t limit, Test passes) {
    text = text.substr(0, limit);
    return static_cast<size_t>(std::find_if_not(text.begin(), text.end(), passes) - text.begin());
}

// Measures without converting. The sign counts towards the limit: "-12" with a limit of 2 gives 2,
// and a lone sign gives 1.
template <class Char>
size_t SpanNumber(std::basic_string_view<Char> text, size_t limit, bool allowPoint) {
    text = text.substr(0, limit);
    const size_t sign = text.starts_with(Char('+')) || text.starts_with(Char('-')) ? 1 : 0;
    return sign + Span(text.substr(sign), text.npos, [&](Char unit) {
               // The first point clears allowPoint, so "1.2.3" ends after "1.2". The capture is by
               // reference because the algorithm may copy the test, and the copies must share the
               // flag.
               return z48IsDigit(unit) || (unit == '.' && std::exchange(allowPoint, false));
           });
}

bool IsOneOf(char conversion, std::string_view conversions) {
    return conversions.find(conversion) != conversions.npos;
}

template <class Char>
class CScanner {
public:
    using TView = std::basic_string_view<Char>;

    CScanner(TView text, TView format, std::span<const z48PScanArg<Char>> outputs)
        : m_text(text), m_format(format), m_outputs(outputs) {}

    int32_t Run() {
        // Ends as soon as either side runs out, so a %p behind the last unit of the text stores
        // nothing.
        while (!m_format.empty() && !m_text.empty()) {
            const Char unit = m_format[0];
            if (IsBlank(unit)) {
                m_format.remove_prefix(1);
                m_text.remove_prefix(Span(m_text, TView::npos, IsBlank<Char>));
            } else if (unit == '%' && ReadConversion()) {
                if (!ReadField()) break;
            } else {
                if (unit != m_text[0]) break;
                // "%%" arrives here because '%' is no conversion letter: two units of the format
                // then stand for one in the text.
                const bool isDoubled = unit == '%' && m_format.substr(1).starts_with(unit);
                m_format.remove_prefix(isDoubled ? 2 : 1);
                m_text.remove_prefix(1);
            }
        }
        return m_stored;
    }

private:
    // Moves behind the conversion at the start of the format. False when the '%' begins none.
    bool ReadConversion() {
        // Works on a copy, so that after a failure m_format still starts at the '%' and Run can
        // compare it as a plain unit.
        TView rest = m_format.substr(1);
        m_isDropped = rest.starts_with(Char('*'));
        if (m_isDropped) rest.remove_prefix(1);
        const size_t digits = Span(rest, TView::npos, z48IsDigit<Char>);
        // Without digits the width is npos, which Span and SpanNumber take as no limit.
        m_width = digits ? static_cast<size_t>(z48ParseInteger(rest.substr(0, digits))) : TView::npos;
        rest.remove_prefix(digits);
        rest.remove_prefix(Span(rest, TView::npos, [](Char unit) { return unit == 'h' || unit == 'l'; }));
        // The bound is tested before the cast, which would otherwise turn the wide unit 0x0164
        // into 'd'.
        if (rest.empty() || rest[0] >= 0x80 || !IsOneOf(static_cast<char>(rest[0]), "CEGScdefgiopsux")) return false;
        m_conversion = static_cast<char>(rest[0]);
        m_format = rest.substr(1);
        return true;
    }

    // False ends the scan.
    bool ReadField() {
        constexpr size_t kMaxWidth = 9999;
        constexpr size_t kMaxNumber = 99;
        if (m_width != TView::npos && !Z48_ASSERT_AS(m_width <= kMaxWidth, "nCount < KWIDTH_DIGIT")) return false;

        size_t length = 0;
        if (IsOneOf(m_conversion, "cC")) {
            // One unit whatever the width; Run enters with a text that is not empty.
            length = 1;
        } else if (IsOneOf(m_conversion, "sS")) {
            length = Span(m_text, m_width, [](Char unit) { return !IsBlank(unit); });
        } else if (m_conversion != 'p') {
            // Leading blanks are not passed over: " 12" under "%d" measures 0 and ends the scan,
            // so the format needs a blank before the conversion.
            length = m_conversion == 'x' ? Span(m_text, m_width, [](Char unit) { return z48HexDigit(unit) >= 0; })
                                         : SpanNumber(m_text, m_width, IsOneOf(m_conversion, "eEfgG"));
            if (!Z48_ASSERT_AS(length <= kMaxNumber, "nDigitsNo < KMAX_DIGIT_NO")) return false;
        }
        if (length == 0 && m_conversion != 'p') return false;

        const TView field = m_text.substr(0, length);
        m_text.remove_prefix(length);
        // A dropped field moves the text on but uses no output and is not counted: "%*d %d" over
        // "7 8" stores 8 and answers 1.
        if (m_isDropped) return true;
        if (m_outputs.empty() || !m_outputs.front().Store(m_conversion, field)) return false;
        m_outputs = m_outputs.subspan(1);
        ++m_stored;
        return true;
    }

    TView m_text;
    TView m_format;
    std::span<const z48PScanArg<Char>> m_outputs;
    int32_t m_stored = 0;

    // The conversion under way.
    char m_conversion = 0;
    size_t m_width = 0;
    bool m_isDropped = false;
};

}  // namespace

// The constructor chose m_kind from the pointer's type, so the casts back from void* suit the
// object behind it. The letter is tested before anything is written, so an unsuitable conversion
// leaves the output as it was.
template <class Char>
bool z48PScanArg<Char>::Store(char conversion, std::basic_string_view<Char> field) const {
    switch (m_kind) {
        case EKind::None:
            return false;
        case EKind::Integer:
            // Serves int32_t and uint32_t outputs alike. Decimal fields are read in 64 bits and
            // keep the low 32: "4294967297" stores 1.
            if (!IsOneOf(conversion, "dioux")) return false;
            *static_cast<uint32_t*>(m_to) =
                conversion == 'x' ? z48ParseHex(field) : static_cast<uint32_t>(z48ParseInteger(field));
            return true;
        case EKind::Float:
            if (!IsOneOf(conversion, "eEfgG")) return false;
            *static_cast<float*>(m_to) = static_cast<float>(z48ParseDouble(field));
            return true;
        case EKind::Double:
            if (!IsOneOf(conversion, "eEfgG")) return false;
            *static_cast<double*>(m_to) = z48ParseDouble(field);
            return true;
        case EKind::Unit:
            if (!IsOneOf(conversion, "cC")) return false;
            *static_cast<Char*>(m_to) = field[0];
            return true;
        case EKind::Text:
            return IsOneOf(conversion, "sS") && static_cast<z48PStringBase<Char>*>(m_to)->Assign(field);
        case EKind::Place:
            // The field is empty, but its data pointer marks the place in the scanned text and
            // holds only as long as that text does.
            if (conversion != 'p') return false;
            *static_cast<const Char**>(m_to) = field.data();
            return true;
    }
    return false;
}

template class z48PScanArg<char16_t>;
template class z48PScanArg<char>;

int32_t z48vswscanf(z48PWTextRef text, z48PWTextRef format, std::span<const z48PScanArg<char16_t>> outputs) {
    return CScanner<char16_t>(text.View(), format.View(), outputs).Run();
}

int32_t z48vsscanf(z48PATextRef text, z48PATextRef format, std::span<const z48PScanArg<char>> outputs) {
    return CScanner<char>(text.View(), format.View(), outputs).Run();
}

uint32_t StrOps::NumberSpan(z48PWTextRef text, int32_t width, bool allowPoint) {
    const size_t limit = width < 0 ? std::u16string_view::npos : static_cast<size_t>(width);
    return static_cast<uint32_t>(SpanNumber(text.View(), limit, allowPoint));
}
