// The bar that tells how far a distance on the flat map is.
#pragma once

#include <optional>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Text/SString.h"

class CRenderer;

struct TScaleBar {
    int32_t length = 0;   // pixels
    z48PAText<32> label;  // "200 m"
};

// The longest bar that fits and stands for one digit and its zeros, where a pixel shows so much of the ground.
TScaleBar ComputeScaleBar(double metresPerPixel, bool imperial, int32_t maxWidth);

struct TScaleIndicator {
    // What the host may choose. Otherwise the text is centred and as large as there is room for.
    struct TTextStyle {
        enum EPosition : int32_t { Left = 0, Right = 2 };  // any other is the centre

        int32_t fontSize;
        int32_t position;
    };

    static constexpr int32_t kIcon = 119;
    static constexpr z48Api::TScreenSize kIconSize = {128, 64};

    z48Api::TRect area;  // of the screen: the bar at its top, the text below
    TScaleBar bar;
    uint32_t texture = kNoDeviceObject;  // of the icon
    std::optional<TTextStyle> textStyle;
    bool isNight = false;
};

// In screen space. Colour and render states stay as they are.
void DrawScaleIndicator(CRenderer& renderer, const TScaleIndicator& indicator);
