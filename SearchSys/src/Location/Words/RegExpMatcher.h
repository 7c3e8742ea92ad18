// A regular expression for the engine's texts. It is compiled when it is first used; one that doesn't compile matches
// nothing.
#pragma once

#include <memory>

#include "Platform/Text/DString.h"

namespace pcrecpp {
class RE;
}

class CRegExpMatcher {
public:
    // In UTF-8, as PCRE reads it. The text outlives the matcher.
    explicit CRegExpMatcher(const char* pattern);
    ~CRegExpMatcher();

    // What the first group captures, match after match. Each is looked for in what the one before has left.
    z48std::vector<z48PWString> FindAndConsume(z48PWTextRef subject);
    // The same, as long as each match begins where the one before has ended.
    z48std::vector<z48PWString> Consume(z48PWTextRef subject);
    bool PartialMatch(z48PWTextRef subject);
    bool FullMatch(z48PWTextRef subject);

private:
    const pcrecpp::RE& Compile();

    const char* m_pattern;
    std::unique_ptr<pcrecpp::RE> m_expression;
};
