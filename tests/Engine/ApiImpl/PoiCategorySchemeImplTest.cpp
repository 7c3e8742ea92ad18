/*
 * Runs the three category schemes of a started engine through the same checks and compares them
 * with fixed counts. Groups and types are walked in both directions, from a group to its types and
 * from each type back to its group, so the two lookups have to agree.
 */
#include "Engine/ApiImpl/PoiCategorySchemeImpl.h"

#include "Engine/Api/StringResources.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/PrintText.h"

using namespace z48Api;

TEST(PoiCategoryScheme, SortsTypesIntoGroups) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IServicesManager& engine = phone.GetEngine();
    const struct {
        IPoiCategoryScheme* scheme;
        int32_t groups;
        int32_t types;      // in any group
        int32_t firstName;  // of group 1 in the engine's texts
        int32_t sample[2];  // a type and its group
    } cases[] = {
        {engine.GetPoiCategoryScheme(), 14, 88, 585, {318, 1}},
        {engine.GetPoiCategoryScheme2(), 17, 88, 857, {299, 16}},
        {engine.GetExtension<IPoiCategoryScheme>(), 12, 82, 608, {262, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.firstName);
        ASSERT_NE(c.scheme, nullptr);
        EXPECT_EQ(c.scheme->GetGroupOfType(c.sample[0]), c.sample[1]);
        // Types that belong to no group give -1, here in all three schemes.
        EXPECT_EQ(c.scheme->GetGroupOfType(255), -1);
        EXPECT_EQ(c.scheme->GetGroupOfType(344), -1);

        const auto* groups = c.scheme->GetCategories();
        ASSERT_NE(groups, nullptr);
        EXPECT_EQ(groups->GetCount(), c.groups);
        // Asking twice gives the same list, so the scheme keeps it and callers do not release it.
        // The lists of types below behave alike.
        EXPECT_EQ(c.scheme->GetCategories(), groups);
        const ILandmarkCategory* group = c.scheme->GetCategory(1);
        ASSERT_NE(group, nullptr);
        EXPECT_EQ(z48PWString(group->GetName().GetData()), z48GetStringResourceManager()->GetString(c.firstName));

        // Every type is in the one group that its own says, by name.
        int32_t types = 0;
        for (const ILandmarkCategory& category : *groups) {
            const auto* members = c.scheme->GetTypeCategories(category.GetId());
            ASSERT_NE(members, nullptr);
            EXPECT_EQ(c.scheme->GetTypeCategories(category.GetId()), members);
            types += members->GetCount();
            // The empty text sorts before any name, so the first comparison holds. From then on
            // each name may equal the one before but not precede it, with case ignored.
            const IString* last = &z48ApiImpl::NoText();
            for (const ILandmarkCategory& member : *members) {
                // A type listed in two groups would fail here, as it can name only one of them.
                // The sum checked below therefore counts no type twice.
                EXPECT_EQ(c.scheme->GetGroupOfType(member.GetId()), category.GetId());
                EXPECT_LE(last->CompareCaseInsensitive(member.GetName()), 0);
                last = &member.GetName();
            }
        }
        EXPECT_EQ(types, c.types);
    }

    // Group 8 of the first one has no types.
    EXPECT_EQ(cases[0].scheme->GetCategory(8), nullptr);
    // An id without types gives null, not an empty list, so callers have to check before they walk
    // it.
    EXPECT_EQ(cases[0].scheme->GetTypeCategories(15), nullptr);
}
