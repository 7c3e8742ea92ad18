/*
 * Copies a category and carries it to and from a stream, where a kind byte ahead of the icon tells
 * the reader which icon class to build. Assign takes the id along, but the stream leaves it out,
 * so a category that is read keeps the id it had before.
 */
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"

#include "Platform/Core/Assert.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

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
    // The name goes straight into the member: if the kind or the icon then fails, the new name
    // stands beside the old icon.
    if (!stream.Read(m_name.Text()) || !stream.Read(kind)) return false;
    switch (kind) {
        case BaseIconImpl::InDatabase:
            return ReadIcon<IconImpl>(stream, m_icon);
        case BaseIconImpl::ImageFile:
            return ReadIcon<IconFileImpl>(stream, m_icon);
        default:
            return Z48_ASSERT(false);
    }
}

bool CLandmarkCategoryImpl::WriteToStream(z48PStream& stream) const {
    // Stands in for a missing icon, or for one that is not a BaseIconImpl and so has no stream
    // form here.
    const IconImpl byId(m_icon.Get() ? m_icon.GetId() : 0);
    const auto* const own = dynamic_cast<const BaseIconImpl*>(m_icon.Get());
    const BaseIconImpl& icon = own ? *own : byId;
    return stream.Write(m_name.Text()) && stream.Write(icon.GetStreamKind()) && icon.WriteToStream(stream);
}

}  // namespace z48ApiImpl
