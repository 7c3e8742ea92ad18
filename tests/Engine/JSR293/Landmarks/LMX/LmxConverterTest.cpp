/*
 * Takes landmarks through the XML format in both directions: lists to a file or a string and back,
 * and whole stores with their categories. The fixture makes a store in a temporary folder; Import
 * writes a document to m_file and reads it into that store, and Describe turns the store into one
 * line to compare. Place, Category and Collection build the documents. Several tests make an
 * import or export fail, for want of memory, room or sound data, and check that the store or the
 * old file is as it was.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"

#include <cstdlib>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/JSR293/Landmarks/LMX/LmxParser.h"
#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "sample/card/LanguageFile.h"
#include "tests/support/Engine/TestLandmarks.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

class LmxConverter : public PlatformTest {
protected:
    // Needs m_folder and m_manager. As m_store is initialised by a call to it, both have to be
    // declared above that member.
    ILandmarkStore& MakeStore(const char16_t* name) {
        const CStringImpl folder(Wide(m_folder.Path()));
        return *m_manager.GetLandmarkStore(m_manager.CreateLandmarkStore(CStringImpl(name), false, -1, &folder));
    }
    EApiResult Import(const std::string& document, const IString* category = nullptr) {
        WriteFile(m_file, document);
        return m_converter.ImportFromFile(m_path, m_store, category);
    }
    // "Home(Family,Friends,)Work()"
    static std::u16string Describe(ILandmarkStore& store) {
        CLandmarkList landmarks;
        EXPECT_EQ(store.FillLandmarks(landmarks, -1), KNoError);
        std::u16string text;
        for (const ILandmark& landmark : landmarks) {
            CLandmarkCategoryList categories;
            EXPECT_EQ(store.GetCategories(categories, landmark.GetId()), KNoError);
            text += ToText(TextOf(landmark.GetName())) + u'(';
            for (const ILandmarkCategory& category : categories) text += ToText(TextOf(category.GetName())) + u',';
            text += u')';
        }
        return text;
    }
    // What is passed as more goes behind the coordinates, as a child of the landmark.
    static std::string Place(const std::string& name, const std::string& more = "") {
        return "<landmark><name>" + name +
               "</name><coordinates><latitude>48</latitude><longitude>11</longitude></coordinates>" + more +
               "</landmark>";
    }
    static std::string Category(const std::string& name) { return "<category><name>" + name + "</name></category>"; }
    static std::string Collection(const std::string& inside) {
        return "<lmx><landmarkCollection>" + inside + "</landmarkCollection></lmx>";
    }

    TempFolder m_folder;
    const std::string m_file = m_folder / "places.lmx";
    const CStringImpl m_path{Wide(m_file)};
    CLandmarkStoreMgr m_manager;
    CLmxConverter m_converter{&m_manager};
    ILandmarkStore& m_store = MakeStore(u"Places");
    CLandmarkList m_list;
};

TEST_F(LmxConverter, WritesItsFormat) {
    CLandmarkImpl place = MakePlace(u"A&B", 52.5, -13.25);
    // The corners are 1 degree of latitude and 3 of longitude apart. The radius of 0.5 expected
    // below is half of the smaller distance.
    place.SetArea(CRectangleGeographicArea(CCoordinatesImpl(53, -14), CCoordinatesImpl(52, -11)));
    place.GetAddressInfo().SetField(u"Lyon", IAddressInfo::City);
    // Has no element in the text expected below, where the address consists of the city alone.
    place.GetAddressInfo().SetField(u"7", IAddressInfo::HouseNumber);
    place.GetContactInfo().Add(IContactInfo::Web, u"a.example", u"");
    m_list.Add(place);
    const CStringImpl category(u"Sights");
    ASSERT_EQ(m_converter.ExportToFile(m_path, m_list, &category), KNoError);

    const std::string bytes = ReadFile(m_file);
    // The file is UTF-16, two bytes for each unit. Line breaks become bars so that the expected
    // text stays readable.
    z48PWString text(reinterpret_cast<const char16_t*>(bytes.data()), static_cast<int32_t>(bytes.size() / 2));
    text.ReplaceAll(u"\r\n", u"|");
    EXPECT_TRUE(text.View().starts_with(u"\uFEFF<?xml version=\"1.0\" encoding=\"UTF-16\"?>|<lm:lmx xmlns:lm=\""));
    // Compares from the end of the schema location on; of what stands before it, just the
    // beginning is checked above. Accuracies that were not set are written as -1, and the time
    // zero as 1970-1-1T0:0:0, without leading zeros.
    EXPECT_STREQ(
        z48PAString(text.Mid(text.Find(u" lmx.xsd"))).c_str(),
        " lmx.xsd\">|<lm:landmark>|<lm:name>|A&amp;B|</lm:name>|<lm:coordinates>|"
        "<lm:latitude>|52.500000|</lm:latitude>|<lm:longitude>|-13.250000|</lm:longitude>|"
        "<lm:altitude>|0.000000|</lm:altitude>|<lm:horizontalAccuracy>|-1.000000|</lm:horizontalAccuracy>|"
        "<lm:verticalAccuracy>|-1.000000|</lm:verticalAccuracy>|<lm:timeStamp>|1970-1-1T0:0:0|</lm:timeStamp>|"
        "</lm:coordinates>|<lm:category>|<lm:name>|Sights|</lm:name>|</lm:category>|"
        "<lm:coverageRadius>|0.500000|</lm:coverageRadius>|<lm:addressInfo>|<lm:city>|Lyon|</lm:city>|"
        "</lm:addressInfo>|<lm:mediaLink>|<lm:url>|a.example|</lm:url>|</lm:mediaLink>|</lm:landmark>|</lm:lmx>|");
}

TEST_F(LmxConverter, LandmarksComeBackEqualFromWellFormedXml) {
    // Markup, an entity that is plain text here, a surrogate pair, and line breaks, blanks and a
    // direction mark at the edges. The parser trims such edges, so the writer has to put them in a
    // form that outlasts this.
    for (const std::u16string text :
         {u"<b> & \"c\" 'd' ]]> &amp; &#65;", u"Москва 東京 ไทย \U0001F600", u"\u200Fשלום\r\nעולם ", u" "}) {
        CLandmarkImpl place = MakePlace(text, -33.8688, 151.2093);
        place.SetDescription(CStringImpl(text + u"."));
        place.GetQualifiedCoordinates().GetCoordinates().SetAltitude(12.5);
        place.GetQualifiedCoordinates().SetHorizontalAccuracy(3);
        place.GetQualifiedCoordinates().SetVerticalAccuracy(4);
        place.SetTimestamp(CTimeImpl(z48PTime::FromFields(2010, 5, 3, 9, 7, 2, 0)));
        for (const int32_t field : {0, 1, 2, 3, 4, 5, 7, 9, 10, 11, 12, 13, 14, 15, 16}) {
            // The letter differs from field to field, 'a' for 0 and 'd' for 3, so two fields that
            // change places are noticed. Fields 6 and 8 are not set.
            place.GetAddressInfo().SetField(text + static_cast<char16_t>(u'a' + field), field);
        }
        place.GetContactInfo().Add(IContactInfo::Telephone, u"+1 23", u"PHONE NUMBER");
        place.GetContactInfo().Add(IContactInfo::Web, u"a.example/?b&c", u"URL");
        m_list.Add(place);
    }
    m_list.Add(MakePlace(u""));  // keeps nothing of the one before
    CStringImpl document;
    ILandmarkList* back = nullptr;
    ASSERT_EQ(m_converter.ExportToString(document, m_list), KNoError);
    ASSERT_EQ(m_converter.ImportFromString(back, document), KNoError);
    ASSERT_EQ(NamesOf(*back), NamesOf(m_list));
    for (int32_t i = 0; i < m_list.GetCount(); ++i) EXPECT_EQ(ContentOf(*back->Get(i)), ContentOf(*m_list.Get(i))) << i;
    // The import made this list, and the caller has to release it.
    back->Release();

    // A control character, half a surrogate pair and a noncharacter cannot come back equal. They
    // are added after the comparison, and the file is just checked for being well-formed, which
    // needs xmllint on the machine.
    m_list.Add(MakePlace(u"what XML can't say: \x01 \xD800 \xFFFF"));
    ASSERT_EQ(m_converter.ExportToFile(m_path, m_list, nullptr), KNoError);
    EXPECT_EQ(std::system(("xmllint --noout '" + m_file + "'").c_str()), 0);
}

TEST_F(LmxConverter, ReadsWhatOthersWrite) {
    const std::string document =
        Collection("<name>All</name><description>of them</description>" +
                   Place("&#x1F600;&#233;&quot;&apos;&nbsp;&#0;&",
                         "<coordinates><timeStamp>2010-05-03T09:07:02.5+02:00</timeStamp><id>1</id></coordinates>"
                         "<addressInfo><phoneNumber>1</phoneNumber><phoneNumber>2</phoneNumber></addressInfo>"
                         "<mediaLink><name>Picture</name><mime>image/png</mime></mediaLink>"));
    z48PBinMem stream(document.data(), static_cast<uint32_t>(document.size()));
    CLmxLandmarkList read;
    ASSERT_TRUE(CLmxConverter::Parse(read, stream, nullptr));
    // Character references and the known entities are decoded. An unknown entity, a reference to
    // character zero and a lone ampersand stay as they were written.
    ASSERT_EQ(NamesOf(read), u"\U0001F600é\"'&nbsp;&#0;&|");
    // This is 09:07:02 read as it stands: neither the half second nor the offset of two hours is
    // counted.
    EXPECT_EQ(read.Get(0)->GetTimestamp().GetTimeMs(), 1'272'877'622'000);
    EXPECT_EQ(read.Get(0)->GetContactInfo().GetCount(), 2);
}

TEST_F(LmxConverter, CategoriesGoWithTheirLandmarks) {
    ASSERT_EQ(
        Import(Collection(Place("a", Category("One") + Category("Two")) + Place("b") + Place("c", Category("ONE")))),
        KNoError);
    const CStringImpl given(u"two");
    ASSERT_EQ(Import("<lmx>" + Place("d") + "</lmx>", &given), KNoError);
    // ONE is taken for One, and the given two for Two, so no category is made twice. The given
    // category goes to d, which names none itself.
    EXPECT_EQ(Describe(m_store), u"a(One,Two,)b()c(One,)d(Two,)");

    ILandmarkStore& other = MakeStore(u"Other");
    ASSERT_EQ(m_converter.ExportStoreToFile(m_path, m_store, &given), KNoError);
    ASSERT_EQ(m_converter.ImportFromFile(m_path, other, nullptr), KNoError);
    // The category given to the export neither selects landmarks nor is added to them: b is there,
    // still without one.
    EXPECT_EQ(Describe(other), Describe(m_store));
}

// The store takes these for one name, and would refuse the second category.
TEST_F(LmxConverter, ACategoryIsFoundWithoutItsAccents) {
    ASSERT_EQ(Import(Collection(Place("a", Category("Caf&#233;")) + Place("b", Category("cafe")))), KNoError);
    // The first import has to match two spellings within one document, this one a spelling that
    // the store already holds. The one that came first is kept.
    ASSERT_EQ(Import(Collection(Place("c", Category("CAFE")))), KNoError);
    EXPECT_EQ(Describe(m_store), u"a(Café,)b(Café,)c(Café,)");
}

TEST_F(LmxConverter, DefaultCategoriesAreFoundByTheirTranslatedNames) {
    TLanguageFile language = {.language = "eng", .region = "USA", .name = u"English"};
    language.texts.assign(CStringResourceManager::kEngineTexts.count, u"-");
    // Default categories take their names from the texts at 584 plus their id, so 2 becomes Hotels
    // and 3 becomes Food.
    language.texts[584 + 2] = u"Hotels";
    language.texts[584 + 3] = u"Food";
    WriteFile(m_folder / "eng.langz", PackLanguageFile(language));
    CStringResourceManager texts;
    ASSERT_TRUE(texts.SetCurrentLanguageFile(Wide(m_folder / "eng.langz")));
    CLandmarkCategoryImpl own(-1, u"Food", 1);
    // Added before the texts are in force; from then on default category 3 is called Food as well.
    ASSERT_EQ(m_store.AddCategory(own), KNoError);

    z48CreateApiContext();
    z48SetStringResourceManager(&texts);
    // Nothing between making and destroying the context may leave the test early, hence no ASSERT
    // here. The context holds a pointer to texts and has to go first.
    EXPECT_EQ(Import(Collection(Place("a", Category("Hotels") + Category("Food")))), KNoError);
    z48DestroyApiContext();
    // Hotels goes to the default category 2. For Food the store's own category wins over the
    // default 3, which stays empty.
    for (const auto& [category, expected] : {std::pair{2, 1}, {3, 0}, {own.GetId(), 1}}) {
        int32_t count = -1;
        EXPECT_EQ(m_store.GetCount(count, category), KNoError);
        EXPECT_EQ(count, expected) << category;
    }
}

TEST_F(LmxConverter, ABadDocumentLeavesTheStoreAsItWas) {
    // Nothing has been written to m_file yet, so this is the import of a missing file.
    EXPECT_EQ(m_converter.ImportFromFile(m_path, m_store, nullptr), KIoError);
    const std::string good = Collection(Place("a", Category("One")));
    ASSERT_EQ(Import(good), KNoError);
    std::string nested;
    // Deep enough to use up the stack if each level took a nested call.
    for (int i = 0; i < 100'000; ++i) nested += "<category>";
    // Most of these hold a good landmark b before or around the fault. An import that stored as it
    // read would leave b behind, which the last check of the store would show.
    std::vector<std::string> documents = {
        "<html><body/></html>",
        "\x89PNG\r\n",
        "<landmarkCollection>" + Place("b") + "</landmarkCollection>",
        "<lmx>" + Place("b") + nested,
        Collection(Place("b") + Place(std::string(CLmxParser::kMaxPiece, 'c'))),
        Collection(Place("b") + "text"),
        Collection(Place("b", "<city>Lyon</city>")),
        Collection(Place("b", "<coordinates><name>c</name></coordinates>")),
        Collection(Place("b", "<coordinates><timeStamp>2010-05-03</timeStamp></coordinates>")),
        Collection(Place("b", "<category></name>")),
        Collection(Place("b", Place("c"))),
    };
    // Adds each true beginning of the good document, from the empty one to the one that lacks just
    // the last character.
    for (size_t size = 0; size < good.size(); ++size) documents.push_back(good.substr(0, size));
    for (const std::string& document : documents) EXPECT_EQ(Import(document), KIoError) << document.substr(0, 300);
    // Well-formed, but a landmark without coordinates cannot be stored, so the code is another
    // one.
    EXPECT_EQ(Import("<lmx><landmark><name>nowhere</name></landmark></lmx>"), KBadArgument);
    EXPECT_EQ(Describe(m_store), u"a(One,)");
}

TEST_F(LmxConverter, AnImportWithoutMemoryFails) {
    const CStringImpl document(u"\uFEFF<lmx><landmark><name>A rather long name</name></landmark></lmx>");
    ILandmarkList* read = nullptr;
    // Each round grants one request more, so the import fails at one place after the other until
    // it gets through. A list may be handed out just together with KNoError. The document is made
    // outside the loop, so that building it uses up no grant.
    for (int64_t granted = 0; !read && granted < 100; ++granted) {
        const HeapRefusal refusal(granted);
        const EApiResult code = m_converter.ImportFromString(read, document);
        EXPECT_EQ(code == KNoError, read != nullptr);
    }
    ASSERT_TRUE(read);
    EXPECT_EQ(NamesOf(*read), u"A rather long name|");
    read->Release();
}

TEST_F(LmxConverter, ADamagedStoreIsNotExportedAsWhole) {
    ASSERT_EQ(Import(Collection(Place("a") + Place("unreadable"))), KNoError);
    std::string bytes = ReadFile(z48PAString(static_cast<CLandmarkStore&>(m_store).GetPath()).c_str());
    // Overwrites the byte before the text and the first three letters.
    bytes.replace(bytes.find("unreadable") - 1, 4, "\xFF\xFF\xFF\x7F");  // the length of the name
    WriteFile(m_folder / "damaged.lmk", bytes);
    CLandmarkStore damaged(m_manager, Wide(m_folder / "damaged.lmk"));
    ASSERT_EQ(damaged.Open(), KNoError);
    // Reading the store reports no error and merely lacks the second landmark, so the export has
    // to find out by other means that something is missing.
    ASSERT_EQ(Describe(damaged), u"a()");
    WriteFile(m_file, "old");
    EXPECT_EQ(m_converter.ExportStoreToFile(m_path, damaged, nullptr), KFailed);
    EXPECT_EQ(ReadFile(m_file), "old");
}

TEST_F(LmxConverter, AFailedExportLeavesTheOldFile) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    WriteFile(volume / "old", "old");
    const CStringImpl path(Wide(volume / "old"));
    // The list is still empty here, which is refused before any writing.
    EXPECT_EQ(m_converter.ExportToFile(path, m_list, nullptr), KBadArgument);
    // Ten names of 10,000 letters take some 200,000 bytes in UTF-16, about three times what the
    // volume holds.
    for (int i = 0; i < 10; ++i) m_list.Add(MakePlace(std::u16string(10'000, u'n')));
    EXPECT_EQ(m_converter.ExportToFile(path, m_list, nullptr), KFailed);
    EXPECT_EQ(m_converter.SaveList(path, m_list, true), KStorageFull);
    EXPECT_EQ(ReadFile(volume / "old"), "old");
}

}  // namespace
