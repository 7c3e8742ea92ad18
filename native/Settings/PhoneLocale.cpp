/*
 * Finds out through JNI which language the phone is set to and translates it into a language of
 * the engine. ReadPhoneLocale fetches the ISO3 codes of Java's default Locale, and
 * getZ48LanguageValue looks such a pair up in kLocales. The two share no state, so the caller
 * carries the TLocale from one to the other and may keep it in between.
 */
#include "native/Settings/PhoneLocale.h"

#include "native/Jni/JavaObjects.h"
#include "native/Jni/TString.h"
#include "native/Log.h"

namespace {

// The first row that fits the phone counts. An empty country stands for any.
constexpr struct {
    // A row that gives only a language keeps its code for the engine and leaves the engine's
    // country open: {"slk"} becomes slk with "". Longer rows rename, as nob to nor, or fix a
    // country, as yue to yue/HKG. A row with an empty country must stand below the rows for the
    // same language that name one, or it would hide them.
    const char* language;
    std::string_view country = "";
    const char* engineLanguage = language;
    const char* engineCountry = "";
} kLocales[] = {
    {"zho", "TWN", "cmn", "TWN"},
    {"zho", "CHN", "cmn", ""},
    {"slk"},
    {"pol"},
    {"slv"},
    {"yue", "", "yue", "HKG"},
    {"jpn"},
    {"tha"},
    {"ara"},
    {"tgl"},
    {"bul"},
    {"est"},
    {"ell"},
    {"heb"},
    {"hin"},
    {"ind"},
    {"kor"},
    {"lav"},
    {"lit"},
    {"msa"},
    {"ron"},
    {"srp"},
    {"spa"},
    {"ukr"},
    {"urd"},
    {"vie"},
    {"ces"},
    {"deu"},
    {"fra"},
    {"ita"},
    {"nld"},
    {"rus"},
    {"swe"},
    {"dan"},
    {"por"},
    {"fin"},
    {"tur"},
    {"nob", "", "nor", ""},
    {"hun"},
    {"hrv"},
};

// Cuts the text to three letters at most; a shorter or empty one passes whole. On failure code
// keeps what it held.
bool ReadLocaleCode(JNIEnv* env, const LocalRef<jstring>& string, std::string& code) {
    constexpr size_t kLetters = 3;
    z48Api::TString text;
    if (!ReadJavaString(env, string.Get(), text)) return false;
    code = ToUtf8(text).substr(0, kLetters);
    return true;
}

}  // namespace

std::optional<TLocale> ReadPhoneLocale(JNIEnv* env) {
    constexpr char kGivesText[] = "()Ljava/lang/String;";
    const JavaClass type(env, "java/util/Locale");
    if (!BRIDGE_ASSERT(type.Get(), "localeClass")) return std::nullopt;
    // getDefault is static in Java and is called on the class. The other two are instance methods
    // and need the Locale object that it returns.
    const jmethodID getDefault = type.FindMethod("getDefault", "()Ljava/util/Locale;");
    if (!BRIDGE_ASSERT(getDefault, "methodGetDefault")) return std::nullopt;
    const jmethodID getLanguage = FindJavaMethod(env, type.Get(), "getISO3Language", kGivesText);
    if (!BRIDGE_ASSERT(getLanguage, "methodGetISO3Language")) return std::nullopt;
    const jmethodID getCountry = FindJavaMethod(env, type.Get(), "getISO3Country", kGivesText);
    if (!BRIDGE_ASSERT(getCountry, "methodGetISO3Country")) return std::nullopt;

    const LocalRef<jobject> phone = type.Call<jobject>(getDefault);
    if (!BRIDGE_ASSERT(phone, "localeDefault")) return std::nullopt;
    const LocalRef<jstring> language = CallJavaMethod<jstring>(env, phone.Get(), getLanguage);
    if (!BRIDGE_ASSERT(language, "strLanguageCode")) return std::nullopt;
    // Java throws for what is no country, as in "English (Europe)" and "Spanish (Latin America)".
    const LocalRef<jstring> country = CallJavaMethod<jstring>(env, phone.Get(), getCountry);

    TLocale locale;
    if (!BRIDGE_ASSERT(ReadLocaleCode(env, language, locale.language), "languageValue")) return std::nullopt;
    // A null country is no failure: locale.country stays empty and the language still counts. Only
    // a country string that is there but can't be read gives up the whole locale.
    if (BRIDGE_ASSERT(country, "strCountryCode") &&
        !BRIDGE_ASSERT(ReadLocaleCode(env, country, locale.country), "countryValue")) {
        return std::nullopt;
    }
    BRIDGE_LOG("language:%s, country:%s", locale.language.c_str(), locale.country.c_str());
    return locale;
}

TLocale getZ48LanguageValue(const TLocale& phone) {
    for (const auto& row : kLocales) {
        // The country is compared only where the row names one. zho/CHN passes over row 0 because
        // of TWN and stops at row 1, which gives cmn with any country.
        if (phone.language != row.language || (!row.country.empty() && phone.country != row.country)) continue;
        BRIDGE_LOG("replace language code %d", static_cast<int>(&row - kLocales));
        return {row.engineLanguage, row.engineCountry};
    }
    // English has no row of its own, so eng/GBR also ends here and becomes eng/USA.
    BRIDGE_LOG("return default language %s", "eng");
    return {"eng", "USA"};
}
