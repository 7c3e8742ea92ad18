#include "SearchSys/src/Location/Words/RegExpMatcher.h"

#include <pcrecpp.h>

namespace {

// The engine writes surrogates one by one, and PCRE matches nothing at all in a text that has such bytes.
z48PAString MakeSubject(z48PWTextRef text) {
    z48PWString subject(text);
    for (char16_t& unit : subject.Units()) {
        if (unit >= 0xD800 && unit <= 0xDFFF) unit = u'\uFFFD';
    }
    return z48PAString(z48PWTextRef(subject));
}

// One after the other, until the match takes nothing more from the front of the subject.
template <class Match>
z48std::vector<z48PWString> TakeCaptures(z48PWTextRef subject, Match match) {
    const z48PAString bytes = MakeSubject(subject);
    pcrecpp::StringPiece rest(bytes.c_str(), bytes.GetLength()), capture;
    z48std::vector<z48PWString> captures;
    while (match(&rest, &capture) && !capture.empty()) {
        captures.emplace_back(z48PATextRef(capture.data(), static_cast<size_t>(capture.size())));
    }
    return captures;
}

}  // namespace

CRegExpMatcher::CRegExpMatcher(const char* pattern) : m_pattern(pattern) {}
CRegExpMatcher::~CRegExpMatcher() = default;

const pcrecpp::RE& CRegExpMatcher::Compile() {
    if (!m_expression) m_expression = std::make_unique<pcrecpp::RE>(m_pattern, pcrecpp::UTF8());
    return *m_expression;
}

z48std::vector<z48PWString> CRegExpMatcher::FindAndConsume(z48PWTextRef subject) {
    return TakeCaptures(subject, [this](auto* rest, auto* capture) { return Compile().FindAndConsume(rest, capture); });
}

z48std::vector<z48PWString> CRegExpMatcher::Consume(z48PWTextRef subject) {
    return TakeCaptures(subject, [this](auto* rest, auto* capture) { return Compile().Consume(rest, capture); });
}

bool CRegExpMatcher::PartialMatch(z48PWTextRef subject) {
    return Compile().PartialMatch(MakeSubject(subject).c_str());
}

bool CRegExpMatcher::FullMatch(z48PWTextRef subject) {
    return Compile().FullMatch(MakeSubject(subject).c_str());
}
