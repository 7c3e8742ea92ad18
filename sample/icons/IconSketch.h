// Draws vector icons and packs them into CVG files.
//
//     IconSketch icon(48, 48);
//     icon.Fill(0x2060C0).Stroke(0xFFFFFF, 2).Circle(24, 24, 20);
//     icon.Fill(icon.Linear(0, 10, 0, 38, {{0, 0xFFE080}, {1, 0xE08000}})).NoStroke().Path("M14 14 h20 l-10 20 z");
//     WriteFile("pin.cvg", icon.MakeCvg());
//
// Colours are 0xRRGGBB, y grows downward. Fill and Stroke hold for every shape after them; at first shapes are black
// without a stroke.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Image/CVGFormat.h"
#include "Platform/Image/Offscreen.h"
#include "sample/Bytes.h"

class IconSketch {
public:
    // A colour, or what one of the gradients below has answered.
    struct TPaint {
        TPaint(uint32_t rgb);
        z48Cvg::EPaint kind;
        uint32_t value;
    };
    struct TStop {
        float offset;  // 0 to 1
        uint32_t color;
        float opacity = 1;
    };
    struct TPoint {
        float x;
        float y;
    };

    IconSketch(float width, float height, z48Cvg::EStorage storage = z48Cvg::EStorage::Compressed);

    // ---- How shapes look
    IconSketch& Fill(TPaint paint, float opacity = 1);
    IconSketch& NoFill();
    IconSketch& Stroke(TPaint paint, float width, float opacity = 1);
    IconSketch& NoStroke();
    enum class ECap : uint8_t { Butt, Round, Square };
    enum class EJoin : uint8_t { Miter, Round, Bevel };
    IconSketch& Ends(ECap cap, EJoin join);
    // Where a path runs over itself it leaves a hole.
    IconSketch& Holes(bool on);

    // Gradients lie in the drawing, or with inBox in the box of the shape that is painted, from 0 to 1 on both axes.
    // They can be transformed by themselves.
    struct TTransform {
        z48Cvg::EOperation operation;
        std::vector<float> numbers;
    };
    TPaint Linear(float x1, float y1, float x2, float y2, const std::vector<TStop>& stops, bool inBox = false,
                  const std::vector<TTransform>& transforms = {});
    TPaint Radial(float x, float y, float radius, const std::vector<TStop>& stops, bool inBox = false,
                  const std::vector<TTransform>& transforms = {});
    // A colour that several shapes share.
    TPaint Color(uint32_t rgb, float opacity = 1);

    // ---- Shapes
    IconSketch& Line(float x1, float y1, float x2, float y2);
    IconSketch& Rect(float x, float y, float width, float height);
    IconSketch& RoundRect(float x, float y, float width, float height, float radius);
    IconSketch& Circle(float x, float y, float radius);
    IconSketch& Ellipse(float x, float y, float radiusX, float radiusY);
    IconSketch& Polygon(const std::vector<TPoint>& points);
    IconSketch& Polyline(const std::vector<TPoint>& points);
    // As SVG writes it, with the commands M L H V C S Z and their small forms: "M10 10 h20 l-10 20 z".
    IconSketch& Path(std::string_view commands);

    // ---- Of everything that follows
    IconSketch& Move(float x, float y);
    IconSketch& Scale(float x, float y);
    IconSketch& Turn(float radians, float x, float y);

    // Any record, also one that is wrong.
    IconSketch& Record(uint8_t operation, const std::vector<float>& numbers = {});

    std::string MakeCvg() const;
    // A file of several images.
    static std::string MakeMvg(const std::vector<std::string>& images);

private:
    struct TStyle {
        TPaint paint;
        float opacity = 1;
    };

    template <class T>
    void Put(T value) {
        m_body.Write<T>(value);
    }
    void PutNumber(float value);
    void PutNumbers(const std::vector<float>& values);
    IconSketch& Shape(z48Cvg::EOperation operation, const std::vector<float>& numbers);
    IconSketch& Points(z48Cvg::EOperation operation, const std::vector<TPoint>& points);
    TPaint BeginPaint(z48Cvg::EOperation operation);
    TPaint Gradient(z48Cvg::EOperation operation, const std::vector<float>& numbers, const std::vector<TStop>& stops,
                    bool inBox, const std::vector<TTransform>& transforms);
    void BeginShape(z48Cvg::EOperation operation);
    void EndShape();

    z48Cvg::EStorage m_storage;
    ByteWriter m_body;
    TStyle m_fill{0x000000};
    TStyle m_stroke{0x000000};
    float m_strokeWidth = 1;
    ECap m_cap = ECap::Butt;
    EJoin m_join = EJoin::Miter;
    bool m_hasHoles = false;
};

// The images side by side on grey, up to ten in a row, each as large as the side says: to be looked at as a PNG.
z48POffscreen DrawIconSheet(const std::vector<std::string>& images, int32_t side);
