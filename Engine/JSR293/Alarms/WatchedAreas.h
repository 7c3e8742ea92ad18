// The areas whose borders an alarm service watches.
#pragma once

#include <memory>

#include "Engine/Api/GeographicArea.h"
#include "Engine/Api/List.h"
#include "Platform/Core/Z48Std.h"

using TWatchedArea = std::shared_ptr<const z48Api::IGeographicArea>;

// Those that the vehicle has just come into or left. The host may read the list and empty it.
class CCrossedAreas final : public z48Api::IList<z48Api::IGeographicArea> {
    using EApiResult = z48Api::EApiResult;
    using IArea = z48Api::IGeographicArea;

public:
    explicit CCrossedAreas(z48std::vector<TWatchedArea> areas) : m_areas(std::move(areas)) {}

    int32_t GetCount() const override { return static_cast<int32_t>(m_areas.size()); }
    IArea* Get(int32_t index) override { return const_cast<IArea*>(std::as_const(*this).Get(index)); }
    const IArea* Get(int32_t index) const override {
        return index >= 0 && index < GetCount() ? m_areas[static_cast<size_t>(index)].get() : nullptr;
    }
    EApiResult Get(IArea&, int32_t index) const override { return Get(index) ? z48Api::KNoError : z48Api::KNotFound; }
    void Clear() override { m_areas.clear(); }

    EApiResult Assign(const IList&) override { return z48Api::KNotSupported; }
    EApiResult Add(const IArea&) override { return z48Api::KNotSupported; }
    IArea* AddNew() override { return nullptr; }
    EApiResult Insert(const IArea&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult Remove(int32_t) override { return z48Api::KNotSupported; }
    void Release() override {}

private:
    z48std::vector<TWatchedArea> m_areas;
};

class CWatchedAreas {
public:
    // Keeps a copy.
    z48Api::EApiResult Add(const z48Api::IGeographicArea& area);
    z48Api::EApiResult Remove(const z48Api::IGeographicArea& area);
    bool IsEmpty() const { return m_areas.empty(); }

    // Those that the vehicle has come into or left since the last call. It begins outside of all.
    z48std::vector<TWatchedArea> MoveTo(const z48Api::ICoordinates& position);

private:
    struct TEntry {
        TWatchedArea area;
        bool isInside = false;
    };

    z48std::vector<TEntry>::iterator Find(const z48Api::IGeographicArea& area);

    z48std::vector<TEntry> m_areas;
};
