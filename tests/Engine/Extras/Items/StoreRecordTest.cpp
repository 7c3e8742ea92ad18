/*
 * Feeds lines of name=value fields to the store's record parser and checks the typed record that
 * comes out, or that none does. Values may be plain, quoted or hex after 0x; the type field tells
 * folders from products, and fields that are missing leave their optional members empty.
 */
#include "Engine/Extras/Items/StoreRecord.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

class StoreRecord : public PlatformTest {};

}  // namespace

TEST_F(StoreRecord, ReadsAnEntryOfTheStore) {
    const auto record = TStoreRecord::Parse(
        "id=7 type=1 zone_id=3 drm_type=9 name=0x4dc3bc desc=\"Two words\" param_Rate=0x3432 iso3=gbr "
        "language_code=ENG language_native_name=0x456e67 size=5000000000 vc_group_id=2 major=3 minor=4 "
        "coverage=0x filename=0x2e2e2f2e2e5c612e6d6170 url=0x68747470733a2f2f68 preview_type=2");
    ASSERT_TRUE(record);
    EXPECT_EQ(record->id, 7);
    // Taken from drm_type; the field called type only decides about isCatalog.
    EXPECT_EQ(record->typeCode, 9);
    EXPECT_FALSE(record->isCatalog);
    EXPECT_EQ(record->name, z48PWString(u"Mü"));
    EXPECT_EQ(record->info, z48PWString(u"Two words"));
    ASSERT_EQ(record->params.size(), 1u);
    // The name is what follows param_, in small letters.
    EXPECT_EQ(record->params[0].first, z48PWString(u"rate"));
    EXPECT_EQ(record->params[0].second, z48PWString(u"42"));
    EXPECT_EQ(record->language, TLanguageCode::FromString("eng-GBR"));
    // More than 32 bits can hold.
    EXPECT_EQ(record->size, 5'000'000'000);
    EXPECT_EQ(record->bundleId, 2);
    EXPECT_EQ(record->coverage, z48PWString()) << "0x is an empty text";
    EXPECT_EQ(record->version, (z48Api::TVersion{3, 4}));
    // The hex spells ../..\a.map, with both kinds of separator; all before the last one is cut
    // off.
    EXPECT_EQ(*record->fileName, z48PWString(u"a.map")) << "the store does not choose the folder";
    // The result ends in a blank that the field itself does not have.
    EXPECT_EQ(record->url, "https://h ");
    EXPECT_FALSE(record->isRecommended);
    EXPECT_FALSE(record->compatibleSize);
}

TEST_F(StoreRecord, AVoiceMayHaveNoCountry) {
    const auto record = TStoreRecord::Parse("id=7 type=1 zone_id=3 drm_type=9 language_code=ENG");
    EXPECT_EQ(record->language, TLanguageCode::FromString("eng"));
}

TEST_F(StoreRecord, AFolderHasOnlyAName) {
    const auto folder = TStoreRecord::Parse("id=7 type=0 zone_id=0 drm_type=0 name=maps url=0x61 size=5");
    ASSERT_TRUE(folder);
    EXPECT_TRUE(folder->isCatalog);
    // The line does give a url and a size, but a folder takes neither.
    EXPECT_EQ(folder->url, "");
    EXPECT_FALSE(folder->size);
    // Has no zone_id, unlike the lines that are accepted here.
    EXPECT_FALSE(TStoreRecord::Parse("id=7 type=1 drm_type=15"));
    EXPECT_FALSE(TStoreRecord::Parse(""));
}
