#include "Icon/Icon_Impl.h"

#include "Platform/StreamBase.h"
#include "Platform/Unbuilt.h"

namespace z48Api {

EApiResult IconImpl::Draw(IBitmap&, bool) const {
    Z48_UNBUILT(KNotSupported);
}
EApiResult IconImpl::DrawWithMask(IBitmap&, IBitmap&, uint8_t) const {
    Z48_UNBUILT(KNotSupported);
}

bool IconImpl::ReadFromStream(z48PStream& stream) {
    return stream.Read(m_id);
}
bool IconImpl::WriteToStream(z48PStream& stream) const {
    return stream.Write(m_id);
}

int32_t IconFileImpl::GetId() const {
    constexpr uint32_t kKindShift = 30, kImageFile = 2;
    const uint32_t hash = m_path.Hash() & ((1u << kKindShift) - 1);
    return m_path.IsEmpty() ? kNoId : static_cast<int32_t>(kImageFile << kKindShift | hash);
}

TScreenSize IconFileImpl::GetSize() const {
    Z48_UNBUILT({});
}
EApiResult IconFileImpl::Draw(IBitmap&, bool) const {
    Z48_UNBUILT(KNotSupported);
}
EApiResult IconFileImpl::DrawWithMask(IBitmap&, IBitmap&, uint8_t) const {
    Z48_UNBUILT(KNotSupported);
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
    m_icon.reset(icon ? icon->Clone() : nullptr);
}

}  // namespace z48Api
