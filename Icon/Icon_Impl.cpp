/*
 * Tells engine code which of its own classes stands behind an icon of the API, and passes drawing
 * on to the icon service. The free functions check the implementation tag first and then ask the
 * icon through a virtual method; a container hands most of these questions to the icon it holds,
 * so callers needn't unwrap it. Icons of the database carry their id, while those of files derive
 * one from the path, and the service picks the loader by that id.
 */
#include "Icon/Icon_Impl.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Icon/Icon_Id.h"
#include "Icon/Icon_Service.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"

namespace z48Api {

// These base versions answer for classes that don't override them. Asking an IconImpl for its
// IconFileImpl, for example, logs an error and gives null, so callers must be ready for null.
const BaseIconImpl* IIconBase::GetBaseIconImpl() const {
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetBaseIconImpl() returns NULL");
    return nullptr;
}
const IconImpl* IIconBase::GetIconDbImpl() const {
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetIconDbImpl() returns NULL");
    return nullptr;
}
const IconFileImpl* IIconBase::GetIconFileImpl() const {
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetIconFileImpl() returns NULL");
    return nullptr;
}
const CIconContainer* IIconBase::GetIconContainer() const {
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetIconContainer() returns NULL");
    return nullptr;
}
const CSpecialIcon* IIconBase::GetSpecialIcon() const {
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetSpecialIcon() returns NULL");
    return nullptr;
}

const IIconBase* IIconBase::GetIIconBase(const IIcon* icon) {
    constexpr uint32_t kOwnMark = 0xFF000000;
    if (!icon) return nullptr;
    // The cast has no check of its own and rests on this test. The engine's classes have tags from
    // 0xFF000000 up; an icon implemented elsewhere must keep the top eight bits clear, as a single
    // one of them is enough to pass.
    if (icon->GetImplementationTag() & kOwnMark) return static_cast<const IIconBase*>(icon);
    Z48_LOG(Error, "<<ERROR>>IIconBase::GetIIconBase() - not a ZORVA 48 implementation");
    return nullptr;
}

const BaseIconImpl* GetBaseIconImpl(const IIcon* icon) {
    const IIconBase* base = IIconBase::GetIIconBase(icon);
    return base ? base->GetBaseIconImpl() : nullptr;
}
const IconImpl* GetIconDbImpl(const IIcon* icon) {
    const IIconBase* base = IIconBase::GetIIconBase(icon);
    return base ? base->GetIconDbImpl() : nullptr;
}
const IconFileImpl* GetIconFileImpl(const IIcon* icon) {
    const IIconBase* base = IIconBase::GetIIconBase(icon);
    return base ? base->GetIconFileImpl() : nullptr;
}
const CIconContainer* GetIconContainer(const IIcon* icon) {
    const IIconBase* base = IIconBase::GetIIconBase(icon);
    return base ? base->GetIconContainer() : nullptr;
}
const CSpecialIcon* GetSpecialIcon(const IIcon* icon) {
    const IIconBase* base = IIconBase::GetIIconBase(icon);
    return base ? base->GetSpecialIcon() : nullptr;
}

EApiResult BaseIconImpl::Draw(IBitmap& image, bool blend) const {
    // An icon without an id is turned down before the service is looked up, so KNotFound from here
    // can also mean that there is no service.
    if (GetId() == kNoId) return KBadArgument;
    Icon::Service* service = z48GetIconService();
    return service ? service->DrawIcon(image, *this, blend) : KNotFound;
}

EApiResult BaseIconImpl::DrawWithMask(IBitmap& image, IBitmap& mask, uint8_t) const {
    if (GetId() == kNoId) return KBadArgument;
    Icon::Service* service = z48GetIconService();
    return service ? service->DrawIconWithMask(image, mask, *this) : KNotFound;
}

void IconImpl::SetPoiTypeIcon(uint32_t type, uint32_t modifier) {
    m_id = GetPoiTypeIconIndex(type, modifier);
}

bool IconImpl::ReadFromStream(z48PStream& stream) {
    return stream.Read(m_id);
}
bool IconImpl::WriteToStream(z48PStream& stream) const {
    return stream.Write(m_id);
}

// Types 0 to 7 have a row of their own, so type 3 gives 178. For 11, 12, 20 and 0xFFFF the
// modifier is itself the index and must be below 88: type 11 with modifier 40 gives 40. The
// results are below 2^18, which makes them ids of kind InDatabase in group 0. An unknown type
// gives kNoId, which Draw later refuses with KBadArgument.
int32_t GetPoiTypeIconIndex(uint32_t type, uint32_t modifier) {
    constexpr uint32_t kPOI_NUM_TYPES = 88;
    if (type < 8) return static_cast<int32_t>(175 + type);
    switch (type) {
        case 8:
            return 108;
        case 11:
        case 12:
        case 20:
        case 0xFFFF:
            Z48_ASSERT(modifier < kPOI_NUM_TYPES);
            return static_cast<int32_t>(modifier);
        case 13:
            return 117;
        case 14:
        case 15:
        case 16:
        case 255:
            return 107;
        case 21:
            return 65;
        case 22:
            return 77;
        case 23:
            return 105;
        case 24:
            return 109;
        case 25:
            return 110;
        case 115:
            return 103;
        case 116:
            return 104;
        default:
            Z48_ASSERT_AS(false, "0");
            return IIcon::kNoId;
    }
}

int32_t IconFileImpl::GetId() const {
    // Keeps the low 30 bits, as the top two hold the kind: a hash of 5 becomes 0x80000005. The
    // hash runs through the bits of group and index alike, so GetGroup and GetIndex mean nothing
    // for such an id.
    const uint32_t hash = m_path.Hash() & ((1u << Icon::kKindShift) - 1);
    return m_path.IsEmpty() ? kNoId : Icon::MakeId(Icon::ImageFile, 0, hash);
}

TScreenSize IconFileImpl::GetSize() const {
    TScreenSize size;
    // The error code is dropped: without a service, or when the loader fails before it sets the
    // size, the caller gets the size as it was constructed. With the FileLoader each call loads
    // the image, so keep the result if it is needed often.
    if (Icon::Service* service = z48GetIconService()) service->GetIconSize(size, *this);
    return size;
}

bool IconFileImpl::ReadFromStream(z48PStream& stream) {
    return stream.Read(m_path);
}
bool IconFileImpl::WriteToStream(z48PStream& stream) const {
    return stream.Write(m_path);
}

void CIconContainer::Assign(const IIcon& other) {
    const auto* container = dynamic_cast<const CIconContainer*>(&other);
    const IIcon* icon = container ? container->m_icon.get() : &other;
    // The clone is made before reset releases the old icon, so a container can be assigned to
    // itself or be given the very icon it holds.
    m_icon.reset(icon ? icon->Clone() : nullptr);
}

}  // namespace z48Api
