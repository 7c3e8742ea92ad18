// The picture of the lanes at a manoeuvre: a strip of square arrows, with broken lines between the lanes.
// Engine thread only.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/Navigation/Instruction/LaneInfo.h"
#include "Icon/Icon_Impl.h"

class CLayerMgr;
class CRenderer;

class CSpecialIcon final : public z48Api::IIconBase {
public:
    static constexpr int32_t kGeneratedId = -2;

    // One arrow of the strip.
    struct TKey {
        enum class EGroup : uint8_t { Left, Normal, Right };

        int32_t iconId = 0;
        EGroup group = EGroup::Normal;
        bool beginsLane = false;
        z48Api::TRgba color = 0;

        bool operator==(const TKey&) const = default;
    };

    // The lanes live as long as the icon is used; whoever copies both sets them anew.
    void SetLaneSource(const CLaneInfo* lanes) { m_lanes = lanes; }
    // Takes the colours that lanes have there now. Until then they are those that the engine comes with.
    void SetColors(const CLayerMgr& layers);
    bool HasLanes() const { return m_lanes && !m_lanes->IsEmpty(); }

    // The keys are the arrows as they were at this call. They are what is assigned, compared and made a texture of.
    void BuildKeys();
    bool IsEqual(const z48Api::IIcon& other) const;
    // A new texture, which the caller frees; kNoDeviceObject when it can't be made.
    uint32_t GetIconTexture(CRenderer& renderer) const;

    uint32_t GetImplementationTag() const override { return 0xFF000004; }
    const CSpecialIcon* GetSpecialIcon() const override { return this; }
    int32_t GetId() const override { return kGeneratedId; }
    void Assign(const z48Api::IIcon& other) override;

    // The proportions of the strip.
    z48Api::TScreenSize GetSize() const override;
    // As wide as the image, in place of all that was there.
    z48Api::EApiResult Draw(z48Api::IBitmap& image, bool blend) const override;
    z48Api::EApiResult DrawWithMask(z48Api::IBitmap&, z48Api::IBitmap&, uint8_t) const override {
        return z48Api::KNoError;
    }

    // It has the lanes as they are now, and may outlive their owner.
    IIcon* Clone() const override;
    void Release() override { delete this; }

private:
    z48std::vector<TKey> GetCurrentKeys() const;

    const CLaneInfo* m_lanes = nullptr;
    std::shared_ptr<const CLaneInfo> m_ownLanes;  // of a clone
    z48std::vector<TKey> m_keys;
    z48Api::TRgba m_plainColor = 0xFFD0D0D0;
    z48Api::TRgba m_chosenColor = 0xFF00D000;
};
