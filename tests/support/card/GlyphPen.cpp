/*
 * Draws glyphs and short texts onto a sketch from two tables that are read on first use. Draw
 * looks up a glyph and hands its shapes, parted by semicolons, to DrawShape, which may come back
 * to Draw for a glyph within a glyph or go to Write for letters. Outlines and letters end in
 * DrawPath, which moves their numbers to the pen's place. Nested drawing works on a copy of the
 * pen, so the caller's place, scale and ink stay as they were.
 */
#include "tests/support/card/GlyphPen.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <fstream>
#include <map>
#include <sstream>

namespace {

constexpr float kSquare = 32;
// The height of a letter in the units of its table; Write scales from it to the height that is
// asked for.
constexpr float kLetterHeight = 14;
constexpr float kLetterGap = 3.6f;

struct TLetter {
    float width;
    std::string path;
};

const std::string* FindGlyph(const std::string& name) {
    static const std::map<std::string, std::string> kGlyphs = [] {
        std::map<std::string, std::string> glyphs;
        for (const auto& row : ReadCardTable("glyphs.tsv")) glyphs[row.at(0)] = row.at(1);
        return glyphs;
    }();
    const auto found = kGlyphs.find(name);
    // Null makes Draw write the name as text instead.
    return found == kGlyphs.end() ? nullptr : &found->second;
}

const TLetter& GetLetter(char letter) {
    static const std::map<char, TLetter> kLetters = [] {
        std::map<char, TLetter> letters;
        for (const auto& row : ReadCardTable("letters.tsv")) letters[row.at(0)[0]] = {std::stof(row.at(1)), row.at(2)};
        return letters;
    }();
    // Throws for a character that has no row in the table.
    return kLetters.at(letter);
}

// The points of a star, the first one on top.
std::vector<IconSketch::TPoint> GetStar(float x, float y, float radius) {
    std::vector<IconSketch::TPoint> points;
    for (int i = 0; i < 10; ++i) {
        const float angle = static_cast<float>(i) * 0.62831853f;
        // Ten points, 36 degrees apart, lie in turn on the radius and at 0.4 of it. With radius 10
        // around 0, 0 the first is 0, -10 and the second about 2.35, -3.24.
        const float reach = i % 2 ? radius * 0.4f : radius;
        points.push_back({x + std::sin(angle) * reach, y - std::cos(angle) * reach});
    }
    return points;
}

}  // namespace

// A table that cannot be opened gives no rows rather than an error. Empty fields between tabs are
// kept, but one after the last tab is not.
std::vector<std::vector<std::string>> ReadCardTable(const std::string& name) {
    std::ifstream table(CARD_SOURCES "/" + name);
    std::vector<std::vector<std::string>> rows;
    for (std::string line; std::getline(table, line);) {
        if (line.empty() || line[0] == '#') continue;
        std::istringstream fields(line);
        std::vector<std::string>& row = rows.emplace_back();
        for (std::string field; std::getline(fields, field, '\t');) row.push_back(field);
    }
    return rows;
}

GlyphPen& GlyphPen::Place(float x, float y, float scale) {
    m_x = x;
    m_y = y;
    m_scaleX = m_scaleY = scale;
    return *this;
}

GlyphPen& GlyphPen::Spread(float margin) {
    m_spread = margin;
    return *this;
}

void GlyphPen::Draw(const std::string& name) {
    const std::string* glyph = FindGlyph(name);
    // A name without a glyph is written in the middle of the square, smaller from three characters
    // on.
    if (!glyph) return Write(name, kSquare / 2, kSquare / 2, name.size() > 2 ? 13 : 20, 3.4f);
    // Shapes may change the ink for those after them, so it is put back for the next glyph.
    const uint32_t ink = m_ink;
    std::istringstream shapes(*glyph);
    for (std::string shape; std::getline(shapes, shape, ';');) DrawShape(shape);
    m_ink = ink;
}

void GlyphPen::DrawShape(const std::string& shape) {
    std::istringstream fields(shape);
    char kind;
    fields >> kind;
    if (kind == '=') {
        fields >> std::hex;
        uint32_t color;
        fields >> color;
        // With a margin the ink stays, so that the whole widened glyph has one colour.
        if (m_spread == 0) m_ink = color;
        return;
    }
    const bool isCut = std::isupper(kind);
    // A capital letter cuts its shape out by painting it in the ground colour. With a margin it is
    // left out, which keeps the widened glyph solid.
    if (isCut && m_spread > 0) return;
    const uint32_t color = isCut ? m_ground : m_ink;

    std::string text;
    // These kinds have a name or text before their numbers, as in "t A 16 16 20 3", so it must be
    // read first.
    if (std::string_view("gmtT").find(kind) != std::string_view::npos) fields >> text;
    float v[5] = {};
    const auto read = [&](int count) {
        for (int i = 0; i < count; ++i) fields >> v[i];
    };
    const auto getPath = [&] {
        std::string path;
        std::getline(fields, path);
        return path;
    };
    // The horizontal scale is negative in a mirrored pen, but sizes must not be.
    const float scale = std::abs(m_scaleX);
    switch (std::tolower(kind)) {
        case 'f':
            return DrawPath(getPath(), 0, color);
        case 's':
            read(1);
            return DrawPath(getPath(), v[0], color);
        case 'c':
            read(3);
            SetStyle(color, 0);
            m_sketch.Circle(X(v[0]), Y(v[1]), v[2] * scale);
            return;
        case 'o':
            read(4);
            SetStyle(color, v[0]);
            m_sketch.Circle(X(v[1]), Y(v[2]), v[3] * scale);
            return;
        case 'r':
            read(5);
            SetStyle(color, 0);
            // In a mirrored pen the edge at v[0] comes out on the right, so the smaller of the two
            // is the left one.
            m_sketch.RoundRect(std::min(X(v[0]), X(v[0] + v[2])), Y(v[1]), v[2] * scale, v[3] * scale, v[4] * scale);
            return;
        case '*':
        // An asterisk has no capital, so x does the same and X cuts a star out.
        case 'x':
            read(3);
            SetStyle(color, 0);
            m_sketch.Polygon(GetStar(X(v[0]), Y(v[1]), v[2] * scale));
            return;
        case 't': {
            read(4);
            GlyphPen pen(*this);
            pen.m_ink = color;
            return pen.Write(text, v[0], v[1], v[2], v[3]);
        }
        case 'g': {
            read(3);
            GlyphPen pen(*this);
            pen.m_x = X(v[0]);
            pen.m_y = Y(v[1]);
            // Scales multiply: a glyph at 0.5 within another at 0.5 is drawn at a quarter.
            pen.m_scaleX *= v[2];
            pen.m_scaleY *= v[2];
            return pen.Draw(text);
        }
        case 'm': {
            GlyphPen pen(*this);
            pen.m_x = X(kSquare);
            // Starting at the right edge and running backwards mirrors the glyph within the same
            // square. A mirrored glyph in a mirrored one is the right way round again.
            pen.m_scaleX = -m_scaleX;
            return pen.Draw(text);
        }
        default:
            throw std::invalid_argument("no shape: " + shape);
    }
}

void GlyphPen::Write(std::string_view text, float x, float y, float height, float lineWidth) {
    const float scale = height / kLetterHeight;
    // The loop adds a gap for each letter, one too many. Letters 8 and 10 wide give -3.6 + 11.6 +
    // 13.6 = 21.6, which is both widths and one gap.
    float width = -kLetterGap;
    for (const char letter : text) width += GetLetter(letter).width + kLetterGap;
    GlyphPen pen(*this);
    pen.m_scaleX = std::abs(m_scaleX) * scale;  // texts are never written from right to left
    pen.m_scaleY *= scale;
    pen.m_x = X(x) - width * pen.m_scaleX / 2;
    pen.m_y = Y(y - height / 2);
    for (const char letter : text) {
        // SetStyle multiplies the line width by the pen's scale, which now holds the letter scale
        // too. Dividing by that first keeps lines equally thick at any letter height.
        pen.DrawPath(GetLetter(letter).path, lineWidth / scale, m_ink);
        pen.m_x += (GetLetter(letter).width + kLetterGap) * pen.m_scaleX;
    }
}

// Numbers are taken as x and y in turn, except that H is followed by x only and V by y only. Each
// of them is moved as a place, so a path must use absolute coordinates and no arcs.
void GlyphPen::DrawPath(std::string_view path, float lineWidth, uint32_t color) {
    std::ostringstream placed;
    std::istringstream fields{std::string(path)};
    bool isX = true;
    char command = 0;
    while (fields >> std::ws, !fields.eof()) {
        if (std::isalpha(fields.peek())) {
            fields >> command;
            placed << ' ' << command << ' ';
            isX = command != 'V';
            continue;
        }
        float number;
        if (!(fields >> number)) throw std::invalid_argument("no path: " + std::string(path));
        placed << (isX ? X(number) : Y(number)) << ' ';
        if (command != 'H' && command != 'V') isX = !isX;
    }
    SetStyle(color, lineWidth);
    m_sketch.Path(placed.str());
}

void GlyphPen::SetStyle(uint32_t color, float lineWidth) {
    // A stroke lies half on each side of its outline, so the margin counts twice. A line of 2 at
    // scale 1.5 with margin 1 becomes 5 wide; a filled shape gets a stroke of 2 and grows by 1 all
    // round.
    const float width = lineWidth * std::abs(m_scaleX) + 2 * m_spread;
    if (lineWidth > 0) {
        m_sketch.NoFill();
    } else {
        m_sketch.Fill(color);
    }
    m_sketch.Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round);
    if (width > 0) {
        m_sketch.Stroke(color, width);
    } else {
        m_sketch.NoStroke();
    }
}
