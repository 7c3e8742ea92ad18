// make_gallery CARD FOLDER: draws a sheet for each family of things that the renderer draws, to be looked at.
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "tests/gallery/Sheet.h"

int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "usage: make_gallery CARD FOLDER\n");
        return 2;
    }
    const std::string card = std::filesystem::absolute(arguments[1]), folder = arguments[2];
    const struct {
        const char* name;
        int32_t rows;
        std::function<void(Sheet&)> draw;
    } families[] = {
        {"lines", 2, DrawLines},
        {"areas", 1, DrawAreas},
        {"scripts", 3, DrawScripts},
        {"turned-texts", 1, DrawTurnedTexts},
        {"icons", 2, [&](Sheet& sheet) { DrawIcons(sheet, card); }},
        {"shields", 1, [&](Sheet& sheet) { DrawShields(sheet, card); }},
        {"day-and-night", 2, DrawDayAndNight},
    };

    std::filesystem::create_directories(folder);
    z48Platform::Init();
    bool isWell = true;
    for (const auto& family : families) {
        Sheet sheet(family.rows);
        family.draw(sheet);
        isWell &= sheet.Save(folder + '/' + family.name + ".png");
    }
    z48Platform::Done();
    // The surface reports the errors of GL as those of a test.
    return isWell && !testing::Test::HasFailure() ? 0 : 1;
}
