// Common settings of which only the units are real: the others answer nothing and keep nothing.
#pragma once

#include "Engine/Api/CommonSettings.h"
#include "Platform/Text/StringImpl.h"

// The overrides below the units are private here, yet code that holds the object as
// ICommonSettings can still call them, because access is checked on the type used for the call.
class TestSettings : public z48Api::ICommonSettings {
public:
    // The one flag behind both pairs of accessors, so metric and imperial are always opposite:
    // SetUseMetric(false) makes GetUseImperial true, and SetUseImperial(false) brings metric back.
    bool imperial = false;

    bool GetUseMetric() const override { return !imperial; }
    void SetUseMetric(bool metric) override { imperial = !metric; }
    bool GetUseImperial() const override { return imperial; }
    void SetUseImperial(bool newImperial) override { imperial = newImperial; }

private:
    using IString = z48Api::IString;
    using ILanguage = z48Api::ILanguage;
    using ILanguageCode = z48Api::ILanguageCode;
    using IVoice = z48Api::IVoice;
    using EApiResult = z48Api::EApiResult;

    EApiResult SetDpi(int32_t, int32_t) override { return z48Api::KNotSupported; }
    // Leaves both arguments as they were, so a caller reads back whatever it had put there.
    void GetDpi(int32_t&, int32_t&) const override {}
    // The pointer isn't set, here or in the other refusing getters; a caller has to go by the
    // result code before it uses it.
    EApiResult GetLanguage(ILanguage*&) const override { return z48Api::KNotSupported; }
    EApiResult GetLanguages(z48Api::IList<ILanguage>*&) override { return z48Api::KNotSupported; }
    EApiResult GetBestLanguage(ILanguage*&, const ILanguageCode&, const ILanguageCode&, const ILanguageCode&,
                               int32_t) override {
        return z48Api::KNotSupported;
    }
    EApiResult SetLanguage(const IString&) override { return z48Api::KNotSupported; }
    // The empty braces give the enumeration's zero value, whatever SetMapLanguage was told before.
    EMapLanguage GetMapLanguage() const override { return {}; }
    void SetMapLanguage(EMapLanguage) override {}
    EApiResult GetVoice(IVoice*&) const override { return z48Api::KNotSupported; }
    EApiResult GetVoices(z48Api::IList<IVoice>*&) override { return z48Api::KNotSupported; }
    EApiResult FindVoices(z48Api::IList<IVoice>*&, const ILanguageCode&, const ILanguageCode&) override {
        return z48Api::KNotSupported;
    }
    EApiResult SetVoice(const IString&) override { return z48Api::KNotSupported; }
    EApiResult SetVoiceByFile(const IString&) override { return z48Api::KNotSupported; }
    bool GetAllowConnection() const override { return {}; }
    void SetAllowConnection(bool) override {}
    void SetNetworkProvider(z48Api::INetworkProvider*) override {}
    // Null even after SetNetworkProvider, which drops its argument, so code under test has to cope
    // without a provider.
    z48Api::INetworkProvider* GetNetworkProvider() const override { return {}; }
    void SetOffboardListener(z48Api::IOffboardListener*) override {}
    void SetConnectTimeout(int32_t) override {}
    // Zero whatever was set, as with the other numbers below; a test can't read back a value it
    // has stored.
    int32_t GetConnectTimeout() const override { return {}; }
    void SetTimeout(int32_t) override {}
    int32_t GetTimeout() const override { return {}; }
    EApiResult SetTilesMaxSpace(int32_t) override { return z48Api::KNotSupported; }
    int32_t GetTilesMaxSpace() const override { return {}; }
    void SetTilesAutoCleanup(bool) override {}
    bool GetTilesAutoCleanup() const override { return {}; }
    void SetDataSaveLocation(EStorage) override {}
    EStorage GetDataSaveLocation() const override { return {}; }
    void SetApplicationName(const IString&) override {}
    // Returns a reference, so the text must live as long as the settings do; a temporary would be
    // gone once the call returned.
    const IString& GetApplicationName() const override { return m_nothing; }
    void SetApplicationVersion(int32_t, int32_t, int32_t) override {}
    // As with GetDpi, the three arguments keep their former values.
    void GetApplicationVersion(int32_t&, int32_t&, int32_t&) const override {}
    void SetProcessValue(int32_t) override {}
    int32_t GetProcessValue() const override { return {}; }

    // Nothing in this class writes to it, since SetApplicationName ignores its text, so it stays
    // as constructed.
    z48ApiImpl::CStringImpl m_nothing;
};
