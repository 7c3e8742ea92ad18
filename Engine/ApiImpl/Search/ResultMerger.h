// In which order do the results of several searchables stand?
//
// Each keeps its own order. Of their next results the one with the lowest mark goes first, then the one whose name
// does, then that of the searchable which finished first. Where the map has found something, the cities of the world
// only fill the first two places, as far as the map's best results leave those free.
#pragma once

#include <span>

#include "Engine/ApiImpl/Search/Search.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"

class CResultMerger {
public:
    CResultMerger(const ISearchOwner& owner, z48std::vector<CSearch::TResult>& merged)
        : m_owner(owner), m_merged(merged) {}

    // False when none of them has a result, be it outside the owner's area.
    bool MergeResults(std::span<ISearchable* const> searchables);

private:
    struct TCursor {
        int32_t type;
        CSearch::TResult next;
        // Of the next result.
        uint8_t mark = 0;
        z48PWString name{};

        bool IsAtEnd() const { return next.index >= next.source->GetCount(); }
    };

    static bool CompareResultKeys(const TCursor& a, const TCursor& b);
    void PutWorldCitiesFirst();
    void MergeInOrder();
    void ReadKey(TCursor& cursor);
    // Takes the next result or drops it.
    void Advance(TCursor& cursor);
    const z48ApiImpl::CLandmarkImpl& Read(const CSearch::TResult& result, uint32_t fields);

    const ISearchOwner& m_owner;
    z48std::vector<CSearch::TResult>& m_merged;
    z48std::vector<TCursor> m_cursors;  // of those that have results left
    z48ApiImpl::CLandmarkImpl m_landmark;
    int32_t m_outside = 0;
};
