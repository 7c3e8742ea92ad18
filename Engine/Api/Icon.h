// Icons and the database that holds them.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IIcon {
public:
    static constexpr int32_t kNoId = -1;

    virtual ~IIcon() = default;
    // The top byte is 0 for an icon that is not one of the engine's own. The engine refuses to draw such icons.
    virtual uint32_t GetImplementationTag() const = 0;
    virtual int32_t GetId() const = 0;
    virtual void Assign(const IIcon& other) = 0;

    virtual TScreenSize GetSize() const = 0;
    // At the size of the image. With blend what lies under transparent parts shows through.
    virtual EApiResult Draw(IBitmap& image, bool blend) const = 0;
    virtual EApiResult DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t flag) const = 0;

    // A new icon of the same kind, or null.
    virtual IIcon* Clone() const = 0;
    virtual void Release() = 0;
};

class IIconDatabase {
public:
    virtual ~IIconDatabase() = default;

    virtual EApiResult CreateIcon(IIcon*& icon, int32_t id) = 0;
    virtual EApiResult GetIconAt(IIcon*& icon, int32_t index) = 0;
    virtual int32_t GetIconCount() const = 0;

    // Keeps an image file among the user's icons: its id, or a negative code.
    virtual int32_t AddUserIcon(const IString& path) = 0;
    virtual EApiResult RemoveIcon(const IIcon& icon) = 0;

    virtual EApiResult IsIconValid(const IIcon& icon) const = 0;
    virtual EApiResult IsIconIdValid(int32_t id) const = 0;
};

}  // namespace z48Api
