#include "Engine/ApiImpl/Values/ExtrasParamsImpl.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

using namespace z48Api;
using namespace z48ApiImpl;
using EKind = IExtrasParamValue::EKind;

class ExtrasParamsImpl : public PlatformTest {
protected:
    CExtrasParamsImpl m_params;
};

}  // namespace

TEST_F(ExtrasParamsImpl, ATextTellsItsKind) {
    const struct {
        const char16_t* text;
        EKind kind;
    } cases[] = {
        {u" Yes", EKind::Boolean},         {u"N", EKind::Boolean},
        {u"yes please", EKind::String},    {u"42", EKind::Integer},
        {u"-42", EKind::Integer},          {u"042", EKind::String},
        {u"+42", EKind::String},           {u"2.500000", EKind::Double},
        {u"2.5", EKind::String},           {u"", EKind::String},
        {u"4294967296", EKind::Integer64},
    };
    for (const auto& [text, kind] : cases) {
        EXPECT_EQ(CExtrasParamValueImpl(z48PWTextRef(text)).GetKind(), kind) << z48PAString(z48PWTextRef(text)).c_str();
    }
}

TEST_F(ExtrasParamsImpl, GivesBackWhatWasSet) {
    const CStringImpl a(u"a"), b(u"b");
    bool flag = false;
    m_params.SetBool(b, true);
    EXPECT_EQ(m_params.GetValue(b)->GetBool(flag), KNoError);
    EXPECT_TRUE(flag);
    m_params.SetText(u"a", u"no");
    EXPECT_EQ(m_params.GetValue(a)->GetBool(flag), KNoError);
    EXPECT_FALSE(flag);

    int32_t number = 0;
    m_params.SetInt64(b, 5);
    EXPECT_EQ(m_params.GetValue(b)->GetInt(number), KNotFound);
    EXPECT_EQ(number, 5);
    double real = 0;
    int64_t large = 0;
    m_params.SetInt64(b, int64_t{5} << 40);
    EXPECT_EQ(m_params.GetValueAt(1)->GetInt64(large), KNoError);
    EXPECT_EQ(large, int64_t{5} << 40);
    m_params.SetDouble(b, 2.5);
    EXPECT_EQ(m_params.GetValue(b)->GetDouble(real), KNoError);
    EXPECT_EQ(real, 2.5);

    EXPECT_EQ(m_params.GetCount(), 2);
    EXPECT_EQ(m_params.GetNameAt(0)->Text(), z48PWString(u"a"));
    EXPECT_EQ(m_params.GetNameAt(2), nullptr);
    EXPECT_EQ(m_params.GetValueAt(-1), nullptr);
    EXPECT_EQ(m_params.RemoveAt(2), KOutOfRange);
    EXPECT_EQ(m_params.RemoveAt(0), KNoError);
    EXPECT_EQ(m_params.GetValue(a), nullptr);
}
