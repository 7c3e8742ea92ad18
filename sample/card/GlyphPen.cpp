/*
 * Turns short descriptions of glyphs and letters into shapes on an IconSketch. Draw cuts a glyph's
 * text at the semicolons, and DrawShape parses a piece and draws it, or goes back to Draw with an
 * inner pen for a glyph used within another. Texts and path shapes end in DrawPath, which moves
 * the coordinates to their place. SetStyle has to come before the shape it is meant for. The two
 * tables are read at their first use and kept.
 */
#include "sample/card/GlyphPen.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <map>
#include <sstream>

#include "sample/SampleTables.h"

namespace {

constexpr float kSquare = 32;
constexpr float kLetterHeight = 14;
constexpr float kLetterGap = 3.6f;

struct TLetter {
    float width;
    std::string path;
};

const std::string* FindGlyph(const std::string& name) {
    static const std::map<std::string, std::string> kGlyphs = [] {
        std::map<std::string, std::string> glyphs;
        for (const auto& row : ReadSampleTable("card/glyphs.tsv")) glyphs[row.at(0)] = row.at(1);
        return glyphs;
    }();
    const auto found = kGlyphs.find(name);
    return found == kGlyphs.end() ? nullptr : &found->second;
}

const TLetter& GetLetter(char letter) {
    static const std::map<char, TLetter> kLetters = [] {
        std::map<char, TLetter> letters;
        for (const auto& row : ReadSampleTable("card/letters.tsv")) {
            letters[row.at(0)[0]] = {std::stof(row.at(1)), row.at(2)};
        }
        return letters;
    }();
    // A character without a row in the table throws.
    return kLetters.at(letter);
}

struct TShape {
    char kind = 0;       // its letter
    bool isCut = false;  // out of what is under it
    std::string word;
    std::array<float, 5> numbers{};
    std::string path;
};

TShape ParseShape(const std::string& text) {
    std::istringstream fields(text);
    char letter;
    fields >> letter;
    TShape shape;
    shape.kind = letter == 'X' ? '*' : static_cast<char>(std::tolower(letter));
    // A capital marks a cut: "C16 16 4" is a circle of radius 4 in the ground colour. The star's
    // sign has no capital, so X stands for its cut.
    shape.isCut = std::isupper(letter) != 0;
    if (std::string_view("=gmt").find(shape.kind) != std::string_view::npos) fields >> shape.word;
    for (float& number : shape.numbers) {
        // A letter ends the numbers and begins the path: in "s3 M4 4 L28 28" the 3 is the one
        // number, and those not given stay 0.
        if (!(fields >> std::ws) || std::isalpha(fields.peek()) || !(fields >> number)) break;
    }
    fields.clear();
    std::getline(fields, shape.path);
    return shape;
}

// The points of a star, the first one on top.
std::vector<IconSketch::TPoint> GetStar(float x, float y, float radius) {
    std::vector<IconSketch::TPoint> points;
    for (int i = 0; i < 10; ++i) {
        // Steps of 36 degrees, with the odd points at 0.4 of the radius. As y grows downwards, the
        // cosine is taken off.
        const float angle = static_cast<float>(i) * 0.62831853f;
        const float reach = i % 2 ? radius * 0.4f : radius;
        points.push_back({x + std::sin(angle) * reach, y - std::cos(angle) * reach});
    }
    return points;
}

}  // namespace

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
    if (!glyph) return Write(name, kSquare / 2, kSquare / 2, name.size() > 2 ? 13 : 20, 3.4f);
    // A colour set by a "=" shape lasts until the end of this glyph.
    const uint32_t ink = m_ink;
    std::istringstream shapes(*glyph);
    for (std::string shape; std::getline(shapes, shape, ';');) DrawShape(shape);
    m_ink = ink;
}

GlyphPen GlyphPen::GetInner(float x, float y, float scaleX, float scaleY) const {
    GlyphPen pen(*this);
    pen.m_x = X(x);
    pen.m_y = Y(y);
    pen.m_scaleX *= scaleX;
    pen.m_scaleY *= scaleY;
    return pen;
}

void GlyphPen::DrawShape(const std::string& text) {
    const TShape shape = ParseShape(text);
    const auto& v = shape.numbers;
    const float scale = std::abs(m_scaleX);
    // The margin under a glyph is a silhouette in one ink, so cuts are left out here and changes
    // of ink below.
    if (shape.isCut && m_spread > 0) return;
    const uint32_t color = shape.isCut ? m_ground : m_ink;
    switch (shape.kind) {
        case '=':
            if (m_spread == 0) m_ink = static_cast<uint32_t>(std::stoul(shape.word, nullptr, 16));
            return;
        case 'f':
        case 's':
            return DrawPath(shape.path, v[0], color);
        case 'c':
            SetStyle(color, 0);
            m_sketch.Circle(X(v[0]), Y(v[1]), v[2] * scale);
            return;
        case 'o':
            SetStyle(color, v[0]);
            m_sketch.Circle(X(v[1]), Y(v[2]), v[3] * scale);
            return;
        case 'r':
            SetStyle(color, 0);
            // A mirrored pen swaps the sides: with x 4 and width 10 they land on 28 and 18, and
            // the smaller one is the left edge.
            m_sketch.RoundRect(std::min(X(v[0]), X(v[0] + v[2])), Y(v[1]), v[2] * scale, v[3] * scale, v[4] * scale);
            return;
        case '*':
            SetStyle(color, 0);
            m_sketch.Polygon(GetStar(X(v[0]), Y(v[1]), v[2] * scale));
            return;
        case 't': {
            GlyphPen pen(*this);
            pen.m_ink = color;
            return pen.Write(shape.word, v[0], v[1], v[2], v[3]);
        }
        case 'g':
            return GetInner(v[0], v[1], v[2], v[2]).Draw(shape.word);
        case 'm':
            // The origin goes to the right edge and x runs backwards, so that 4 lands on 28.
            return GetInner(kSquare, 0, -1, 1).Draw(shape.word);
        default:
            throw std::invalid_argument("no shape: " + text);
    }
}

void GlyphPen::Write(std::string_view text, float x, float y, float height, float lineWidth) {
    const float scale = height / kLetterHeight;
    // There is one gap less than letters: two of width 8 make 8 + 3.6 + 8 = 19.6.
    float width = -kLetterGap;
    for (const char letter : text) width += GetLetter(letter).width + kLetterGap;
    // Texts are never written from right to left.
    GlyphPen pen = GetInner(x, y - height / 2, m_scaleX < 0 ? -scale : scale, scale);
    pen.m_x -= width * pen.m_scaleX / 2;
    for (const char letter : text) {
        // SetStyle multiplies by the pen's scale, which contains this one. The division keeps the
        // line as wide as the caller asked.
        pen.DrawPath(GetLetter(letter).path, lineWidth / scale, m_ink);
        pen.m_x += (GetLetter(letter).width + kLetterGap) * pen.m_scaleX;
    }
}

void GlyphPen::DrawPath(std::string_view path, float lineWidth, uint32_t color) {
    std::ostringstream placed;
    std::istringstream fields{std::string(path)};
    bool isX = true;
    char command = 0;
    while (fields >> std::ws, !fields.eof()) {
        if (std::isalpha(fields.peek())) {
            fields >> command;
            placed << ' ' << command << ' ';
            // Numbers alternate between x and y, except that H takes x alone and V takes y alone.
            // Paths therefore need absolute commands made of points, without arcs.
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
    // The margin counts on both sides: a line of 3 at scale 1.5 with a margin of 2.2 becomes 8.9
    // wide. A filled shape gets a stroke of 4.4, half of which lies outside it.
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
