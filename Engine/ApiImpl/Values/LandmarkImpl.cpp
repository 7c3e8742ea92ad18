/*
 * Copies, clears and streams a place, and looks after the numbers that the engine keeps among its
 * texts. Copying runs through AssignContent, which drops both ids; Assign puts them back
 * afterwards. Reading starts from a cleared place and takes the fields in the order in which
 * WriteToStream puts them. The hexadecimal values are found in two steps, first the last text that
 * starts with the key, then the name within that text.
 */
#include "Engine/ApiImpl/Values/LandmarkImpl.h"

#include "Platform/IO/CompactInt.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/SString.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

// The list makes all its texts itself.
const CStringImpl& AsOwn(const IString& text) {
    return static_cast<const CStringImpl&>(text);
}

}  // namespace

void CLandmarkImpl::Assign(const ILandmark& other) {
    if (&other == this) return;
    // Must come before the ids are copied, because it sets both to -1.
    AssignContent(other);
    m_id = other.GetId();
    m_storeId = other.GetStoreId();
}

void CLandmarkImpl::AssignContent(const ILandmark& other) {
    // Stands ahead of the self check, so a place assigned to itself keeps its content but loses
    // its ids.
    m_id = m_storeId = -1;
    if (&other == this) return;
    SetName(TextOf(other.GetName()));
    SetDescription(TextOf(other.GetDescription()));
    SetQualifiedCoordinates(other.GetQualifiedCoordinates());
    SetArea(other.GetArea());
    SetIcon(other.GetIcon());
    SetAddressInfo(other.GetAddressInfo());
    SetPicturePath(TextOf(other.GetPicturePath()));
    SetTimestamp(other.GetTimestamp());
    SetContactInfo(other.GetContactInfo());
    SetTexts(other.GetTextList());
    // Only this class carries a mark; a place of another implementation leaves it at -1.
    const auto* own = dynamic_cast<const CLandmarkImpl*>(&other);
    userMark = own ? own->userMark : -1;
    resultKind = 5;
}

void CLandmarkImpl::Clear() {
    m_id = m_storeId = userMark = -1;
    resultKind = 5;
    m_name.Text().Clear();
    m_description.Text().Clear();
    m_coordinates.Reset();
    m_area.Reset();
    m_icon.Attach(nullptr);
    m_address.Clear();
    m_picturePath.Text().Clear();
    m_timestamp.Reset();
    m_contact.Clear();
    m_texts.Clear();
}

int32_t CLandmarkImpl::GetHashNumber() const {
    for (const IString& item : m_texts) {
        const z48PWString& text = AsOwn(item).Text();
        // The first such text wins. "##12" is read from its third character and gives 12, while a
        // bare "##" is passed over.
        if (text.GetLength() > 2 && text.View().starts_with(u"##")) return text.ToInt(2);
    }
    return -1;
}

// Searches backwards, so of several texts with the key the newest counts. With no match, or an
// empty list, the index runs down to -1.
int32_t CLandmarkImpl::FindLastText(z48PWTextRef key) const {
    int32_t index = m_texts.GetCount() - 1;
    while (index >= 0 && !AsOwn(*m_texts.Get(index)).Text().View().starts_with(key.View())) --index;
    return index;
}

int32_t CLandmarkImpl::GetTextHexValue(z48PWTextRef key, z48PWTextRef name) const {
    const int32_t index = FindLastText(key);
    if (index < 0) return -1;
    const z48PWString& text = AsOwn(*m_texts.Get(index)).Text();
    const int32_t place = text.Find(name);
    if (place < 0) return -1;
    // With the name "_MA", "Z48_ESD_MA1f_MC2" has its place at 7, and the digits start at 7 + 3 =
    // 10, giving 1f, or 31.
    return static_cast<int32_t>(z48ParseHex(text.View().substr(static_cast<size_t>(place) + name.size())));
}

bool CLandmarkImpl::SetTextHexValue(z48PWTextRef key, z48PWTextRef name, int32_t value) try {
    z48PWString written;
    written.Format(u"%s%x", name.View(), value);
    // Add answers zero for success. The new text is the key alone, and the value is appended to it
    // below.
    if (FindLastText(key) < 0 && m_texts.Add(CStringImpl(key))) return false;
    z48PWString& text = static_cast<CStringImpl*>(m_texts.Get(FindLastText(key)))->Text();
    const auto nameLength = static_cast<int32_t>(name.size());
    if (const int32_t place = text.Find(name); place >= 0) {
        // The old value goes together with its name, and the new one lands at the end: setting
        // "_MA" to 32 turns "Z48_ESD_MA1f_MC2" into "Z48_ESD_MC2_MA20". The order of values within
        // a text therefore means nothing.
        int32_t end = place + nameLength;
        while (z48HexDigit(text[end]) >= 0) ++end;
        text.Delete(place, end - place);
    }
    if (value != -1) text.Append(written);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

bool CLandmarkImpl::Read(z48PStream& stream, ELandmarkFields fields) {
    // Fields that are not reached stay empty, and the ids are -1 afterwards, since the stream
    // doesn't hold them.
    Clear();
    IconImpl icon;
    if (!m_name.ReadFromStream(stream) || !m_description.ReadFromStream(stream) ||
        !m_coordinates.ReadFromStream(stream) || !m_area.ReadFromStream(stream) || !icon.ReadFromStream(stream)) {
        return false;
    }
    m_icon.Assign(icon);
    // The stream now stands in the middle of the record, so the next place can't be read from
    // here.
    if (fields == ELandmarkFields::UpToIcon) return true;

    uint16_t texts;
    if (!m_address.ReadFromStream(stream) || !m_picturePath.ReadFromStream(stream) ||
        !m_timestamp.ReadFromStream(stream) || !m_contact.ReadFromStream(stream) ||
        !ReadCompactInt16(stream, texts, false)) {
        return false;
    }
    // Each takes at least a byte, so a wrong number ends with the stream.
    for (; texts > 0; --texts) {
        CStringImpl text;
        if (!text.ReadFromStream(stream) || m_texts.Add(text)) return false;
    }
    return true;
}

// The icon is written as its id even when it comes from an image file: readers expect nothing else there.
bool CLandmarkImpl::WriteToStream(z48PStream& stream) const {
    // An icon with the id kNoId goes out as kDefaultIcon, so after reading the place has icon 105
    // as if it were its own.
    const int32_t icon = m_icon.GetId();
    const bool written =
        m_name.WriteToStream(stream) && m_description.WriteToStream(stream) && m_coordinates.WriteToStream(stream) &&
        m_area.WriteToStream(stream) && IconImpl(icon == IIcon::kNoId ? kDefaultIcon : icon).WriteToStream(stream) &&
        m_address.WriteToStream(stream) && m_picturePath.WriteToStream(stream) && m_timestamp.WriteToStream(stream) &&
        m_contact.WriteToStream(stream) && WriteCompactInt16(stream, static_cast<uint32_t>(m_texts.GetCount()), false);
    if (!written) return false;
    for (const IString& text : m_texts) {
        if (!AsOwn(text).WriteToStream(stream)) return false;
    }
    return true;
}

}  // namespace z48ApiImpl
