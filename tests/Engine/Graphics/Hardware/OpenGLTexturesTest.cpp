/*
 * Checks the renderer's textures by their result on screen: the tests make or change a texture,
 * draw it with Show so that a texel covers ten by ten pixels, and read it back with GetTexel.
 * Creating a texture leaves it bound, which changes in place rely on; Show ends with none bound,
 * so later changes must bind it anew. The last test draws nothing and asks only about extensions.
 */
#include <GLES/gl.h>
#include <gtest/gtest.h>

#include <cstring>

#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestText.h"

namespace {

constexpr TRgba kWhite = 0xFFFFFFFF;

class OpenGLTextures : public RendererTest {
protected:
    static TTextureParam MakeParam(TColorFormat format, int32_t width, int32_t height) {
        TTextureParam param;
        param.format = format;
        param.width = width;
        param.height = height;
        // Without blending between neighbours, a pixel inside a texel has exactly that texel's
        // colour, which the comparisons for equality need.
        param.minFilter = param.magFilter = ETextureFilter::Nearest;
        return param;
    }
    // Ten pixels a texel, from the screen's first corner.
    void Show(uint32_t texture, int32_t width, int32_t height) {
        ASSERT_NE(texture, kNoDeviceObject);
        DrawOnScreen([&] {
            // The strip starts with the edge at y = 10 * height and ends with the one at y = 0.
            // There v is 0, so GetTexel finds the first row of the data at y = 0.
            const vec2i corners[] = {{0, 10 * height}, {10 * width, 10 * height}, {0, 0}, {10 * width, 0}};
            const float texCoords[] = {0, 1, 1, 1, 0, 0, 1, 0};
            TRenderPolygon3D polygon;
            polygon.vertexCount = 4;
            polygon.vertices = corners;
            polygon.texCoords = texCoords;
            polygon.flags = PF_2D | PF_INT_VERTEX | PF_STRIP;
            m_renderer.SetColor(kWhite);
            m_renderer.UseTexture(texture);
            m_renderer.EnableState(RS_TEXTURE);
            EXPECT_EQ(m_renderer.GetBoundTexture(), texture);
            m_renderer.DrawPolygon3D(polygon, false);
            m_renderer.DisableState(RS_TEXTURE);
            EXPECT_EQ(m_renderer.GetBoundTexture(), kNoDeviceObject);
        });
        m_renderer.MakeCurrent();  // for the next texture
    }
    // Reads near the middle of the enlarged texel, clear of its edges: texel (1, 2) is read at
    // pixel (15, 25).
    TRgba GetTexel(int32_t x, int32_t y) const { return m_surface.GetPixel(10 * x + 5, 10 * y + 5); }
};

}  // namespace

TEST_F(OpenGLTextures, ShowsEveryFormat) {
    // The 16-bit formats are stored low byte first: {0x00, 0xF8} is 0xF800, whose top five bits
    // are full red, and {0xF0, 0x0F} is 0x0FF0, with green and blue full and red and alpha 0.
    // Alpha must reach the surface unblended, too.
    const struct {
        TColorFormat format;
        std::vector<uint8_t> pixel;
        TRgba shown;
    } cases[] = {
        {TColorFormat::Alpha8, {0x80}, z48MakeRgba(255, 255, 255, 0x80)},
        {TColorFormat::Rgb565, {0x00, 0xF8}, z48MakeRgba(255, 0, 0)},
        {TColorFormat::Rgb, {1, 2, 3}, z48MakeRgba(1, 2, 3)},
        {TColorFormat::Rgba4444, {0xF0, 0x0F}, z48MakeRgba(0, 255, 255, 0)},
        {TColorFormat::Rgba5551, {0x01, 0xF8}, z48MakeRgba(255, 0, 0)},
        {TColorFormat::Rgba, {1, 2, 3, 4}, z48MakeRgba(1, 2, 3, 4)},
    };
    for (const auto& test : cases) {
        uint32_t texture =
            m_renderer.CreateTexture(MakeParam(test.format, 1, 1), test.pixel.data(), ETextureOwner::Engine);
        Show(texture, 1, 1);
        EXPECT_EQ(GetTexel(0, 0), test.shown) << std::hex << static_cast<uint32_t>(test.format);
        m_renderer.FreeTexture(texture);
        EXPECT_EQ(texture, kNoDeviceObject);
    }
    // Four texels by four of one grey, compressed.
    const uint8_t etc1[] = {0x80, 0x80, 0x80, 0, 0, 0, 0, 0};
    Show(m_renderer.CreateTexture(MakeParam(TColorFormat::Etc1, 4, 4), etc1, ETextureOwner::Engine, sizeof etc1), 4, 4);
    // The 4-bit base colour 8 widens to 0x88, or 136, and the smallest step adds 2, which gives
    // 138.
    EXPECT_EQ(GetTexel(1, 1), z48MakeRgba(138, 138, 138));

    // This device does not name PVRTC, so the format must be refused before any data is read: the
    // size given is 32 bytes, for 8 * 8 texels of 4 bits, while the array holds 8.
    EXPECT_EQ(m_renderer.CreateTexture(MakeParam(TColorFormat::Pvrtc4Rgb, 8, 8), etc1, ETextureOwner::Engine, 32),
              kNoDeviceObject);
    EXPECT_EQ(m_renderer.CreateTexture(MakeParam(TColorFormat::Etc1, 4, 4), etc1, ETextureOwner::Engine),
              kNoDeviceObject);
}

// Whatever the bitmap's bytes look like, its colours come out.
TEST_F(OpenGLTextures, ShowsBitmaps) {
    // Channels of only 0 or 255 survive the conversion to 16 bits unchanged, so one list serves
    // every depth.
    const TRgba colors[] = {z48MakeRgba(255, 0, 0),   z48MakeRgba(0, 255, 0), z48MakeRgba(0, 0, 255),
                            z48MakeRgba(255, 255, 0), z48MakeRgba(0, 0, 0),   z48MakeRgba(255, 255, 255)};
    z48POffscreen picture(3, 2, z48POffscreen::clrDepthRGBA, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB, 1);
    std::memcpy(picture.GetBits(), colors, sizeof colors);

    for (const auto depth : {z48POffscreen::clrDepth64k, z48POffscreen::clrDepthRGB, z48POffscreen::clrDepthRGBA}) {
        for (const auto type : {z48POffscreen::clrTypeRGB, z48POffscreen::clrTypeBGR}) {
            // Three pixels of 2 bytes take 6 bytes a row, padded to 8 at alignment 4 and to 7 at
            // alignment 7. OpenGL unpacks only at 1, 2, 4 or 8, so rows of the last kind cannot be
            // handed over as they are.
            for (const int32_t alignment : {1, 4, 7}) {
                z48POffscreen bitmap;
                ASSERT_TRUE(bitmap.Convert(picture, z48POffscreen::typeMemory, depth, false, nullptr, type, alignment));
                // Format and size are left empty in the parameters; they have to come from the
                // bitmap.
                Show(m_renderer.CreateTextureFromOffscreen(bitmap, ETextureOwner::Engine, MakeParam({}, 0, 0)), 3, 2);
                for (int32_t i = 0; i < 6; ++i) {
                    EXPECT_EQ(GetTexel(i % 3, i / 3), colors[i]) << depth << ' ' << type << ' ' << alignment;
                }
            }
        }
    }

    // Pixel i has the value i and table entry i its colour, so each entry is used once. Rows are
    // reached through GetRow because alignment 4 pads their 3 bytes.
    z48POffscreen indexed(3, 2, z48POffscreen::clrDepth256, z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 4);
    for (int32_t i = 0; i < 6; ++i) {
        indexed.SetColorTableEntry(i, colors[i]);
        indexed.GetRow(i / 3)[i % 3] = static_cast<uint8_t>(i);
    }
    Show(m_renderer.CreateTextureFromOffscreen(indexed, ETextureOwner::Engine, MakeParam({}, 0, 0)), 3, 2);
    for (int32_t i = 0; i < 6; ++i) EXPECT_EQ(GetTexel(i % 3, i / 3), colors[i]);
}

TEST_F(OpenGLTextures, ReplacesParts) {
    const std::vector<TRgba> white(16, kWhite);
    const TRgba changed[] = {1, 2, 3};
    const uint32_t texture =
        m_renderer.CreateTexture(MakeParam(TColorFormat::Rgba, 4, 4), white.data(), ETextureOwner::Engine);
    // The right and bottom edges are exclusive: {1, 2, 4, 3} is three texels of row 2, one for
    // each value. No texture is named, so the bound one changes, which is still the one just made.
    EXPECT_TRUE(m_renderer.UpdateTexture({1, 2, 4, 3}, TColorFormat::Rgba, changed));
    EXPECT_FALSE(m_renderer.UpdateTexture({0, 0, 4, 4}, TColorFormat::Etc1, changed));
    Show(texture, 4, 4);
    EXPECT_EQ(GetTexel(0, 2), kWhite);
    EXPECT_EQ(GetTexel(1, 2), 1u);
    EXPECT_EQ(GetTexel(3, 2), 3u);
    EXPECT_EQ(GetTexel(3, 3), kWhite);

    // From what was drawn: the rows come from below.
    Draw([&] {
        m_renderer.UseTexture(texture);
        m_renderer.CopyToTexture(0, 0, 0, 0, 2, 1);
    });
    Show(texture, 4, 4);
    EXPECT_EQ(GetTexel(1, 0), m_scene.background);
    EXPECT_EQ(GetTexel(2, 0), kWhite);
    EXPECT_EQ(GetTexel(1, 1), kWhite);
}

// Here there is one buffer, which changes its colour.
TEST_F(OpenGLTextures, CopiesWhatTheContextHasForReading) {
    // Selecting the buffer for reading paints the surface green, any other selection paints it
    // red. A green copy with a red surface afterwards proves that the renderer switched to reading
    // and then back.
    m_surface.selectBuffer = [](GlSurface::EBuffer buffer) {
        const float green = buffer == GlSurface::EBuffer::Read ? 1 : 0;
        glClearColor(1 - green, green, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    };
    const TRgba white[] = {kWhite};
    const uint32_t texture =
        m_renderer.CreateTexture(MakeParam(TColorFormat::Rgba, 1, 1), white, ETextureOwner::Engine);
    Draw([&] {
        m_renderer.UseTexture(texture);
        m_renderer.CopyToTexture(0, 0, 5, 5, 1, 1);
    });
    EXPECT_EQ(m_surface.GetPixel(5, 5), kRed);
    Show(texture, 1, 1);
    EXPECT_EQ(GetTexel(0, 0), kGreen);

    const TempFolder folder;
    const z48PWString path = Wide(folder / "picture.jpg");
    ASSERT_EQ(m_renderer.MakeSnapshot(path, {0, 0, 8, 8}), z48Api::KNoError);
    EXPECT_EQ(m_surface.GetPixel(5, 5), kRed);
    z48POffscreen picture;
    ASSERT_TRUE(
        picture.LoadImage(path, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGB, z48POffscreen::clrTypeRGB, 1));
    // JPEG does not keep colours exactly, so green only has to come near 255. It is the second of
    // the three bytes of pixel 5.
    EXPECT_GT(picture.GetRow(5)[3 * 5 + 1], 250);
}

TEST_F(OpenGLTextures, HasTheExtensionsThatTheDeviceNamesAndThoseThatItIsToldOf) {
    EXPECT_TRUE(m_renderer.IsExtensionSupported(EDeviceExtension::Etc1Textures));
    EXPECT_FALSE(m_renderer.IsExtensionSupported(EDeviceExtension::PvrtcTextures));
    m_renderer.SetExtensionSupported(EDeviceExtension::PvrtcTextures);
    EXPECT_TRUE(m_renderer.IsExtensionSupported(EDeviceExtension::PvrtcTextures));
}
