// Sounds that are handed to listeners and players.
#pragma once

#include <span>

#include "Engine/Api/Sound.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Platform/Text/DString.h"

// For whoever plays it. Null without memory.
template <class Item>
z48Api::ISound* CopySound(const Item& item) {
    z48Api::ISound* copy;
    z48ApiImpl::Make<Item>(copy, item);
    return copy;
}

// A sound in a file, or in a part of one. The sounds that come from elsewhere are made of it.
class CNamedItem : public z48PHeapObject, public z48Api::ISound {
public:
    using EKind = z48Api::ISoundSource::EKind;

    explicit CNamedItem(EKind mimeType, z48PWTextRef path = u"", int32_t offset = 0, int32_t size = 0)
        : m_mimeType(mimeType), m_name(path), m_offset(offset), m_size(size) {}

    const z48PWString& GetName() const { return m_name; }
    void SetName(z48PWTextRef name) { m_name = name; }
    // Where in the file the sound lies. A size of 0 means all of it.
    int32_t GetOffset() const { return m_offset; }
    int32_t GetSize() const { return m_size; }

    EKind GetMimeType() const override { return m_mimeType; }
    bool IsValid() const override { return !m_name.IsEmpty(); }
    bool IsBundleSound() const override { return false; }
    z48Api::ISound* Clone() const override { return CopySound(*this); }
    void Release() override { delete this; }

private:
    EKind m_mimeType;
    z48PWString m_name;
    int32_t m_offset;
    int32_t m_size;
};

// Sounds of a voice, one after the other. The name is that of the voice's file.
class CBundleSoundItem final : public CNamedItem {
public:
    CBundleSoundItem() : CNamedItem(EKind::Ogg) {}

    const z48std::vector<uint16_t>& GetSoundIds() const { return m_ids; }
    void SetSoundIds(z48std::vector<uint16_t> ids) { m_ids = std::move(ids); }
    void AddSoundIds(std::span<const uint16_t> ids) { m_ids.insert(m_ids.end(), ids.begin(), ids.end()); }
    void ClearSoundIds() { m_ids.clear(); }

    bool IsValid() const override { return !m_ids.empty(); }
    bool IsBundleSound() const override { return true; }
    z48Api::ISound* Clone() const override { return CopySound(*this); }

private:
    z48std::vector<uint16_t> m_ids;
};

// A text to be spoken.
class CTextSoundItem final : public CNamedItem {
public:
    CTextSoundItem() : CNamedItem(EKind::Tts) {}

    const z48PWString& GetText() const { return m_text; }
    void SetText(z48PWTextRef text) { m_text = text; }

    bool IsValid() const override { return !m_text.IsEmpty(); }
    z48Api::ISound* Clone() const override { return CopySound(*this); }

private:
    z48PWString m_text;
};
