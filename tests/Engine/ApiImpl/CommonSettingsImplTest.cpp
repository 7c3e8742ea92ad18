#include "Engine/ApiImpl/CommonSettingsImpl.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include "Engine/Api/List.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/Api/ValueFormatter.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/System.h"
#include "tests/support/Engine/TestSearching.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

CLanguageCodeImpl Code(std::string_view letters) {
    return CLanguageCodeImpl(TLanguageCode::Pack(letters));
}

class TestNetwork : public INetworkProvider {
public:
    INetworkListener* listener = nullptr;
    EApiResult answer = KNoError;
    int disconnections = 0;

    void SetListener(INetworkListener* newListener) override { listener = newListener; }
    EApiResult Connect() override { return answer; }
    EApiResult Disconnect() override { return ++disconnections, answer; }
    bool AccessPointsAvailable() override { return true; }
    int32_t GetSimMobileCountryCode() const override { return 0; }
    int32_t GetMobileCountryCode() const override { return 0; }
    const IString& GetSimOperator() const override { return NoText(); }
    const IString& GetNetworkOperator() const override { return NoText(); }
    const IString& GetNetworkIMSI() const override { return NoText(); }
};

class CommonSettings : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(m_phone.Start(), KNoError);
        ASSERT_EQ(m_phone.GetEngine().GetCommonSettings(), &Settings());
    }
    static IEngineSettings& Settings() { return z48GetEngine()->GetCommonSettings(); }

    static std::string GetLanguage() {
        ILanguage* language = nullptr;
        if (Settings().GetLanguage(language)) return "none";
        const std::string letters = language->GetLanguage().GetTextA();
        language->Release();
        return letters;
    }

    TestPhone m_phone;
};

TEST_F(CommonSettings, KeepNumbersWithinTheirLimits) {
    EXPECT_EQ(Settings().SetDpi(85, 200), KBadArgument);
    EXPECT_EQ(Settings().SetDpi(200, 401), KBadArgument);
    EXPECT_EQ(Settings().GetDpi(), vec2i(250, 250));
    EXPECT_EQ(Settings().SetDpi(86, 400), KNoError);
    EXPECT_EQ(Settings().GetDpi(), vec2i(86, 400));

    for (const auto& [given, kept] : {std::pair{1, 10240}, {0, 0}, {20000, 20000}, {-1, 20000}}) {
        EXPECT_EQ(Settings().SetTilesMaxSpace(given), given < 0 ? KBadArgument : KNoError);
        EXPECT_EQ(Settings().GetTilesMaxSpace(), kept);
    }
    for (const int32_t value : {0, -7, 9}) Settings().SetProcessValue(value);
    EXPECT_EQ(Settings().GetProcessValue(), -7);
}

TEST_F(CommonSettings, ChooseTheUnitsOfDistances) {
    CStringImpl text;
    m_phone.GetEngine().GetValueFormatter()->FormatDistance(text, 16100);
    EXPECT_NE(text.Text().Find(u"km"), -1);
    Settings().SetUseImperial(true);
    m_phone.GetEngine().GetValueFormatter()->FormatDistance(text, 16100);
    EXPECT_NE(text.Text().Find(u"mi"), -1);
}

TEST_F(CommonSettings, FindTheBestLanguage) {
    const struct {
        const char *language, *country, *script;
        EApiResult code;
        const char* best;
    } cases[] = {
        {"deu", "AUT", "", KNoError, "deu"}, {"ara", "", "Arab", KNoError, "ara"}, {"de", "", "", KBadArgument, ""},
        {"deu", "AT", "", KBadArgument, ""}, {"deu", "", "Lat", KBadArgument, ""}, {"", "", "", KBadArgument, ""},
    };
    for (const auto& at : cases) {
        ILanguage* best = nullptr;
        EXPECT_EQ(Settings().GetBestLanguage(best, Code(at.language), Code(at.country), Code(at.script), 0), at.code);
        EXPECT_STREQ(best ? best->GetLanguage().GetTextA() : "", at.best);
        if (best) best->Release();
    }
}

TEST_F(CommonSettings, ChangeTheLanguageOfTextsAndNames) {
    IList<ILanguage>* languages = nullptr;
    ASSERT_EQ(Settings().GetLanguages(languages), KNoError);
    EXPECT_EQ(languages->GetCount(), 3);
    for (const ILanguage& language : *languages) {
        EXPECT_EQ(Settings().SetLanguage(language.GetName()), KNoError);
        EXPECT_EQ(GetLanguage(), language.GetLanguage().GetTextA());
        EXPECT_EQ(z48GetSceneMgr()->GetLanguage(), z48GetSceneMgr()->GetUILanguage());
    }
    languages->Release();

    Settings().SetMapLanguage(ICommonSettings::ENativeLanguage);
    EXPECT_EQ(Settings().SetLanguage(CStringImpl(u"Deutsch")), KNoError);
    EXPECT_EQ(z48GetSceneMgr()->GetLanguage().language, TLanguageCode::Pack("qaa"));
    Settings().SetMapLanguage(ICommonSettings::EAutomaticLanguage);
    EXPECT_EQ(z48GetSceneMgr()->GetLanguage().language, TLanguageCode::Pack("deu"));
}

// That has a thread of its own, which reads names.
using CommonSettingsConcurrent = CommonSettings;
TEST_F(CommonSettingsConcurrent, ChangeTheLanguageDuringASearch) {
    TestSearching search(m_phone);
    for (int32_t round = 0; round < 8; ++round) {
        ASSERT_EQ(search.Request("markt"), KNoError);
        m_phone.Tick();
        std::this_thread::sleep_for(std::chrono::microseconds(50 << round));
        Settings().SetMapLanguage(round % 2 ? ICommonSettings::EAutomaticLanguage : ICommonSettings::ENativeLanguage);
        EXPECT_EQ(search.Wait(), KNoError);
    }
}

TEST_F(CommonSettings, KeepTheLanguageWhenAnotherCannotBeLoaded) {
    const std::string english = z48PAString(z48GetStringResourceManager()->GetCurrentLanguageFile()).c_str();
    ASSERT_EQ(Settings().SetLanguage(CStringImpl(u"Deutsch")), KNoError);
    std::ofstream(english) << "damaged";
    for (const char16_t* name : {u"English", u"deutsch", u""}) {
        EXPECT_EQ(Settings().SetLanguage(CStringImpl(name)), KNotFound);
        EXPECT_EQ(GetLanguage(), "deu");
        EXPECT_NE(z48GetStringResourceManager()->FindString(1), nullptr);
    }
}

TEST_F(CommonSettings, ListTheVoicesOnTheCard) {
    const auto list = [&] {
        CApiPtr<IList<IVoice>> voices;
        EXPECT_EQ(Settings().GetVoices(voices.Out()), KNoError);
        std::vector<std::string> names;
        for (const IVoice& voice : *voices) {
            names.push_back(z48PAString(voice.GetName().GetData()).c_str());
            names.back() += std::string(" ") + voice.GetLanguage().GetLanguage().GetTextA();
        }
        return names;
    };
    const auto getCurrent = [&] {
        CApiPtr<IVoice> voice;
        Settings().GetVoice(voice.Out());
        return std::string(z48PAString(voice->GetName().GetData()).c_str());
    };
    const std::string folder = m_phone / "Data/AudioRes";
    std::ofstream(folder + "/Noise.speech") << "damaged";
    EXPECT_THAT(list(), testing::ElementsAre("English - US eng", "Deutsch deu"));
    EXPECT_EQ(Settings().SetVoice(CStringImpl(u"Deutsch")), KNoError);
    EXPECT_EQ(Settings().SetVoice(CStringImpl(u"Nobody")), KNoError);
    EXPECT_EQ(getCurrent(), "Deutsch");

    // The store may give a new version another name.
    std::filesystem::rename(folder + "/German.speech", folder + "/Deutsch-22.speech");
    list();
    CApiPtr<IVoice> voice;
    ASSERT_EQ(Settings().GetVoice(voice.Out()), KNoError);
    EXPECT_TRUE(std::filesystem::exists(z48PAString(voice->GetFile().GetData()).c_str()));

    for (const auto& file : std::filesystem::directory_iterator(folder)) std::filesystem::remove(file);
    EXPECT_TRUE(list().empty());
    IList<IVoice>* voices = nullptr;
    EXPECT_EQ(Settings().SetVoiceByFile(CStringImpl(u"nobody.speech")), KNotFound);
    EXPECT_EQ(Settings().FindVoices(voices, Code("en"), Code("")), KBadArgument);
    EXPECT_EQ(Settings().FindVoices(voices, Code("eng"), Code("")), KNotFound);

    std::filesystem::remove(folder);
    EXPECT_EQ(Settings().GetVoices(voices), KNotFound);
    EXPECT_EQ(voices, nullptr);
}

TEST_F(CommonSettings, ChooseTheVoicesThatServeBest) {
    const auto voice = [](const char* code, const char16_t* name) {
        return CVoiceImpl(TLanguageCode::FromString(code), name, u"");
    };
    const CVoiceImpl voices[] = {voice("deu-DEU", u"a"), voice("deu-AUT", u"b"), voice("deu-DEU", u"c"),
                                 voice("fra-FRA", u"d")};
    for (const auto& [wanted, expected] : {std::pair{"deu-DEU", "ac"}, {"deu-AUT", "b"}, {"deu-CHE", "abc"}}) {
        TLanguageCode code = TLanguageCode::FromString(wanted);
        code.Normalize(0);
        std::string names;
        for (const CVoiceImpl* chosen : ChooseVoices(voices, code))
            names += z48PAString(chosen->GetName().Text()).c_str();
        EXPECT_EQ(names, expected) << wanted;
    }
}

TEST_F(CommonSettings, GoOnlineAndOfflineOnlyWhenThePhoneCan) {
    TestNetwork network;
    Settings().SetNetworkProvider(&network);
    z48PSystem::OverrideFreeSpace(1000);
    Settings().SetAllowConnection(true);
    z48PSystem::OverrideFreeSpace(-1);
    EXPECT_FALSE(Settings().GetAllowConnection());
    EXPECT_TRUE(m_phone.log.Has("Fail to init online data storage manager"));

    Settings().SetAllowConnection(true);
    network.answer = KFailed;
    EXPECT_FALSE(Settings().RequestConnection());
    Settings().SetAllowConnection(false);
    EXPECT_TRUE(Settings().GetAllowConnection());
    network.answer = KNoError;
    Settings().SetAllowConnection(false);
    Settings().SetAllowConnection(false);
    EXPECT_FALSE(Settings().GetAllowConnection());
    EXPECT_EQ(network.disconnections, 2);

    network.listener->OnNetworkFailed(KNetworkLost);
    EXPECT_EQ(network.disconnections, 3);
}

}  // namespace
