/*
 * Runs the texture manager against a device that draws nothing, hands out numbered names and notes
 * the calls it gets. The tests compare these notes, the log and the byte count to see when the
 * manager passes a request on and when it answers from its own records. Deletion is put off until
 * pending deletes are processed, so several tests call that step themselves. The later tests load
 * textures from memory, files and streams.
 */
#include "Engine/Graphics/Hardware/TextureManager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/pngp.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using testing::ElementsAre;

// Writes down what it is asked for. Textures are named 1, 2, 3 and buffers 11, 12, 13.
class TDevice : public ITextureDevice {
public:
    bool IsExtensionSupported(EDeviceExtension) const override { return true; }
    // Keeps what the last call was given for the tests to look at. A failure uses up no name, and
    // the call is not among the notes.
    uint32_t LoadTexture(const TTextureParam& newParam, const void*, uint32_t newSize) override {
        param = newParam;
        compressedSize = newSize;
        return fails ? kNoDeviceObject : nextTexture++;
    }
    uint32_t CreateVBO(EVBOType, const void*, uint32_t) override { return nextBuffer++; }
    void SetActiveTexture(uint32_t name) override { Tell("use", name); }
    void BindVBO(EVBOType type, uint32_t name) override { Tell(type == EVBOType::Vertex ? "vertex" : "index", name); }
    void DeleteTexture(uint32_t name) override { Tell("delete", name); }
    void ReleaseVBO(uint32_t name) override { Tell("release", name); }

    // Empties the notes as it returns them, so a comparison sees only the calls since the last
    // one.
    std::vector<std::string> Take() { return std::exchange(m_told, {}); }

    bool fails = false;
    uint32_t nextTexture = 1;
    uint32_t nextBuffer = 11;
    TTextureParam param;
    uint32_t compressedSize = 0;

private:
    void Tell(const char* what, uint32_t name) {
        // Binding no object is noted by the bare word, such as "index" for unbinding the index
        // buffer.
        m_told.push_back(name == kNoDeviceObject ? what : what + (' ' + std::to_string(name)));
    }
    std::vector<std::string> m_told;
};

class TextureManager : public PlatformTest {
protected:
    uint32_t MakeTexture(int32_t side = 4) {
        TTextureParam param;
        param.width = param.height = side;
        return m_manager.LoadTexture(param, nullptr, ETextureOwner::Engine);
    }
    uint32_t MakeBuffer(EVBOType type) { return m_manager.LoadVBO(type, nullptr, 100, ETextureOwner::Mesh); }

    // Must stay ahead of the manager, which is built with a reference to it; members are built in
    // this order and destroyed in reverse.
    TDevice m_device;
    CTextureManager m_manager{m_device};
};

}  // namespace

TEST_F(TextureManager, BindsOnlyWhatIsNotBound) {
    const uint32_t first = MakeTexture(), second = MakeTexture();
    EXPECT_TRUE(m_manager.SetActiveTexture(second));  // is so since it was made
    EXPECT_TRUE(m_manager.SetActiveTexture(first));
    EXPECT_TRUE(m_manager.SetActiveTexture(first));
    // After this the manager no longer relies on its record of the bound texture, so the same name
    // goes to the device again. That is the second "use 1" below.
    m_manager.InvalidateActiveTexture();
    EXPECT_TRUE(m_manager.SetActiveTexture(first));
    EXPECT_FALSE(m_manager.SetActiveTexture(9));
    EXPECT_EQ(m_log.Count("SetActiveTexture failed to find 9 texture!"), 1u);
    EXPECT_THAT(m_device.Take(), ElementsAre("use 1", "use 1"));

    const uint32_t vertices = MakeBuffer(EVBOType::Vertex), indices = MakeBuffer(EVBOType::Index);
    EXPECT_TRUE(m_manager.SetActiveVertexBuffer(vertices));
    EXPECT_TRUE(m_manager.SetActiveVertexBuffer(vertices));
    // A buffer is found only under its own type, so each of the two mixed-up calls fails. With the
    // unknown texture above they make the three log entries counted at the end.
    EXPECT_FALSE(m_manager.SetActiveVertexBuffer(indices));
    EXPECT_FALSE(m_manager.SetActiveIndexBuffer(vertices));
    EXPECT_TRUE(m_manager.SetActiveIndexBuffer(indices));
    MakeBuffer(EVBOType::Vertex);  // leaves none bound
    // Tells the device nothing, as no vertex buffer is bound by now; only the index buffer's
    // unbinding shows in the notes.
    m_manager.UnbindVertexBuffer();
    m_manager.UnbindIndexBuffer();
    EXPECT_THAT(m_device.Take(), ElementsAre("vertex 11", "index 12", "index"));
    EXPECT_EQ(m_log.Count("failed to find"), 3u);
}

TEST_F(TextureManager, DeletesWhenAFrameBegins) {
    const uint32_t texture = MakeTexture(256), buffer = MakeBuffer(EVBOType::Vertex);
    m_manager.SetActiveVertexBuffer(buffer);
    m_device.Take();
    // Only marks the texture: the device hears nothing and the bytes still count, 262144 for the
    // texture and 100 for the buffer. A second request for the same name is refused and logged.
    EXPECT_TRUE(m_manager.DeleteTexture(texture));
    EXPECT_TRUE(m_manager.DeleteVBO(buffer));
    EXPECT_FALSE(m_manager.DeleteTexture(texture));
    EXPECT_FALSE(m_manager.DeleteVBO(buffer));
    EXPECT_EQ(m_log.Count("failed to delete 1 texture!"), 1u);
    EXPECT_EQ(m_log.Count("failed to delete 11 buffer!"), 1u);
    EXPECT_THAT(m_device.Take(), ElementsAre());
    EXPECT_EQ(m_manager.GetBytes(), 256u * 256 * 4 + 100);

    m_manager.ProcessPendingDeletes();
    // The second run must find nothing left, or the device would be told to delete the same names
    // twice.
    m_manager.ProcessPendingDeletes();
    EXPECT_THAT(m_device.Take(), ElementsAre("delete 1", "release 11"));
    EXPECT_EQ(m_manager.GetBytes(), 0u);
    EXPECT_EQ(m_manager.GetActiveVertexBuffer(), kNoDeviceObject);
}

TEST_F(TextureManager, StartsAgainAfterAContextWasLost) {
    struct TObserver : IOpenGLStatus {
        void OnResetContext() override { ++calls; }
        int calls = 0;
    } observer, gone;
    // An observer added twice is still told only once.
    for (IOpenGLStatus* each : {&observer, &observer, &gone}) m_manager.AddObserver(each);
    m_manager.RemoveObserver(&gone);

    // The new context names its first texture like the old one did.
    m_manager.DeleteTexture(MakeTexture());
    // The device gives out the name 1 again while the deletion of the first texture 1 is still
    // waiting. Carried out now, that deletion would hit the new texture.
    m_device.nextTexture = 1;
    MakeTexture();
    MakeBuffer(EVBOType::Index);
    m_device.Take();
    // These three calls together must leave nothing held and nothing waiting without a word to the
    // device, since the old names belong to the lost context.
    m_manager.NotifyContextReset();
    m_manager.ReleaseAll();
    m_manager.DiscardPendingDeletes();
    EXPECT_EQ(observer.calls, 1);
    EXPECT_EQ(gone.calls, 0);
    EXPECT_EQ(m_manager.GetBytes(), 0u);
    EXPECT_FALSE(m_manager.SetActiveTexture(1));
    EXPECT_THAT(m_device.Take(), ElementsAre());
}

TEST_F(TextureManager, TellsWhenItHoldsMoreThanEver) {
    MakeTexture(512);
    // 512 * 512 texels of 4 bytes are exactly 1.00 MB. The maximum is logged only when it grows,
    // so neither the second call nor the smaller texture made later adds an entry.
    m_manager.Statistics();
    m_manager.Statistics();
    EXPECT_EQ(m_log.Count("Maximum memory used by 1 textures is 1.00 MB"), 1u);
    m_manager.DeleteTexture(1);
    m_manager.ProcessPendingDeletes();
    MakeTexture(256);
    m_manager.Statistics();
    EXPECT_EQ(m_log.Count("Maximum memory"), 1u);

    m_device.fails = true;
    EXPECT_EQ(MakeTexture(512), kNoDeviceObject);
    m_device.fails = false;
    // Texture 2 is the one of side 256 made above. A name that is already held is refused and its
    // entry kept.
    m_device.nextTexture = 2;  // in use
    EXPECT_EQ(MakeTexture(512), kNoDeviceObject);
    EXPECT_EQ(m_log.Count("The texture map already contains an entry (2) - owner(ETO_Engine(Uknown))!"), 1u);
}

TEST_F(TextureManager, ReadsCompressedTextures) {
    // ETC1 takes 8 bytes for each started block of 4 by 4: 10 by 5 texels need 3 * 2 blocks, or 48
    // bytes. Of the 48 bytes with smaller copies, only the 32 of the full size are passed on.
    // PVRTC of 4 bits has a minimum of 32 bytes even at 4 by 4. The absurd sides multiply to 0 in
    // 32 bits, so a wrapped product would look small enough.
    const struct {
        const char* what;
        uint32_t type, bitsPerPixel, width, height, dataSize;
        TColorFormat format;
        uint32_t size;  // 0 when it is refused
    } cases[] = {
        {"ETC1", 54, 4, 10, 5, 48, TColorFormat::Etc1, 48},
        {"ETC1 with alpha flag", 54 | 0x8000, 4, 4, 4, 8, TColorFormat::Etc1, 8},
        {"with smaller copies", 54, 4, 8, 8, 48, TColorFormat::Etc1, 32},
        {"PVRTC of 2 bits", 12, 2, 64, 32, 512, TColorFormat::Pvrtc2Rgb, 512},
        {"PVRTC of 4 bits with alpha", 25 | 0x8000, 4, 4, 4, 32, TColorFormat::Pvrtc4Rgba, 32},
        {"wrong bits", 13, 2, 8, 8, 64, {}, 0},
        {"unknown type", 14, 4, 8, 8, 64, {}, 0},
        {"too little data", 54, 4, 8, 8, 24, {}, 0},
        {"more than the file has", 54, 4, 64, 64, 2048, {}, 0},
        {"no size", 54, 4, 0, 8, 64, {}, 0},
        {"absurd size", 54, 4, 0x80000000, 0x80000000, 64, {}, 0},
    };
    for (const auto& test : cases) {
        std::vector<uint32_t> bytes = {52, test.height, test.width, 0, test.type, test.dataSize, test.bitsPerPixel};
        // The header is 13 words, the unnamed ones 0. At most 512 bytes of data follow, so the
        // case that claims 2048 runs past the end of its file.
        bytes.resize(13 + std::min(test.dataSize, 512u) / sizeof(uint32_t));
        z48PBinMem file(std::as_const(bytes).data(), static_cast<uint32_t>(bytes.size() * sizeof(uint32_t)));
        // Cleared so that a refusal which never reaches the device reads as 0, not as the size
        // from the case before.
        m_device.compressedSize = 0;
        EXPECT_EQ(m_manager.LoadCompressedTexture(file, ETextureOwner::Sky) != kNoDeviceObject, test.size != 0)
            << test.what;
        EXPECT_EQ(m_device.compressedSize, test.size) << test.what;
        if (test.size == 0) continue;
        EXPECT_EQ(m_device.param.format, test.format) << test.what;
        EXPECT_EQ(m_device.param.width, static_cast<int32_t>(test.width)) << test.what;
    }
}

TEST_F(TextureManager, FindsFilesAmongTheResources) {
    const TempFolder folder;
    const std::u16string path(folder.Path().begin(), folder.Path().end());
    ASSERT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(path, path));
    std::filesystem::create_directories(folder / "Data/Res");
    // Describes 4 by 4 texels of ETC1, whose 8 bytes of data are the digits written after it. The
    // length is given in the next statement because the header contains zero bytes.
    const uint32_t header[13] = {52, 4, 4, 0, 54, 8, 4};
    WriteFile(folder / "Data/Res/sky.stx", std::string(reinterpret_cast<const char*>(header), 52) + "12345678");

    const z48POffscreen picture(3, 2, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB,
                                1);
    ASSERT_TRUE(z48Platform::PngSaveToFile(z48PWString(z48PATextRef(folder / "Data/Res/globe.png")), picture));

    const auto load = [&](const char16_t* name, ETextureFile kind) {
        return m_manager.LoadTextureFromFile(name, kind, z48POffscreen::clrDepth64k, {}, ETextureOwner::Planet);
    };
    // The names also show which loads reached the device: the missing file used none up, so the
    // PNG gets 2.
    EXPECT_EQ(load(u"sky.stx", ETextureFile::Compressed), 1u);
    EXPECT_EQ(load(u"sea.stx", ETextureFile::Compressed), kNoDeviceObject);
    EXPECT_EQ(load(u"globe.png", ETextureFile::Png), 2u);
    EXPECT_EQ(m_device.param.width, 3);
    // The depth asked for decides the format, not the 24 bits of the picture.
    EXPECT_EQ(m_device.param.format, TColorFormat::Rgb565);
    // The kind is taken as the caller states it; a compressed file passed as PNG is refused.
    EXPECT_EQ(load(u"sky.stx", ETextureFile::Png), kNoDeviceObject);

    const auto loadStream = [&](const char* name, ETextureFile kind) {
        // Opens the file by its full path, so no search among the resources takes part here.
        z48PBinFile file(z48PWString(z48PATextRef(folder / name)), z48PBinFile::ReadOnly);
        return m_manager.LoadTextureFromStream(file, kind, z48POffscreen::clrDepth64k, {}, ETextureOwner::Planet);
    };
    ASSERT_TRUE(picture.SaveBMP(z48PWString(z48PATextRef(folder / "land.bmp"))));
    ASSERT_TRUE(picture.SaveJPEG(z48PWString(z48PATextRef(folder / "land.jpg")), 95));
    EXPECT_EQ(loadStream("land.bmp", ETextureFile::Bmp), 3u);
    EXPECT_EQ(loadStream("land.jpg", ETextureFile::Jpeg), 4u);
    EXPECT_EQ(loadStream("Data/Res/sky.stx", ETextureFile::Compressed), 5u);
    EXPECT_EQ(loadStream("Data/Res/globe.png", ETextureFile::Png), kNoDeviceObject) << "only from a file";
}
