// Memory for the points of a tile's lines, and for other lists of that kind. It is taken in a few large blocks and
// given back as a whole.
#pragma once

#include <algorithm>
#include <memory>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

template <class T>
class TListStore {
public:
    // Room for a new list, whose values are not set. Empty when memory runs out.
    std::span<T> Take(size_t count) {
        if (count > m_free.size() && !AddBlock(count)) return {};
        const std::span<T> taken = m_free.first(count);
        m_free = m_free.subspan(count);
        return taken;
    }

private:
    struct TFree {
        void operator()(T* block) const { z48PHeapFree(block); }
    };

    // Tiles differ much in size, so blocks grow.
    bool AddBlock(size_t count) {
        constexpr size_t kSmallest = 256, kDoublings = 5;
        const size_t size = std::max(count, kSmallest << std::min(m_blocks.size(), kDoublings));
        std::unique_ptr<T, TFree> block(static_cast<T*>(z48PHeapAllocate(size * sizeof(T))));
        if (!block) return false;
        m_blocks.push_back(std::move(block));
        m_free = {m_blocks.back().get(), size};
        return true;
    }

    z48std::vector<std::unique_ptr<T, TFree>> m_blocks;
    std::span<T> m_free;
};

using CPointStore = TListStore<vec2i>;
