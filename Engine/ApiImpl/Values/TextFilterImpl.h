// Finds items by the beginnings of their words.
#pragma once

#include <array>

#include "Engine/Api/TextFilter.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CTextFilterImpl final : public z48Api::ITextFilter, public z48PHeapObject {
public:
    CTextFilterImpl() = default;
    CTextFilterImpl(const CTextFilterImpl&) = delete;
    CTextFilterImpl& operator=(const CTextFilterImpl&) = delete;

    void Assign(const z48Api::ITextFilter& other) override { SetText(other.GetText()); }
    void SetText(const z48Api::IString& text) override;
    const CStringImpl& GetText() const override { return m_text; }

    // Each word of the item serves one word of the filter.
    bool Matches(const z48Api::ITextSource& item) const override;
    bool IsNarrowerThan(const z48Api::ITextFilter& other) const override;
    bool IsEqual(const z48Api::ITextFilter& other) const override;

    void Release() override { delete this; }

private:
    using TView = std::u16string_view;

    // The first ten words of a text. A word that another one begins with says nothing more and is left out.
    struct TWords {
        static constexpr size_t kMaxCount = 10;

        TWords() = default;
        explicit TWords(TView text);
        void Add(TView word);

        std::array<TView, kMaxCount> words;
        size_t count = 0;
    };

    // Whether the words begin ours, one by one.
    bool Extends(const TWords& words) const;

    CStringImpl m_text;
    TWords m_words;  // parts of the text
};

}  // namespace z48ApiImpl
