// A map with all its points of interest, and what its labels are.
#pragma once

#include <map>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestText.h"

class LabelledMap : public TestMap {
public:
    static constexpr int32_t kStreetLevel = 85;

    explicit LabelledMap(TestPhone& started, const vec2i& size = {480, 400}, TestMap* beside = nullptr)
        : TestMap(started, size.x, size.y, beside) {
        GetPreferences().GetCategoryFilter().AddStore(StoreId::kMapPois);
        Settle();
    }

    void SetDpi(int32_t dpi) {
        EXPECT_EQ(phone.GetEngine().GetCommonSettings()->SetDpi(dpi, dpi), z48Api::KNoError);
        Settle();
    }

    // Letters that are turned come out a shade different from another place in their texture.
    int32_t CountOtherPixels(const std::vector<uint32_t>& before) const {
        const std::vector<uint32_t> now = surface.Read();
        return std::inner_product(now.begin(), now.end(), before.begin(), 0, std::plus(), [](uint32_t a, uint32_t b) {
            return std::ranges::any_of(std::array{0, 8, 16}, [&](int32_t shift) {
                return std::abs(static_cast<uint8_t>(a >> shift) - static_cast<uint8_t>(b >> shift)) > 4;
            });
        });
    }

    // Of the view that is active.
    static const CPlacedLabels& GetPlaced() { return z48GetSceneMgr()->GetLabelMgr()->GetPlacedLabels(); }
    // Where each text stands; a name in pieces or on two lines is put together.
    static std::multimap<std::u16string, vec2i> GetTexts() {
        std::map<uint32_t, std::pair<std::u16string, vec2i>> labels;
        for (const auto& piece : GetPlaced().GetTexts())
            labels.try_emplace(piece.label, u"", piece.at).first->second.first += ToText(GetPlaced().GetText(piece));
        std::multimap<std::u16string, vec2i> texts;
        for (const auto& label : labels) texts.insert(label.second);
        return texts;
    }
    static bool Names(const std::u16string& text) { return GetTexts().contains(text); }
    static int64_t CountIcons(int32_t icon) {
        return std::ranges::count(GetPlaced().GetIcons(), icon, &CPlacedLabels::TIcon::id);
    }
    // Empty when it is not shown.
    static recti FindIcon(int32_t icon) {
        const auto found = std::ranges::find(GetPlaced().GetIcons(), icon, &CPlacedLabels::TIcon::id);
        return found == GetPlaced().GetIcons().end() ? recti() : found->box;
    }
};
