// The candidates of one view.
//
// A collection asks for a candidate for each source that is in view and may be named. It gets the one that the source
// had before, if any; those that nobody has asked for go when it ends. Sources are not marked, so that any number of
// views can share them, and a collection that finds nothing new allocates nothing.
#pragma once

#include <memory>

#include "Engine/Managers/Labels/Candidates/Label.h"

class CLabelCandidates {
public:
    using TList = z48std::vector<std::unique_ptr<CLabel>>;

    void BeginCollection() { ++m_collection; }
    // The class must be that of the key's kind. The text is taken when the candidate is new.
    template <class T>
    T& Collect(const TLabelKey& key, z48PWTextRef text = u"") {
        CLabel* const known = Keep(key);
        return static_cast<T&>(known ? *known : Add(std::make_unique<T>(key), text));
    }
    CLabel* Find(const TLabelKey& key) const;
    // The candidate stays, if there is one.
    CLabel* Keep(const TLabelKey& key);
    void Keep(CLabel& label) const { label.m_collection = m_collection; }
    // Whether this collection has asked for it yet.
    bool IsCollected(const CLabel& label) const { return label.m_collection == m_collection; }
    void EndCollection();

    // After a collection and a sort, the most important one first.
    TList& GetAll() { return m_labels; }
    const TList& GetAll() const { return m_labels; }
    // Whether any has come, gone or changed since this was last asked.
    void SetChanged() { m_hasChanged = true; }
    bool TakeChanges() { return std::exchange(m_hasChanged, false); }

    template <class F>
    void RemoveIf(F goes) {
        std::erase_if(m_labels, [&](const std::unique_ptr<CLabel>& label) {
            if (!goes(*label)) return false;
            m_byKey.erase(label->key);
            return m_hasChanged = true;
        });
    }

private:
    struct THash {
        size_t operator()(const TLabelKey& key) const noexcept;
    };

    CLabel& Add(std::unique_ptr<CLabel> label, z48PWTextRef text);

    TList m_labels;
    z48std::unordered_map<TLabelKey, CLabel*, THash> m_byKey;
    uint32_t m_collection = 0;
    bool m_hasChanged = false;
};
