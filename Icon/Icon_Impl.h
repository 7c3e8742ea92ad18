// The icons that the engine hands out.
#pragma once

#include <memory>

#include "Engine/Api/Icon.h"
#include "Engine/Api/Serializable.h"
#include "Platform/Text/DString.h"

class CSpecialIcon;

namespace z48Api {

class BaseIconImpl;
class CIconContainer;
class IconFileImpl;
class IconImpl;

// One of the engine's own icons, as what it is. Each question is answered by the class that it is for; the others log
// and answer null. Whoever holds an icon of the API asks through the functions below.
class IIconBase : public IIcon, public z48PHeapObject {
public:
    uint32_t GetImplementationTag() const override { return 0xFF000000; }

    virtual const BaseIconImpl* GetBaseIconImpl() const;
    virtual const IconImpl* GetIconDbImpl() const;
    virtual const IconFileImpl* GetIconFileImpl() const;
    virtual const CIconContainer* GetIconContainer() const;
    virtual const CSpecialIcon* GetSpecialIcon() const;

    // Null for none, and for an icon that someone else has implemented.
    static const IIconBase* GetIIconBase(const IIcon* icon);
};

// These look into containers.
const BaseIconImpl* GetBaseIconImpl(const IIcon* icon);  // of the database or a file
const IconImpl* GetIconDbImpl(const IIcon* icon);
const IconFileImpl* GetIconFileImpl(const IIcon* icon);
const CIconContainer* GetIconContainer(const IIcon* icon);
const CSpecialIcon* GetSpecialIcon(const IIcon* icon);

// An icon whose picture comes from the icon service.
class BaseIconImpl : public IIconBase, public ISerializable {
public:
    const BaseIconImpl* GetBaseIconImpl() const override { return this; }
    // To no icon.
    virtual void Reset() = 0;

    // Where icons of both kinds are stored, this stands before each.
    enum EStreamKind : uint8_t { InDatabase = 0, ImageFile = 1 };
    virtual uint8_t GetStreamKind() const = 0;
    virtual uint32_t GetStreamSize() const = 0;  // bytes, without the kind

    EApiResult Draw(IBitmap& image, bool blend) const override;
    EApiResult DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t flag) const override;
    void Release() override { delete this; }
};

// An icon of the icon database, which is known by its id.
class IconImpl final : public BaseIconImpl {
public:
    explicit IconImpl(int32_t id = kNoId) : m_id(id) {}

    uint32_t GetImplementationTag() const override { return 0xFF000001; }
    const IconImpl* GetIconDbImpl() const override { return this; }
    int32_t GetId() const override { return m_id; }
    void SetId(int32_t id) { m_id = id; }
    void Assign(const IIcon& other) override { m_id = other.GetId(); }
    void Reset() override { m_id = kNoId; }
    // Of a place that was found, see GetPoiTypeIconIndex.
    void SetPoiTypeIcon(uint32_t type, uint32_t modifier);

    TScreenSize GetSize() const override { return {50, 50}; }
    IIcon* Clone() const override { return new IconImpl(m_id); }

    // The id, 32 bits.
    uint8_t GetStreamKind() const override { return InDatabase; }
    uint32_t GetStreamSize() const override { return sizeof m_id; }
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    int32_t m_id;
};

// The icon for a type of search result. Some types have further ones: the modifier is the kind of place then. -1 for
// none.
int32_t GetPoiTypeIconIndex(uint32_t type, uint32_t modifier);

// An icon out of an image file. Its id comes from the path.
class IconFileImpl final : public BaseIconImpl {
public:
    explicit IconFileImpl(z48PWTextRef path = u"") : m_path(path) {}

    const z48PWString& GetPath() const { return m_path; }

    uint32_t GetImplementationTag() const override { return 0xFF000002; }
    const IconFileImpl* GetIconFileImpl() const override { return this; }
    int32_t GetId() const override;
    // Stays the icon of its file.
    void Assign(const IIcon&) override {}
    void Reset() override { m_path.Clear(); }

    // That of the image; nothing when it can't be read.
    TScreenSize GetSize() const override;
    IIcon* Clone() const override { return new IconFileImpl(m_path); }

    // The path, as a counted string.
    uint8_t GetStreamKind() const override { return ImageFile; }
    uint32_t GetStreamSize() const override { return 2 * (static_cast<uint32_t>(m_path.GetLength()) + 2); }
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    z48PWString m_path;
};

// Owns an icon of any kind, or none.
class CIconContainer final : public IIconBase {
public:
    CIconContainer() = default;
    explicit CIconContainer(const IIcon& icon) { Assign(icon); }
    CIconContainer(const CIconContainer& other) : CIconContainer(static_cast<const IIcon&>(other)) {}
    CIconContainer& operator=(const CIconContainer& other) {
        Assign(other);
        return *this;
    }

    uint32_t GetImplementationTag() const override { return 0xFF000003; }
    const BaseIconImpl* GetBaseIconImpl() const override { return z48Api::GetBaseIconImpl(Get()); }
    const IconImpl* GetIconDbImpl() const override { return z48Api::GetIconDbImpl(Get()); }
    const IconFileImpl* GetIconFileImpl() const override { return z48Api::GetIconFileImpl(Get()); }
    const CIconContainer* GetIconContainer() const override { return this; }
    const CSpecialIcon* GetSpecialIcon() const override { return z48Api::GetSpecialIcon(Get()); }

    int32_t GetId() const override { return m_icon ? m_icon->GetId() : kNoId; }
    // Keeps a copy. Of another container that is a copy of what it holds.
    void Assign(const IIcon& other) override;
    // The icon itself; null when there is none.
    const IIcon* Get() const { return m_icon.get(); }
    // Takes the icon over; null empties the container.
    void Attach(IIcon* icon) { m_icon.reset(icon); }

    TScreenSize GetSize() const override { return m_icon ? m_icon->GetSize() : TScreenSize(); }
    EApiResult Draw(IBitmap& image, bool blend) const override {
        return m_icon ? m_icon->Draw(image, blend) : KNotFound;
    }
    EApiResult DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t flag) const override {
        return m_icon ? m_icon->DrawWithMask(image, mask, flag) : KNotFound;
    }

    IIcon* Clone() const override { return new CIconContainer(*this); }
    void Release() override { delete this; }

private:
    struct TRelease {
        void operator()(IIcon* icon) const { icon->Release(); }
    };

    std::unique_ptr<IIcon, TRelease> m_icon;
};

}  // namespace z48Api
