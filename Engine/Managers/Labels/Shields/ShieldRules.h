// How does a country show its road numbers? Countries are rows of the world map's table; a number's category is the one
// that its road gives it.
#pragma once

#include <optional>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"

struct TRoadNumberClass {
    int32_t country = 0;
    int32_t category = 0;
};

// Takes away what the shield itself tells, such as the letter before the digits. Answers where a second line begins,
// behind a blank; 0 when there is one line.
int32_t NormalizeRoadNumber(z48PWString& text, const TRoadNumberClass& number);
// Whether its shield says all without a text.
constexpr bool IsShownWithoutText(const TRoadNumberClass& number) {
    return number.country == 38 && number.category == 1;
}

// The room of a number's text, in pixels.
struct TShieldText {
    recti box;
    int32_t scale = 1;
    int32_t height = 0;  // of one line
    bool hasTwoLines = false;
};

struct TRoadShield {
    int32_t icon = 0;
    TRgba textColor = 0;
    std::optional<recti> ownBox;  // of a picture that does not just fill the text's box
};

// None for a number that gets a plain frame.
std::optional<TRoadShield> ChooseRoadShield(const TRoadNumberClass& number, const TShieldText& text);
