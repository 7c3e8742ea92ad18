/*
 * Checks what single layers and the layer table hold: built-in colours, widths, fonts and numbers,
 * item keys, the list for users, the stored form of values and the sample icons. Most tests turn
 * one CLayer into layer after layer with Make and read it before the next reset. Getters give a
 * null result for what a layer lacks, so results are asserted before they are dereferenced in the
 * tables. Names and city symbols are drawn only after a TestPhone has been started.
 */
#include "Engine/Layers/Layer.h"

#include <set>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerTable.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using enum ILayerManager::EGroup;

namespace {

using Layers = PlatformTest;

// Resets the given object in place and returns it, so that a reset and a query fit in one
// expression. Later calls on the same variable still see this layer until the next Make.
CLayer& Make(CLayer& layer, ELayerGroup group, uint32_t index) {
    layer.Reset(group, index);
    return layer;
}

TEST_F(Layers, ComeWithTheirStyle) {
    static constexpr struct {
        ELayerGroup group;
        uint32_t layer;
        ELayerProperty property;
        TRgba day, night;
    } kColors[] = {
        {eRoads, 0, eColor0, 0xFF187CC8, 0xFF101C30},    {eRoads, 11, eColor1, 0xFFA0A0A0, 0xFF404040},
        {eRoutes, 2, eColor3, 0xFF802050, 0xFFF83078},   {eRoutes, 4, eColor1, 0xFF0FE4FF, 0xFF2FF3FF},
        {eGps, 2, eColor0, 0xFF181C18, 0x40080808},      {eGps, 4, eColor1, 0xFF0000F8, 0x400000F8},
        {eAreas, 9, eColor3, 0xFFE0B490, 0xFF684030},    {eAreas, 17, eColor3, 0xFF203030, 0xFF000050},
        {eCities, 4, eColor2, 0xFF301C18, 0xFFF8E4E0},   {eSymbols, 13, eColor3, 0xFFF0C098, 0xFF502C20},
        {eSymbols, 17, eColor1, 0xFF505400, 0xFF080808},
    };
    CLayer layer;
    for (const auto& test : kColors) {
        SCOPED_TRACE(testing::Message() << test.group << '/' << test.layer << '/' << test.property);
        Make(layer, test.group, test.layer);
        ASSERT_TRUE(layer.GetColor(test.property, true));
        EXPECT_EQ(*layer.GetColor(test.property, true), test.day);
        EXPECT_EQ(*layer.GetColor(test.property, false), test.night);
        // Nothing has been set since the reset, so the default version has to equal the value in
        // use.
        EXPECT_EQ(*layer.GetColor(test.property, false, CLayer::EVersion::Default), test.night);
    }

    // Values need not grow with the step: route layer 2 falls from 5.2899 at step 20 to 0.878 at
    // step 21. Each step therefore has a value of its own that cannot be derived from its
    // neighbours.
    static constexpr struct {
        ELayerGroup group;
        uint32_t layer, step;
        float width, outline;
    } kWidths[] = {
        {eRoads, 0, 0, 0.0529f, 0.2116f},   {eRoads, 0, 21, 13.225f, 0.6876f},  {eRoads, 2, 6, 0.2116f, 0.0005f},
        {eRoads, 10, 15, 0.7408f, 0.2116f}, {eRoutes, 2, 20, 5.2899f, 0.2644f}, {eRoutes, 2, 21, 0.878f, 0.2644f},
        {eRoutes, 4, 10, 0, 0.2644f},       {eAreas, 10, 12, 0.25f, 0},         {eAreas, 14, 15, 0.2116f, 0},
    };
    for (const auto& test : kWidths) {
        SCOPED_TRACE(testing::Message() << test.group << '/' << test.layer << '/' << test.step);
        const TLayerWidth* width = Make(layer, test.group, test.layer).GetWidthAtZoom(test.step);
        ASSERT_TRUE(width);
        EXPECT_EQ(width->width, test.width);
        EXPECT_EQ(width->outline, test.outline);
        // The level stored with a width has to be the one that the shared table gives for the same
        // step.
        EXPECT_EQ(width->zoomLevel, g_LineWidthAltitudes[test.step]);
    }

    static constexpr struct {
        ELayerGroup group;
        uint32_t layer, step;
        float size;
    } kFonts[] = {
        {eSymbols, 11, 10, 2.82f}, {eSymbols, 11, 11, 1.82f}, {eSymbols, 11, 12, 2.82f}, {eCities, 0, 9, 3.5915f},
        {eCities, 0, 21, 3.5919f}, {eAreas, 12, 13, 2.82f},   {eSymbols, 18, 7, 2.02f},
    };
    for (const auto& test : kFonts) {
        const TLayerFont* font = Make(layer, test.group, test.layer).GetFontAtZoom(test.step);
        ASSERT_TRUE(font) << test.group << '/' << test.layer;
        EXPECT_EQ(font->size, test.size) << test.group << '/' << test.layer << '/' << test.step;
    }

    EXPECT_EQ(*Make(layer, eRoutes, eTurnArrow).GetFloat(eFloat0), 1.8226f);
    EXPECT_EQ(*layer.GetFloat(eFloat1), 0.8934f);
    EXPECT_EQ(*Make(layer, ePois, eVeryImportantPoi).GetFloat(eFloat1), 2.6f);
    EXPECT_EQ(*Make(layer, eCities, 1).GetInteger(eInteger0), 0);
    EXPECT_EQ(*layer.GetInteger(eInteger1), 1);
    EXPECT_EQ(*Make(layer, eRoads, 9).GetIntegerAtZoom(21), 1);
}

TEST_F(Layers, LackWhatTheyAreNotDrawnWith) {
    CLayer layer;
    EXPECT_FALSE(Make(layer, eAreas, 0).GetWidthAtZoom(0));
    EXPECT_FALSE(layer.GetColor(eColor0, true));
    EXPECT_FALSE(layer.GetColor(eInteger1, true)) << "of another type";
    // Steps run from 0 to KNumZoomLevels - 1, so this is the first one out of range.
    EXPECT_FALSE(layer.GetFontAtZoom(KNumZoomLevels));
    EXPECT_FALSE(layer.SetColor(eColor0, 1, true));
    // The values of this one are only kept in scheme files.
    EXPECT_FALSE(Make(layer, eAreas, 13).GetColor(eColor1, true));
    // The items exist although the colour getter gives nothing for this layer. Area layer 16 is
    // the opposite case: it has no items at all, but still an icon.
    EXPECT_EQ(layer.GetItemsCount(), 24);
    EXPECT_EQ(Make(layer, eAreas, 16).GetItemsCount(), 0);
    EXPECT_TRUE(layer.GetIcon());
    EXPECT_FALSE(layer.GetItem(0));
}

TEST_F(Layers, KeepTheKeysThatSchemeFilesKnow) {
    CLayerTable layers;
    std::set<uint32_t> keys;
    for (const CLayer& layer : layers) {
        // The insertion reports false for a key that is already in the set, so keys must be unique
        // across the whole table and not just within a layer.
        for (const CLayerItem& item : layer.GetItems()) EXPECT_TRUE(keys.insert(item.GetKey()).second);
    }
    EXPECT_EQ(keys.size(), 1712u);
    EXPECT_EQ(layers.Find(eRoutes, eRouteRoadBlock)->GetItems()[7].GetKey(), 0x51030001u);
    // The lower half of the key holds the zoom step: item 25 follows four colours, so it is step
    // 21, or 0x15.
    EXPECT_EQ(layers.Find(eRoads, 10)->GetItems()[25].GetKey(), 0x04040015u);
    EXPECT_EQ(layers.Find(ePois, eSafetyCameraPoi)->GetItems()[0].GetKey(), 0x42460000u);
}

TEST_F(Layers, AreListedForUsers) {
    static constexpr struct {
        ELayerGroup group;
        std::initializer_list<int32_t> layers;
    } kCases[] = {{eGps, {0, 1, 2, 4}}, {eAreas, {0, 1, 3, 4, 5, 6, 7, 10, 11, 12, 14, 15, 16, 17}}};
    for (const auto& test : kCases) {
        int32_t item = 0;
        // The list closes the gaps between layer numbers: GPS has no layer 3 in it, so place 3 is
        // layer 4. After the loop the counter is the number of entries, which has to equal
        // CountListed.
        for (const int32_t layer : test.layers) EXPECT_EQ(CLayerTable::FindListed(test.group, item++), layer);
        EXPECT_EQ(CLayerTable::CountListed(test.group), item);
    }
    EXPECT_EQ(CLayerTable::CountListed(7), 0);
    EXPECT_EQ(CLayerTable::FindListed(eRoads, -1), -1);

    CLayer layer;
    EXPECT_EQ(z48PWString(Make(layer, eRoutes, eRouteRoadBlock).GetName().GetData()), u"Road block");
    EXPECT_EQ(z48PWString(Make(layer, ePois, 0).GetName().GetData()), u"");
}

TEST_F(Layers, OfferTheirValuesToEditors) {
    CLayer layer;
    // The item belongs to the layer and is a view of it, so what is set through it shows in
    // GetWidthAtZoom.
    ILayerItem& item = *Make(layer, eRoads, 0).GetItem(4 + 21);
    TLayerWidth width;
    EXPECT_EQ(item.GetCurrentValue().GetWidth(width), KNoError);
    EXPECT_EQ(width.zoomLevel, 105);
    EXPECT_EQ(item.GetCurrentValue().SetWidth({1, 2, 3}), KNoError);
    // Editors see zoom levels 17 lower than the layer stores them, so the 3 set through the item
    // is 20 here.
    EXPECT_EQ(layer.GetWidthAtZoom(21)->zoomLevel, 20);
    EXPECT_EQ(item.GetDefaultValue().GetWidth(width), KNoError);
    EXPECT_EQ(width.width, 13.225f);
    EXPECT_EQ(item.GetMaximumValue().GetWidth(width), KNoError);
    EXPECT_EQ(width.outline, 27);
    TRgba color = 5;
    // A width item refuses to be read or written as a colour and leaves the output at 5.
    EXPECT_EQ(item.GetCurrentValue().GetColor(color), KNotSupported);
    EXPECT_EQ(item.GetCurrentValue().SetColor(1), KNotSupported);
    EXPECT_EQ(color, 5u);

    layer.SetColor(eColor1, 0x80573412, true);
    layer.QuantizeColors();
    // The lowest three bits of red and blue and two of green are cleared: 0x57 becomes 0x50, 0x34
    // stays and 0x12 becomes 0x10. Alpha is not rounded.
    EXPECT_EQ(*layer.GetColor(eColor1, true), 0x80503410u);
}

TEST_F(Layers, ReadBackTheStoredFormOfValues) {
    CLayer layer;
    Make(layer, eAreas, eWaterPolyline);
    for (const int32_t index : {0, 6, 28, 29}) {
        const CLayerValue& value = layer.GetItems()[index].GetCurrentValue();
        z48PBinMem stream;
        CLayerValue read;
        // Writing leaves the stream at its end, so it has to be rewound before reading. The
        // operands run from left to right, which keeps that order.
        ASSERT_TRUE(value.WriteToStream(stream) && stream.SeekToBegin() && read.ReadFromStream(stream));
        EXPECT_EQ(read.GetType(), value.GetType());
        // Reading must use up exactly what was written; otherwise values stored one after the
        // other would get out of step.
        EXPECT_EQ(stream.Tell(), stream.GetSize());
        z48PBinMem again;
        ASSERT_TRUE(read.WriteToStream(again));
        EXPECT_TRUE(z48PStream::Compare(stream, again));
        // One byte less has to make the read fail rather than yield a value that is only partly
        // filled.
        stream.SetSize(stream.GetSize() - 1);
        EXPECT_FALSE(stream.SeekToBegin() && read.ReadFromStream(stream));
    }
    const uint8_t unknown[] = {5, 0, 0, 0, 0};
    z48PBinMem stream{std::span<const uint8_t>(unknown)};
    EXPECT_FALSE(CLayerValue().ReadFromStream(stream));
}

TEST_F(Layers, ShowASampleInTheirColours) {
    CLayer layer;
    // Captures the layer by reference, so each call draws it as it is at that moment, with the
    // latest reset and choice of day or night.
    const auto draw = [&](int32_t x, uint32_t expected) {
        TestBitmap bitmap(20, 10, IRenderContext::EEncoding::Rgba32);
        EXPECT_EQ(layer.GetIcon()->Draw(bitmap, true), KNoError);
        // Blending may lose the lowest bit.
        for (int shift = 0; shift < 32; shift += 8) {
            // The shift binds tighter than the mask, so this compares one byte at a time, and a
            // difference in one channel cannot carry into the next.
            EXPECT_NEAR(bitmap.Get(x, 5) >> shift & 0xFF, expected >> shift & 0xFF, 1) << x << " byte " << shift / 8;
        }
    };
    // Pixels have red and blue the other way round.
    Make(layer, eRoads, 0);
    draw(0, 0xFF000000);
    draw(5, 0xFFF8C040);
    // This is colour 0 of the road, 0xFF187CC8, with its outer bytes 0x18 and 0xC8 exchanged.
    draw(15, 0xFFC87C18);
    layer.SetIconDay(false);
    draw(5, 0xFF904018);

    // It has a sample, but no colours for it.
    TestBitmap bitmap(20, 10, IRenderContext::EEncoding::Rgb24, 7);
    EXPECT_EQ(Make(layer, eAreas, 16).GetIcon()->Draw(bitmap, true), KFailed);
    // A failed draw leaves the bitmap as it was, filled with 7.
    EXPECT_EQ(bitmap.Get(5, 5), 0x070707u);

    // The copy is owned by the caller, hence the Release below.
    IIcon* const copy = layer.GetIcon()->Clone();
    EXPECT_EQ(copy->Draw(bitmap, true), KFailed);
    EXPECT_EQ(m_log.Count("Assert - \"m_pLayer\""), 2u);
    copy->Release();

    EXPECT_FALSE(Make(layer, ePois, 0).GetIcon());
    // For a layer without an icon this is only logged.
    layer.SetIconDay(true);
    EXPECT_EQ(m_log.Count("Assert - \"m_pIcon\""), 1u);
}

TEST(LayersOnAPhone, ShowNamesAsTextsInTheMapsFont) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    TestLayerView view;
    CLayer layer;
    layer.SetView(view);
    TestBitmap bitmap(60, 30, IRenderContext::EEncoding::Rgb24, 0xFF);
    // The view has no font yet, so the name cannot be drawn. The view is set once and stays with
    // the layer through the resets that follow.
    EXPECT_EQ(Make(layer, eSymbols, 0).GetIcon()->Draw(bitmap, true), KNotAvailable);

    const TestMap map(phone);
    view.font = z48GetRenderer()->GetFontRenderer();
    for (const uint32_t symbol : {0, 1}) {  // the second has a sign behind it
        ASSERT_EQ(Make(layer, eSymbols, symbol).GetIcon()->Draw(bitmap, true), KNoError);
        recti ink;
        for (int32_t y = 1; y < 29; ++y) {
            for (int32_t x = 1; x < 59; ++x) {
                // Collects the bounds of the dark pixels, those with a top byte below 0x40,
                // leaving out the outermost rows and columns. Their centre is then compared with
                // that of the bitmap, 30 and 15.
                if (bitmap.Get(x, y) < 0x400000) ink.Union({x, y, x + 1, y + 1});
            }
        }
        EXPECT_NEAR(ink.GetCenter().x, 30, 2);
        EXPECT_NEAR(ink.GetCenter().y, 15, 3);
        EXPECT_GT(ink.GetHeight(), 10);
        // The corner must stay white for symbol 0 and must be painted over for symbol 1.
        EXPECT_EQ(bitmap.Get(0, 0) == 0xFFFFFF, symbol == 0);
    }
}

TEST(LayersOnAPhone, ShowCitiesAsSymbols) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    CLayer layer;
    TestBitmap bitmap(40, 40, IRenderContext::EEncoding::Rgb24, 0xFF);
    ASSERT_EQ(Make(layer, eCities, 1).GetIcon()->Draw(bitmap, true), KNoError);
    // Its colour over white: red 0x18, green 0x28, blue 0x20.
    bool hasColor = false;
    for (int32_t i = 0; i < 40 * 40; ++i) {
        const uint32_t pixel = bitmap.Get(i % 40, i / 40);
        // The mask ignores the lowest bit of each channel, so 0x192921 counts as the colour too.
        hasColor |= (pixel & 0xFEFEFE) == 0x182820;
        // Blending with white can only lighten the colour, so no pixel may have less red or blue
        // than the colour itself.
        EXPECT_GE(pixel >> 16, 0x18u);
        EXPECT_GE(pixel & 0xFF, 0x20u);
    }
    EXPECT_TRUE(hasColor);
}

}  // namespace
