// Turns icons into pictures. Most icons are drawn in every frame, so the last pictures are kept. Engine thread only.
#pragma once

#include <array>

#include "Engine/Api/Icon.h"
#include "Icon/Icon_DB_Service.h"
#include "Icon/Icon_Loader.h"

namespace z48Api::Icon {

class Service final : public z48PHeapObject, public IIconDatabase {
public:
    // The icons that come with the engine, before anything else is asked for.
    EApiResult OpenReadOnlyResource(z48PWTextRef path) { return m_database.OpenReadOnlyResource(path); }
    // The file that takes the user's icons. When it can't be had, each new icon tries again.
    bool RegisterIconResource(const z48PWString& path);
    // Other files have taken the places of both.
    EApiResult Reopen(z48PWTextRef readOnlyPath);

    EApiResult CreateIcon(IIcon*& icon, int32_t id) override;
    EApiResult GetIconAt(IIcon*& icon, int32_t index) override;
    int32_t GetIconCount() const override { return m_database.GetIconCount(); }
    int32_t AddUserIcon(const IString& path) override;
    EApiResult RemoveIcon(const IIcon& icon) override;
    EApiResult IsIconValid(const IIcon& icon) const override;
    EApiResult IsIconIdValid(int32_t id) const override;

    // The icon in that size, with 16, 24 or 32 bits a pixel. The picture is lent until the next one is asked for; null
    // when there is none.
    const z48POffscreen* GetCachedImage(const IIcon& icon, int32_t width, int32_t height,
                                        z48POffscreen::PColorDepth depth);
    // The same into an offscreen of the caller's, past the pictures that are kept.
    EApiResult ReadImage(z48POffscreen& image, int32_t width, int32_t height, z48POffscreen::PColorDepth depth,
                         const IIcon& icon);
    // The size that the icon has by itself.
    EApiResult GetIconSize(TScreenSize& size, const IIcon& icon);

    // At the size of the bitmap.
    EApiResult DrawIcon(IBitmap& bitmap, const IIcon& icon, bool blend);
    // The mask is black where the icon is opaque and white where there is nothing of it.
    EApiResult DrawIconWithMask(IBitmap& bitmap, IBitmap& mask, const IIcon& icon);

    // For icons of the kinds OfHost and ImageFile. The loader must outlive the service.
    void SetLoader(uint32_t kind, Loader* loader);
    bool HasLoader(uint32_t kind) const { return kind < m_loaders.size() && m_loaders[kind]; }

private:
    static constexpr size_t kPictures = 32;
    // Larger ones go again once they are drawn.
    static constexpr int32_t kMostKeptPixels = 16384;

    struct TKey {
        int32_t id = IIcon::kNoId;
        int32_t width = 0;
        int32_t height = 0;
        z48POffscreen::PColorDepth depth{};

        bool operator==(const TKey&) const = default;
    };
    struct TPicture {
        TKey key;
        uint64_t lastUse = 0;
        z48POffscreen image;
    };

    // Null, and a log line, for a kind that has none.
    Loader* FindLoader(const IIcon& icon) const;
    EApiResult FindPicture(TPicture*& picture, const BaseIconImpl& icon, const TKey& key);

    DB::Service m_database;
    FileLoader m_files;
    std::array<Loader*, 3> m_loaders = {&m_database, nullptr, &m_files};  // by the kind of icon
    std::array<TPicture, kPictures> m_pictures;
    uint64_t m_uses = 0;
    z48PWString m_userPath;
    int32_t m_userResource = -1;
};

}  // namespace z48Api::Icon
