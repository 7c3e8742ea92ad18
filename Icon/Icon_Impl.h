// The icons that the engine hands out.
#pragma once

#include <memory>

#include "Engine/Api/Icon.h"
#include "Engine/Api/Serializable.h"
#include "Platform/DString.h"

namespace z48Api {

// An icon of the icon database, which is known by its id.
class IconImpl final : public IIcon, public ISerializable, public z48PHeapObject {
public:
    explicit IconImpl(int32_t id = kNoId) : m_id(id) {}

    uint32_t GetImplementationTag() const override { return 0xFF000001; }
    int32_t GetId() const override { return m_id; }
    void Assign(const IIcon& other) override { m_id = other.GetId(); }

    TScreenSize GetSize() const override { return {50, 50}; }
    EApiResult Draw(IBitmap& image, bool blend) const override;
    EApiResult DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t flag) const override;

    IIcon* Clone() const override { return new IconImpl(m_id); }
    void Release() override { delete this; }

    // The id, 32 bits.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    int32_t m_id;
};

// An icon out of an image file. Its id comes from the path.
class IconFileImpl final : public IIcon, public ISerializable, public z48PHeapObject {
public:
    explicit IconFileImpl(z48PWTextRef path = u"") : m_path(path) {}

    const z48PWString& GetPath() const { return m_path; }

    uint32_t GetImplementationTag() const override { return 0xFF000002; }
    int32_t GetId() const override;
    // Stays the icon of its file.
    void Assign(const IIcon&) override {}

    TScreenSize GetSize() const override;
    EApiResult Draw(IBitmap& image, bool blend) const override;
    EApiResult DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t flag) const override;

    IIcon* Clone() const override { return new IconFileImpl(m_path); }
    void Release() override { delete this; }

    // The path, as a counted string.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    z48PWString m_path;
};

// Owns an icon of any kind, or none.
class CIconContainer final : public IIcon, public z48PHeapObject {
public:
    CIconContainer() = default;
    explicit CIconContainer(const IIcon& icon) { Assign(icon); }
    CIconContainer(const CIconContainer& other) : CIconContainer(static_cast<const IIcon&>(other)) {}
    CIconContainer& operator=(const CIconContainer& other) {
        Assign(other);
        return *this;
    }

    uint32_t GetImplementationTag() const override { return 0xFF000003; }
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
