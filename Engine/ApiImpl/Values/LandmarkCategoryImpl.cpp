#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"

#include "Platform/Core/Assert.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

enum EIconKind : uint8_t { InDatabase = 0, ImageFile = 1 };

template <class Icon>
bool ReadIcon(z48PStream& stream, CIconContainer& to) {
    Icon icon;
    if (!icon.ReadFromStream(stream)) return false;
    to.Assign(icon);
    return true;
}

}  // namespace

void CLandmarkCategoryImpl::Assign(const ILandmarkCategory& other) {
    if (&other == this) return;
    m_id = other.GetId();
    SetName(TextOf(other.GetName()));
    if (const IIcon* icon = other.GetIcon()) {
        m_icon.Assign(*icon);
    } else {
        m_icon.Attach(nullptr);
    }
}

bool CLandmarkCategoryImpl::ReadFromStream(z48PStream& stream) {
    uint8_t kind;
    if (!stream.Read(m_name.Text()) || !stream.Read(kind)) return false;
    switch (kind) {
        case InDatabase:
            return ReadIcon<IconImpl>(stream, m_icon);
        case ImageFile:
            return ReadIcon<IconFileImpl>(stream, m_icon);
        default:
            return Z48_ASSERT(false);
    }
}

bool CLandmarkCategoryImpl::WriteToStream(z48PStream& stream) const {
    if (!stream.Write(m_name.Text())) return false;
    if (const auto* file = dynamic_cast<const IconFileImpl*>(m_icon.Get())) {
        return stream.Write(uint8_t{ImageFile}) && file->WriteToStream(stream);
    }
    return stream.Write(uint8_t{InDatabase}) && IconImpl(m_icon.Get() ? m_icon.GetId() : 0).WriteToStream(stream);
}

}  // namespace z48ApiImpl
