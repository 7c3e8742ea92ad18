/*
 * Draws the numbered icons of the sample from rows that name a style, a colour and some words.
 * DrawSampleIcon runs DrawAll at its first call and answers from that result afterwards. For an
 * id, DrawAll turns a word into a TIcon and hands it to the function that kStyles has for the row;
 * flags go through DrawFlag and FlagPen instead. Fill, stroke and line ends stay set on a sketch
 * from one shape to the next, so the order of calls matters, and later shapes cover earlier ones.
 */
#include "sample/card/IconDrawings.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "sample/SampleTables.h"
#include "sample/card/GlyphPen.h"

namespace {

// The fixed coordinates in the drawings count on this side, so it cannot be changed alone.
constexpr float kSide = 48;
constexpr uint32_t kWhite = 0xFFFFFF;
constexpr uint32_t kDark = 0x202830;
constexpr uint32_t kRed = 0xD02020;

// One icon as its row has it.
struct TIcon {
    int32_t place;         // in its row
    uint32_t color;        // its own, or that of the row
    std::string glyph;     // or another word
    std::string addition;  // a text in the corner
};

uint32_t Mix(uint32_t a, uint32_t b, float share) {
    uint32_t mixed = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const auto from = static_cast<float>(a >> shift & 0xFF);
        const auto to = static_cast<float>(b >> shift & 0xFF);
        // Works on one channel at a time. A quarter of the way from black to white gives 63.75,
        // cut to 63, in all three: 0x3F3F3F. The share has to lie between 0 and 1, or a channel
        // would spill into the next.
        mixed |= static_cast<uint32_t>(from + (to - from) * share) << shift;
    }
    return mixed;
}

bool IsLight(uint32_t color) {
    // Green counts twice, so the sum reaches at most 1020 and the limit is 640. 0xFFCD00 makes 665
    // and is light; 0xD02020 makes 304 and is dark.
    return (color >> 16 & 0xFF) + (color >> 8 & 0xFF) * 2 + (color & 0xFF) > 0x280;
}

// Lighter on top.
void FillShaded(IconSketch& sketch, uint32_t color) {
    sketch.Fill(sketch.Linear(0, 2, 0, kSide - 2, {{0, Mix(color, kWhite, 0.25f)}, {1, color}}));
}

void DrawGlyph(IconSketch& sketch, const std::string& glyph, uint32_t ink, uint32_t ground, float side) {
    // Centres the glyph, whose own square is 32 wide: a side of 32 gives a margin of 8 and a scale
    // of 1.
    const float margin = (kSide - side) / 2;
    GlyphPen(sketch, ink, ground).Place(margin, margin, side / 32).Draw(glyph);
}

// Set off from whatever is under it.
void DrawOutlined(IconSketch& sketch, const std::string& glyph, uint32_t ink, uint32_t outline, float side) {
    const float margin = (kSide - side) / 2;
    // The widened silhouette goes first, so that 2.2 units of it look out around the glyph drawn
    // over it.
    GlyphPen(sketch, outline, outline).Place(margin, margin, side / 32).Spread(2.2f).Draw(glyph);
    DrawGlyph(sketch, glyph, ink, outline, side);
}

void DrawBadge(IconSketch& sketch, const TIcon& icon) {
    FillShaded(sketch, icon.color);
    sketch.Stroke(kWhite, 2).RoundRect(2, 2, 44, 44, 9);
    DrawGlyph(sketch, icon.glyph, kWhite, icon.color, 32);
}

void DrawRound(IconSketch& sketch, const TIcon& icon) {
    FillShaded(sketch, icon.color);
    sketch.Stroke(kWhite, 2).Circle(24, 24, 22);
    // The square of 27 has a diagonal of 38.2, which fits into the 42 that the ring leaves free.
    DrawGlyph(sketch, icon.glyph, kWhite, icon.color, 27);
}

void DrawPlain(IconSketch& sketch, const TIcon& icon) {
    DrawOutlined(sketch, icon.glyph, icon.color, kWhite, 38);
}

// ---- Markers of places

void DrawPin(IconSketch& sketch, const TIcon& icon) {
    FillShaded(sketch, icon.color);
    sketch.Stroke(kWhite, 1.6f).Path("M24 47 C21 38 7 31 7 18 C7 8 15 1 24 1 C33 1 41 8 41 18 C41 31 27 38 24 47 Z");
    // The glyph is 21 units wide here, which puts its middle near 24, 18, in the head of the pin.
    GlyphPen(sketch, kWhite, icon.color).Place(13.5f, 7.5f, 0.66f).Draw(icon.glyph);
}

void DrawPosition(IconSketch& sketch, const TIcon& icon) {
    FillShaded(sketch, icon.color);
    sketch.Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round).Stroke(kWhite, 3);
    sketch.Path("M24 3 L43 44 L24 35 L5 44 Z");
}

// A quarter: the engine mirrors it.
void DrawHalo(IconSketch& sketch, const TIcon& icon) {
    // The centre is the lower right corner, so the upper left quarter of the circle is what falls
    // into the icon.
    sketch.Fill(icon.color, 0.35f).Stroke(icon.color, 1.5f, 0.8f).Circle(48, 48, 46);
}

// The lower left corner stands on the place.
void DrawWaypoint(IconSketch& sketch, const TIcon& icon) {
    sketch.Move(icon.glyph == "finish" ? -5 : -8, 1);
    if (icon.glyph != "finish") return DrawOutlined(sketch, icon.glyph, icon.color, kWhite, 40);
    sketch.Fill(kWhite).Stroke(kDark, 1.5f).Rect(10, 4, 34, 22);
    sketch.Fill(kDark).NoStroke();
    for (int i = 0; i < 24; ++i) {
        const int column = i % 6;
        const int row = i / 6;
        // Six columns of 5.67 and four rows of 5.5 fill the 34 by 22 of the cloth. The cells with
        // an odd sum are dark; the others show the white beneath.
        if ((column + row) % 2) {
            sketch.Rect(10 + static_cast<float>(column) * 5.67f, 4 + static_cast<float>(row) * 5.5f, 5.67f, 5.5f);
        }
    }
    sketch.Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round).Stroke(icon.color, 4).Line(8, 4, 8, 45);
}

void DrawCity(IconSketch& sketch, const TIcon& icon) {
    // It is drawn a few pixels wide, by day and by night.
    const float size = std::stof(icon.glyph), radius = 14 + 1.3f * size;
    // The word is a number here. A size of 5 gives a radius of 20.5, and with half the stroke of 7
    // the ring ends at 24, the edge of the icon.
    sketch.Fill(0xFFFFFF).Stroke(icon.color, 7).Circle(24, 24, radius);
    if (size > 3) sketch.Fill(icon.color).NoStroke().Circle(24, 24, radius * 0.4f);
}

// ---- What lies under texts and other icons

// It is stretched to a height of 60 for a width of 46, and its tip stands on its place.
void DrawBox(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(icon.color).Stroke(0x707880, 1.5f);
    sketch.Path(
        "M11 3 H37 C40 3 42 5 42 7 V26 C42 28 40 30 37 30 H30 L24 41 L18 30 H11 C8 30 6 28 6 26 V7 C6 5 8 3 11 3 Z");
}

// The pin of a group: another one looks out behind it.
void DrawBoxes(IconSketch& sketch, const TIcon& icon) {
    // The box behind comes first, as the front one has to cover most of it.
    sketch.Fill(icon.color).Stroke(0x707880, 1.5f).RoundRect(9, 2, 36, 27, 5);
    sketch.Path(
        "M9 6 H35 C38 6 40 8 40 10 V29 C40 31 38 33 35 33 H29 L24 41 L19 33 H9 C6 33 4 31 4 29 V10 C4 8 6 6 9 6 Z");
}

void DrawPanel(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(icon.color).RoundRect(1, 1, 46, 46, 7);
}

// Over the symbol of a group: the edge of another one that lies under it.
void DrawStack(IconSketch& sketch, const TIcon& icon) {
    sketch.NoFill().Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round).Stroke(icon.color, 2.5f);
    sketch.Path("M46 10 V38 C46 43 43 46 38 46 H10");
}

void DrawBalloon(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(icon.color).Stroke(0x505860, 1.5f);
    sketch.Path(
        "M8 2 H40 C44 2 46 4 46 8 V30 C46 34 44 36 40 36 H30 L24 47 L18 36 H8 C4 36 2 34 2 30 V8 C2 4 4 2 8 2 Z");
}

// Only the middle of the icon is shown.
void DrawBand(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(icon.color, 0.85f).RoundRect(0, 19.5f, kSide, 9, 2);
}

void DrawStem(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(icon.color).Path("M2 2 H46 L24 46 Z");
}

// Marks along a route. They point to the right, and take its colour where they are white.
void DrawRouteMark(IconSketch& sketch, const TIcon& icon) {
    if (icon.glyph == "chevron") {
        sketch.Fill(icon.color, 0.85f).Path("M2 13 H24 L46 24 L24 35 H2 L24 24 Z");
    } else if (icon.glyph == "passed") {
        sketch.Fill(icon.color).Stroke(0x606060, 2).Circle(24, 24, 8);
    } else {
        sketch.Fill(icon.color).Stroke(0x606060, 2).Path("M6 11 H29 L43 24 L29 37 H6 L18 24 Z");
    }
}

// Dark letters fill it to its edge.
void DrawPlate(IconSketch& sketch, const TIcon& icon) {
    // Half the stroke lies outside the rectangle, so the inset of 0.5 brings its outer side
    // exactly to the edge.
    sketch.Fill(icon.color).Stroke(0x707880, 1).RoundRect(0.5f, 0.5f, kSide - 1, kSide - 1, 3);
}

void DrawExit(IconSketch& sketch, const TIcon& icon) {
    DrawPlate(sketch, icon);
    // The glyph is fixed; the icon's word has no effect in this style.
    DrawGlyph(sketch, "exitright", kWhite, icon.color, 34);
}

// Road numbers are written on them. Neighbours in a row differ in colour and form.
void DrawShield(IconSketch& sketch, const TIcon& icon) {
    static constexpr const char* kForms[] = {
        "M6 3 H42 C45 3 46 5 46 9 V39 C46 43 45 45 42 45 H6 C3 45 2 43 2 39 V9 C2 5 3 3 6 3 Z",
        "M2 4 C11 6 18 5 24 2 C30 5 37 6 46 4 C45 15 47 20 46 30 C45 41 32 42 24 46 C16 42 3 41 2 30 C1 20 3 15 2 4 Z",
        "M8 3 H40 L46 24 L40 45 H8 L2 24 Z",
        "M24 3 C41 3 46 9 46 24 C46 39 41 45 24 45 C7 45 2 39 2 24 C2 9 7 3 24 3 Z",
        "M2 3 H46 V33 C46 41 34 43 24 46 C14 43 2 41 2 33 Z",
    };
    // The word is "box" or a colour in hexadecimal digits. With a colour, the place in the row
    // picks the form: place 7 gets form 7 % 5 = 2. A "box" has the first form and the icon's own
    // colour.
    const size_t form = icon.glyph == "box" ? 0 : static_cast<size_t>(icon.place) % std::size(kForms);
    const uint32_t color =
        icon.glyph == "box" ? icon.color : static_cast<uint32_t>(std::stoul(icon.glyph, nullptr, 16));
    const uint32_t border = IsLight(color) ? kDark : kWhite;
    sketch.Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round);
    sketch.Fill(color).Stroke(color, 2).Path(kForms[form]);
    sketch.NoFill().Stroke(border, 2.6f).Path(kForms[form]);
}

// ---- On the road

void DrawSpeedSign(IconSketch& sketch, float x, float y, float radius, const std::string& text) {
    // The ring's middle lies at 0.89 of the radius and half its width is 0.11, so it ends exactly
    // at the radius.
    sketch.Fill(kWhite).Stroke(kRed, radius * 0.22f).Circle(x, y, radius * 0.89f);
    // Three digits have to be smaller to fit: at a radius of 13.5 they are 8.37 high, two are
    // 10.8.
    const float height = radius * (text.size() > 2 ? 0.62f : 0.8f);
    GlyphPen(sketch, kDark, kWhite).Write(text, x, y, height, radius * 0.16f);
}

void DrawSpeed(IconSketch& sketch, const TIcon&) {
    // An empty text leaves the ring alone. The icon goes unused, but the functions in kStyles
    // share one signature.
    DrawSpeedSign(sketch, 24, 24, 23, "");
}

void DrawWatch(IconSketch& sketch, const TIcon& icon) {
    FillShaded(sketch, icon.color);
    sketch.Stroke(IsLight(icon.color) ? kDark : kWhite, 2).RoundRect(2, 2, 44, 44, 9);
    // With a speed to show, the glyph shrinks and moves to the upper left, from 4.5 to 31.5. The
    // sign is drawn last, since it begins at 20.5 and overlaps it.
    const float side = icon.addition.empty() ? 32 : 27;
    const float margin = icon.addition.empty() ? 8 : 4.5f;
    GlyphPen(sketch, kWhite, icon.color).Place(margin, margin, side / 32).Draw(icon.glyph);
    if (!icon.addition.empty()) DrawSpeedSign(sketch, 34, 34, 13.5f, icon.addition);
}

void DrawWarning(IconSketch& sketch, const TIcon& icon) {
    sketch.Ends(IconSketch::ECap::Round, IconSketch::EJoin::Round);
    sketch.Fill(kWhite).Stroke(kRed, 5).Path("M24 5 L44.5 42 H3.5 Z");
    GlyphPen(sketch, kDark, kWhite).Place(14, 18.5f, 0.64f).Draw(icon.glyph);
}

void DrawTurn(IconSketch& sketch, const TIcon& icon) {
    DrawOutlined(sketch, icon.glyph, icon.color, kDark, 41);
    if (icon.addition.empty()) return;
    // In the corner that the arrow leaves free.
    const float x = icon.glyph.ends_with("left") ? 10.5f : 37.5f;
    // "sharpleft" puts the disc at 10.5, 10.5 and "left" at 10.5, 37.5. With its radius of 9 and
    // half the stroke it stays 0.75 inside the icon.
    const float y = icon.glyph.starts_with("sharp") ? 10.5f : 37.5f;
    sketch.Fill(0xFFD030).Stroke(kDark, 1.5f).Circle(x, y, 9);
    GlyphPen(sketch, kDark, kWhite).Write(icon.addition, x, y, 10, 2);
}

// Drawn in other colours, so that it is of one.
void DrawLane(IconSketch& sketch, const TIcon& icon) {
    // Ink and ground are the same, so what a glyph cuts out of itself is filled in again.
    DrawGlyph(sketch, icon.glyph, icon.color, icon.color, 44);
}

// ---- The compass

void DrawNeedle(IconSketch& sketch, const TIcon& icon) {
    // The halves meet at 24, the middle of the icon, so the needle keeps its place when it is
    // turned about that point.
    sketch.Fill(icon.color).Stroke(kWhite, 1).Path("M24 3 L31 24 H17 Z");
    sketch.Fill(0xE8ECF0).Stroke(0x707880, 1).Path("M24 45 L31 24 H17 Z");
}

// Without a letter: in some editions the dial turns, in others it stands still under the needle.
void DrawCompass(IconSketch& sketch, const TIcon& icon) {
    sketch.Fill(0x303840).Stroke(kWhite, 2).Circle(24, 24, 22);
    sketch.Fill(icon.color).NoStroke().Path("M24 4 L29 14 H19 Z");
    sketch.Fill(kWhite).Circle(24, 24, 2).Circle(42, 24, 1.5f).Circle(24, 42, 1.5f).Circle(6, 24, 1.5f);
}

// The keys are the names in the second column of icons.tsv. DrawAll looks them up with at(), so a
// row with a name that is not here throws.
const std::map<std::string, void (*)(IconSketch&, const TIcon&)> kStyles = {
    {"badge", DrawBadge},       {"round", DrawRound},     {"plain", DrawPlain},       {"pin", DrawPin},
    {"position", DrawPosition}, {"halo", DrawHalo},       {"waypoint", DrawWaypoint}, {"city", DrawCity},
    {"box", DrawBox},           {"panel", DrawPanel},     {"boxes", DrawBoxes},       {"stack", DrawStack},
    {"balloon", DrawBalloon},   {"band", DrawBand},       {"stem", DrawStem},         {"routemark", DrawRouteMark},
    {"plate", DrawPlate},       {"exit", DrawExit},       {"shield", DrawShield},     {"speed", DrawSpeed},
    {"watch", DrawWatch},       {"warning", DrawWarning}, {"turn", DrawTurn},         {"lane", DrawLane},
    {"needle", DrawNeedle},     {"compass", DrawCompass}, {"weather", DrawBadge},
};

// Icons that nobody has described.
void DrawNumber(IconSketch& sketch, int32_t id) {
    sketch.Fill(0xE4E8EC).Stroke(0x7A8590, 1.5f).RoundRect(2, 12, 44, 24, 5);
    GlyphPen(sketch, 0x505860, kWhite).Write(std::to_string(id), 24, 24, 11, 1.8f);
}

// ---- Flags

uint32_t GetFlagColor(char letter) {
    static const std::map<char, uint32_t> kColors = {{'r', 0xD0202E}, {'g', 0x0A7A3E}, {'b', 0x1A45A8}, {'w', kWhite},
                                                     {'y', 0xFFCD00}, {'k', 0x202020}, {'o', 0xFF8200}, {'l', 0x5BA4E0},
                                                     {'n', 0x00205B}, {'m', 0x8A1538}};
    // A letter that is not in the list throws.
    return kColors.at(letter);
}

// On a field of 30 by 20.
class FlagPen {
public:
    explicit FlagPen(IconSketch& sketch) : m_sketch(sketch) {}

    void DrawField(const std::string& field) {
        m_sketch.NoStroke();
        // The first letter is the layout, and the others are colours.
        const size_t stripes = field.size() - 1;
        switch (field[0]) {
            case 'h':
            case 'v':
                for (size_t i = 0; i < stripes; ++i) {
                    // A stripe reaches from its start to the far border and the next one covers
                    // the rest, so no gap can show between them. In "hrwb" the white one starts at
                    // 6.67 and is 13.33 high until the blue one is painted.
                    const float from = static_cast<float>(i) / static_cast<float>(stripes);
                    field[0] == 'h' ? Rect(0, 20 * from, 30, 20 - 20 * from, field[i + 1])
                                    : Rect(30 * from, 0, 30 - 30 * from, 20, field[i + 1]);
                }
                return;
            case 'x':
                Rect(0, 0, 30, 20, field[1]);
                // The arms reach 30 to all sides and are cut at the border, which leaves a full
                // cross whose middle is nearer to the left. A third colour makes a narrower cross
                // inside it.
                Cross(10, 10, 30, 5, field[2]);
                if (stripes > 2) Cross(10, 10, 30, 2.4f, field[3]);
                return;
            case '+':
                Rect(0, 0, 30, 20, field[1]);
                Cross(15, 10, 6, 4, field[2]);
                return;
            case 'u':
                return Union(0, 0, 30, 20);
            default:
                throw std::invalid_argument("no flag: " + field);
        }
    }

    void DrawEmblem(const std::string& emblem) {
        std::istringstream fields(emblem.substr(1));
        float v[4] = {};
        char color = 0, under = 0, comma;
        fields >> v[0];
        for (int i = 1; i < 4 && fields.peek() == ','; ++i) fields >> comma >> v[i];
        // An emblem without numbers, such as "dy", leaves the stream failed, and the colours could
        // not be read without this. In "c15,10,6r" the numbers are 15, 10 and 6 and the colour is
        // r.
        fields.clear();
        fields >> color >> under;
        switch (emblem[0]) {
            case 'q':
                // Over 30 means a strip 9 wide along the whole left side. Otherwise the number is
                // the width, and the height too up to 12: 10 gives a square, 15 a field of 15 by
                // 10.
                return v[0] > 30 ? Rect(0, 0, 9, 20, color) : Rect(0, 0, v[0], v[0] > 12 ? 10 : v[0], color);
            case 't':
                return Triangle(emblem[emblem.size() - 1]);
            case 'U':
                return Union(0, 0, 15, 10);
            case 'c':
                m_sketch.Fill(GetFlagColor(color)).Circle(X(v[0]), Y(v[1]), v[2] * kScale);
                return;
            case 'b':
                m_sketch.Fill(GetFlagColor(color)).Path(HalfDisc(v[0], v[1], v[2]));
                return;
            case 'm':
                m_sketch.Fill(GetFlagColor(color)).Circle(X(v[0]), Y(v[1]), v[2] * kScale);
                // A smaller disc in the second colour leaves a crescent open to the right.
                // "m15,10,5wr" covers 10 to 20 with white and then 12.75 to 20.75 with red, so the
                // second colour should be that of the ground.
                m_sketch.Fill(GetFlagColor(under)).Circle(X(v[0] + v[2] * 0.35f), Y(v[1]), v[2] * 0.8f * kScale);
                return;
            case '*':
                return Star(v[0], v[1], v[2], color);
            case 'd':
                return Diamond(color);
            case 'r':
                return Rect(v[0], v[1], v[2], v[3], color);
            case '+':
                return Cross(v[0], v[1], 6, 2, color);
            default:
                throw std::invalid_argument("no emblem: " + emblem);
        }
    }

private:
    static constexpr float kScale = 1.5f;
    // With the scale of 1.5 the field becomes 45 by 30 at 1.5, 9, the same rectangle that DrawFlag
    // frames. They have to change together.
    static float X(float x) { return 1.5f + x * kScale; }
    static float Y(float y) { return 9 + y * kScale; }

    void Rect(float x, float y, float width, float height, char color) {
        m_sketch.Fill(GetFlagColor(color)).Rect(X(x), Y(y), width * kScale, height * kScale);
    }
    // Arms that reach out of the field end at its border.
    void Cross(float x, float y, float reach, float width, char color) {
        const auto clip = [](float value, float limit) { return std::clamp(value, 0.0f, limit); };
        const float left = clip(x - reach, 30), right = clip(x + reach, 30);
        const float top = clip(y - reach, 20), bottom = clip(y + reach, 20);
        Rect(left, y - width / 2, right - left, width, color);
        Rect(x - width / 2, top, width, bottom - top, color);
    }
    void Triangle(char color) {
        m_sketch.Fill(GetFlagColor(color)).Polygon({{X(0), Y(0)}, {X(12), Y(10)}, {X(0), Y(20)}});
    }
    void Diamond(char color) {
        m_sketch.Fill(GetFlagColor(color)).Polygon({{X(15), Y(2)}, {X(28), Y(10)}, {X(15), Y(18)}, {X(2), Y(10)}});
    }
    void Star(float x, float y, float radius, char color) {
        // Puts the point 16, 17 of the glyph on the place asked for. A radius of 5 gives a scale
        // of 0.5, so the glyph's corner lies 8 to the left and 8.5 above.
        GlyphPen(m_sketch, GetFlagColor(color), kWhite)
            .Place(X(x) - 16 * radius * kScale / 15, Y(y) - 17 * radius * kScale / 15, radius * kScale / 15)
            .Draw("star");
        // GlyphPen may leave a stroke behind, while the other shapes of a flag count on there
        // being none.
        m_sketch.NoStroke();
    }
    static std::string HalfDisc(float x, float y, float radius) {
        std::ostringstream path;
        const float reach = radius * kScale;
        // A curve with both handles at 1.33 goes down to three quarters of that, about one radius.
        // This gives the lower half of a disc, flat on top.
        path << "M " << X(x) - reach << ' ' << Y(y) << " C " << X(x) - reach << ' ' << Y(y) + reach * 1.33f << ' '
             << X(x) + reach << ' ' << Y(y) + reach * 1.33f << ' ' << X(x) + reach << ' ' << Y(y) << " Z";
        return path.str();
    }
    void Union(float x, float y, float width, float height) {
        Rect(x, y, width, height, 'b');
        const auto draw = [&](char color, float diagonal, float upright) {
            m_sketch.NoFill().Ends(IconSketch::ECap::Butt, IconSketch::EJoin::Miter);
            // The widths are meant for a height of 20; a field of height 10 gets half, so the
            // white lines are 2.5 and 5 wide. The diagonals come before the upright cross, which
            // covers them in the middle.
            m_sketch.Stroke(GetFlagColor(color), diagonal * height / 20);
            m_sketch.Line(X(x + 1), Y(y + 1), X(x + width - 1), Y(y + height - 1));
            m_sketch.Line(X(x + 1), Y(y + height - 1), X(x + width - 1), Y(y + 1));
            m_sketch.Stroke(GetFlagColor(color), upright * height / 20);
            m_sketch.Line(X(x), Y(y + height / 2), X(x + width), Y(y + height / 2));
            m_sketch.Line(X(x + width / 2), Y(y), X(x + width / 2), Y(y + height));
        };
        draw('w', 5, 10);
        draw('r', 2, 6);
        m_sketch.NoStroke();
    }

    IconSketch& m_sketch;
};

void DrawFlag(IconSketch& sketch, const std::string& country, const std::string& form) {
    if (form.empty()) {
        sketch.Fill(0xF4F6F8).Rect(1.5f, 9, 45, 30);
        GlyphPen(sketch, 0x505860, kWhite).Write(country, 24, 24, 11, 2);
    } else {
        FlagPen pen(sketch);
        std::istringstream parts(form);
        std::string part;
        parts >> part;
        // The first word is the field. The emblems follow in their order, so a later one lies over
        // an earlier one.
        pen.DrawField(part);
        while (parts >> part) pen.DrawEmblem(part);
    }
    // A pen may have left round ends and corners, and the frame needs sharp ones. It comes last to
    // cover the borders of the colours.
    sketch.Ends(IconSketch::ECap::Butt, IconSketch::EJoin::Miter);
    sketch.NoFill().Stroke(0x606870, 1).Rect(1.5f, 9, 45, 30);
}

// "glyph/addition:colour"
TIcon ParseIcon(const std::string& word, uint32_t color, int32_t place) {
    TIcon icon{place, color, word.substr(0, word.find_first_of("/:")), {}};
    if (const size_t slash = word.find('/'); slash != word.npos) {
        // In "truck/50:D02020" the slash is at 5 and the colon at 8, which leaves two characters.
        // Without a colon the length becomes huge, and substr stops at the end of the word. The
        // slash has to stand before the colon.
        icon.addition = word.substr(slash + 1, word.find(':') - slash - 1);
    }
    if (const size_t colon = word.find(':'); colon != word.npos) {
        icon.color = static_cast<uint32_t>(std::stoul(word.substr(colon + 1), nullptr, 16));
    }
    return icon;
}

std::map<int32_t, IconSketch> DrawAll() {
    std::map<int32_t, IconSketch> icons;
    for (const auto& row : ReadSampleTable("card/icons.tsv")) {
        const auto& style = kStyles.at(row.at(1));
        const uint32_t color = row.at(2) == "-" ? 0 : static_cast<uint32_t>(std::stoul(row[2], nullptr, 16));
        std::vector<std::string> words;
        std::istringstream content(row.at(3));
        for (std::string word; content >> word;) words.push_back(word);
        // In "12-20" the conversion stops at the dash and gives 12; the rest behind the dash is
        // the last id. A single number is a range of one.
        const int32_t first = std::stoi(row.at(0));
        const size_t dash = row[0].find('-');
        const int32_t last = dash == std::string::npos ? first : std::stoi(row[0].substr(dash + 1));
        for (int32_t id = first; id <= last; ++id) {
            const int32_t place = id - first;
            // An id that is there already keeps its sketch, so a second row for it is drawn over
            // the first.
            IconSketch& sketch = icons.emplace(id, IconSketch(kSide, kSide)).first->second;
            // Words repeat when there are fewer than ids: with three words, place 4 takes the
            // second. A row needs at least one word, or this would divide by zero.
            style(sketch, ParseIcon(words[static_cast<size_t>(place) % words.size()], color, place));
        }
    }
    for (const auto& row : ReadSampleTable("card/flags.tsv")) {
        IconSketch& sketch = icons.emplace(std::stoi(row.at(0)), IconSketch(kSide, kSide)).first->second;
        // The third column may be left out; the flag then shows the text of the second.
        DrawFlag(sketch, row.at(1), row.size() > 2 ? row[2] : std::string());
    }
    return icons;
}

}  // namespace

IconSketch DrawSampleIcon(int32_t id) {
    // If the tables of icons and flags cannot be opened they give no rows, and the ids fall
    // through to their numbers. The caller gets a copy, so drawing on it does not change the kept
    // one.
    static const std::map<int32_t, IconSketch> kIcons = DrawAll();
    if (const auto found = kIcons.find(id); found != kIcons.end()) return found->second;
    IconSketch sketch(kSide, kSide);
    DrawNumber(sketch, id);
    return sketch;
}
