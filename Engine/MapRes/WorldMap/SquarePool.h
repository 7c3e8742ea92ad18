// The squares of the world map that some view shows. Views own them together: a square that is asked for twice is the
// same object, and it goes, with all that it has loaded, when the last view lets go of it. Engine thread only.
#pragma once

#include <memory>

#include "Engine/MapRes/WorldMap/SquareData.h"

class TSquarePool {
public:
    // A new one has loaded nothing yet.
    std::shared_ptr<CSquareData> Acquire(const TSquareKey& key, const recti& envelope) {
        std::weak_ptr<CSquareData>& entry = m_squares[key];
        if (std::shared_ptr<CSquareData> square = entry.lock()) return square;
        auto* const made = new CSquareData(key, envelope);
        const std::shared_ptr<CSquareData> square(made, std::default_delete<CSquareData>(), z48std::allocator<char>());
        entry = square;
        return square;
    }

    // Takes those that have gone off the books.
    void Sweep() {
        std::erase_if(m_squares, [](const auto& entry) { return entry.second.expired(); });
    }

    void ForgetTextures() {
        for (const auto& [key, entry] : m_squares) {
            if (const std::shared_ptr<CSquareData> square = entry.lock()) square->GetTexture().Forget();
        }
    }

private:
    z48std::map<TSquareKey, std::weak_ptr<CSquareData>> m_squares;
};
