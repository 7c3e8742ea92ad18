// How loud sounds are and how long they may take.
#pragma once

#include "Engine/Api/Sound.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48ApiImpl {

class CVolumeSettingsImpl final : public z48Api::IVolumeSettings, public z48PHeapObject {
public:
    int32_t GetLevel() const override { return m_level; }
    void SetLevel(int32_t level) override {
        if (level >= 0 && level <= 10) m_level = level;
    }
    int32_t GetSecondValue() const override { return m_seconds; }
    void SetSecondValue(int32_t seconds) override { m_seconds = seconds; }

private:
    int32_t m_level = 5;
    int32_t m_seconds = 0;
};

}  // namespace z48ApiImpl
