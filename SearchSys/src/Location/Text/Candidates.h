// The locations that the tokens of a text lead to, and what the stages of its search hand on to each other.
#pragma once

#include "SearchSys/src/Location/Index/LocationIndex.h"
#include "SearchSys/src/Location/Words/CJAdminRules.h"
#include "SearchSys/src/Location/Words/SearchTokens.h"

struct TLocMainIndex {
    TLocationKey key;
    uint32_t distance = 0;  // map units, from the reference point to the centre of its cell
    uint8_t kind = LocationKind::kLink;
    uint8_t wordPosition = TOffsetItem::kNoPosition;
    uint8_t lastToken = 0;           // that has led to it
    bool hasLastTokenAsOwn = false;  // in its name or as its category
    // How many tokens have: in all, as words of its own name, as its category, as numbers.
    uint8_t matched = 0;
    uint8_t baseNameHits = 0;
    uint8_t categoryHits = 0;
    uint8_t numberHits = 0;
    bool hasCountry = false;  // one of them names a country
};
using TCandidates = z48std::vector<TLocMainIndex>;

// Finds candidates by their keys, while they are collected.
class CLocationHashTable {
public:
    // Up to 5 MB of candidates. A search that would have more keeps to those near the reference point.
    static constexpr uint32_t kMostCandidates = 187500;

    explicit CLocationHashTable(uint32_t mostCandidates) : m_most(mostCandidates) {}

    // Makes room for as many as may come, or for as many as it can. False when memory runs out.
    [[nodiscard]] bool ReserveCandidates(uint32_t expected);
    bool IsCapped() const { return m_isCapped; }
    bool IsFull() const { return m_entries.size() >= m_capacity; }
    void Reset();

    // Null when it is not there.
    TLocMainIndex* Find(const TLocationKey& key) {
        const uint32_t slot = Probe(key);
        return slot ? &m_entries[slot - 1] : nullptr;
    }
    // Makes it when it is not there. The table is not full.
    TLocMainIndex& Insert(const TLocationKey& key);

    const TCandidates& GetEntries() const { return m_entries; }
    // It takes ReserveCandidates to use the table again.
    TCandidates TakeEntries() { return std::move(m_entries); }

private:
    bool Allocate(uint32_t capacity);
    uint32_t& Probe(const TLocationKey& key) {
        constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;
        size_t at = (uint64_t{key.file} << 32 | key.offset) * kGoldenRatio >> m_shift;
        while (m_slots[at] && m_entries[m_slots[at] - 1].key != key) at = (at + 1) & (m_slots.size() - 1);
        return m_slots[at];
    }

    const uint32_t m_most;
    uint32_t m_capacity = 0;
    bool m_isCapped = false;
    TCandidates m_entries;
    z48std::vector<uint32_t> m_slots;  // of entries, counted from 1; a power of two, and never more than half are taken
    uint32_t m_shift = 0;
};

struct TTextSearch {
    static constexpr size_t kMostSaved = 2000;
    // Maps from this version on tell by their index which words are those of a location's own name.
    static constexpr int32_t kFirstNewMap = 761;

    // The candidates are those of the rarest token. When none of them has enough of the other tokens, the rarest was
    // probably mistyped.
    enum class ERetry : uint8_t { None, WithSecondRarest, NoneLeft };

    // Of those that lead anywhere.
    int32_t CountHitTokens() const;
    void Save(const TLocMainIndex& candidate) {
        if (saved.size() < kMostSaved) saved.push_back(candidate);
    }

    TCJSearch cj;
    ERetry retry = ERetry::None;
    TCandidates saved;  // of earlier passes and sweeps

    // Of the pass. While candidates are collected the rarest token is the first; then they are in the order typed.
    TSearchTokens tokens;
    bool areTokensReversed = false;
    z48PWString firstToken;  // names are read in the wording that it fits
    int32_t mostMatched = 0;
};
