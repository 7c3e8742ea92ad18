// The nodes of one table that are in memory.
//
// The nodes in memory form the upper part of the table's tree: a node is only there while its parent is. A node is
// given up when the space is needed for another, it has no child in memory, nobody works on it and it was not used
// since the cache last looked at it. When no node can be given up, the cache grows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "Platform/Core/Z48Std.h"

template <class Node>
struct z48PDbCachedNode {
    Node* parent = nullptr;  // null for the root and for a node that is in no tree
    uint16_t pins = 0;       // operations that work on it; a table pins its root as long as it is open
    uint16_t childrenInCache = 0;
    bool recent = false;  // used since the cache last looked at it
};

// Keeps a node in memory for a scope.
template <class Node>
class z48PDbNodePin {
public:
    explicit z48PDbNodePin(Node& node) : m_node(node) { ++node.pins; }
    ~z48PDbNodePin() { --m_node.pins; }
    z48PDbNodePin(const z48PDbNodePin&) = delete;
    z48PDbNodePin& operator=(const z48PDbNodePin&) = delete;

private:
    Node& m_node;
};

template <class Node>
class z48PDbNodeCache {
public:
    static constexpr size_t kGrowStep = 10;

    void SetSize(size_t nodes) { m_limit = nodes; }

    // A node that is in no tree, or null when memory runs out: to a table that is a node that can't be read, and it
    // takes back what it has begun. `make` answers a new one; `release` takes a node out of its tree, after it has
    // saved it, or refuses.
    template <class Make, class Release>
    Node* GetFreeSlot(Make&& make, Release&& release) {
        if (m_nodes.size() < m_limit) return Grow(make);
        // Twice round: the first time may only find that all were used.
        for (size_t tries = 2 * m_nodes.size(); tries; --tries) {
            if (++m_hand >= m_nodes.size()) m_hand = 0;
            Node& node = *m_nodes[m_hand];
            if (node.pins || node.childrenInCache) continue;
            if (node.recent) {
                node.recent = false;
            } else if (!node.parent || release(node)) {
                return &node;
            }
        }
        m_limit += kGrowStep;
        return Grow(make);
    }

    void Clear() {
        m_nodes.clear();
        m_hand = 0;
    }

    auto begin() const { return m_nodes.begin(); }
    auto end() const { return m_nodes.end(); }
    size_t GetCount() const { return m_nodes.size(); }

private:
    template <class Make>
    Node* Grow(Make&& make) {
        try {
            return m_nodes.emplace_back(make()).get();
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }

    z48std::vector<std::unique_ptr<Node>> m_nodes;
    size_t m_limit = 0;
    size_t m_hand = 0;  // the node looked at last
};
