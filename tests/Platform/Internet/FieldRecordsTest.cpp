/*
 * Parses short texts of tab-separated names and values and compares the calls that the handler
 * gets, written down as one string, with the expected ones.
 */
#include "Platform/Internet/FieldRecords.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes down what it is told: "name=value;" and "|" for the end of a record.
class CNotes : public IFieldRecordHandler {
public:
    bool OnRecordEnd() override {
        text += '|';
        return true;
    }
    bool OnField(const char* name, const char* value) override {
        text += std::string(name) + '=' + value + ';';
        // The field is noted before the refusal, so a stopped parse still shows it. An empty value
        // goes on.
        return *value != '!';
    }

    std::string text;
};

}  // namespace

TEST(FieldRecords, Parse) {
    // Records beyond kMostFieldRecords are not reported, yet the text still counts as complete.
    const std::string many(5000, '\n'), most(kMostFieldRecords, '|');
    // An empty line ends a record, but the first one at the very start ends none: three line feeds
    // give two ends.
    const struct {
        const char* text;
        const char* notes;
        bool complete;
    } cases[] = {
        {"type\t3\nurl\t/a/b\n\nname2\t\n\n", "type=3;url=/a/b;|name2=;|", true},
        {"a\t1\n", "a=1;", true},  // not closed
        {"a\tb\tc\n", "a=b;", false},
        {"a\nb\tc\n", "", false},
        {"a\n\n", "|", true},  // the name stays pending
        {"a\n\nb\n", "|", false},
        {"\n\n\n", "||", true},
        {"\na\t1\n", "", false},
        {"\tv\n\n", "=v;|", true},
        {"a\t!\n\n", "a=!;", false},  // the handler stops
        {"t\tCafe\r\n\r\n", "t=Cafe\r;", true},
        {many.c_str(), most.c_str(), true},
    };
    for (const auto& test : cases) {
        CNotes notes;
        EXPECT_EQ(ParseTabSeparatedRecords(test.text, notes), test.complete) << "case " << (&test - cases);
        EXPECT_EQ(notes.text, test.notes) << "case " << (&test - cases);
    }
}
