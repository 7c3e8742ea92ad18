// Picks the items in which each word of a text begins a word of their own: "new york" finds "New-York City".
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"

namespace z48Api {

// What is tested: an item with its texts.
class ITextSource {
public:
    virtual ~ITextSource() = default;
    virtual int32_t GetTextCount() const = 0;
    virtual const IString* GetText(int32_t index) const = 0;  // or null
};

// Case and accents don't count. A filter without words matches everything.
class ITextFilter {
public:
    virtual ~ITextFilter() = default;
    virtual void Assign(const ITextFilter& other) = 0;
    virtual void SetText(const IString& text) = 0;
    virtual const IString& GetText() const = 0;

    virtual bool Matches(const ITextSource& item) const = 0;
    // Whether the other filter's words begin this one's: then its matches are all that must be tested.
    virtual bool IsNarrowerThan(const ITextFilter& other) const = 0;
    virtual bool IsEqual(const ITextFilter& other) const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
