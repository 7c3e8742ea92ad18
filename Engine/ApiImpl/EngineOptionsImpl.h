// The switches of the engine. All but that of the renderer are only kept.
#pragma once

#include "Engine/Api/EngineOptions.h"
#include "Engine/ApiImpl/Values/ListImpl.h"

namespace z48ApiImpl {

class CEngineOptionsImpl final : public z48Api::IEngineOptions {
public:
    static constexpr int32_t kRendererOption = 8;

    // There are none before.
    void Fill();

    const z48Api::IList<z48Api::TEngineOption>& GetOptions() const override { return m_options; }
    bool SetOption(int32_t id, bool on, int32_t value) override;
    // Null when there is no such option.
    const z48Api::TEngineOption* GetOption(int32_t id) const;

private:
    CListImpl<z48Api::TEngineOption> m_options;
};

}  // namespace z48ApiImpl
