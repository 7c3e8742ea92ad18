// How do the squares of a view get their data, and what stands in for those that are missing?
#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareChooser.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"

void CSatelliteData::Culling(const recti& bounds, bool& complete) {
    constexpr int32_t kFirstTiltedLevel = 20;
    complete = true;
    TSatelliteView* const view = GetView();
    if (!view || m_isFrozen) return;
    const CMapController& controller = m_scene.GetController();
    // The area in view changes with the pitch as well as with the altitude.
    if (!Update() || (!controller.IsTopDown() && controller.GetZoomLevel() < kFirstTiltedLevel))
        return ReleaseSquares();
    if (HasTerrain()) m_terrain.Open();  // without its files the ground is flat

    CSatSquareChooser(controller, HasTerrain() ? &m_terrain : nullptr, *view).Choose(bounds);
    const auto isUnseen = [](const TSatSquare& square) { return square.role == TSatSquare::ERole::Unseen; };
    std::erase_if(view->squares,
                  [&](const TSatSquare& square) { return isUnseen(square) && square.id.GetLevel() >= view->level; });
    complete = LoadSquares(*view);
    std::erase_if(view->squares, isUnseen);
    view->hasContent = HasContent(*view);

    m_requests.RequestSquares();
    m_pool.ReleaseUnused();
}

// False when any is missing.
bool CSatelliteData::LoadSquares(TSatelliteView& view) {
    bool hasAll = true;
    for (size_t i = 0; i < view.squares.size(); ++i) {
        TSatSquare& square = view.squares[i];
        if (square.data && square.data->IsLost()) square.data.reset();
        if (square.data || square.role == TSatSquare::ERole::Unseen) continue;
        if (!m_requests.IsPending(square.id)) {
            const ESatRead read = Acquire(view, square.id, square.data);
            if (read == ESatRead::Loaded) continue;
            if (read != ESatRead::Failed && m_scene.CanRequestSquares()) m_requests.Add(square.id);
        }
        hasAll = false;
        if (AddParentSquare(view, square.id, square.shift)) ++i;
    }
    return hasAll;
}

// The finest ancestor that is there. True when it is new in the list, where it stands before the square.
bool CSatelliteData::AddParentSquare(TSatelliteView& view, TSatSquareId square, int32_t shift) {
    for (int32_t up = 1; up <= square.GetLevel(); ++up) {
        const TSatSquareId id = square.GetAncestor(up);
        TSatSquare* known = view.Find(id);
        std::shared_ptr<CSatSquareData> data = known ? known->data : nullptr;
        if (!data && Acquire(view, id, data) != ESatRead::Loaded) continue;

        const bool isNew = !known;
        if (isNew) known = &*view.squares.insert(view.FindPlace(id), {.id = id});
        known->data = std::move(data);
        if (known->role == TSatSquare::ERole::Unseen) {
            known->role = TSatSquare::ERole::Fallback;
            known->shift = shift;
        }
        return isNew;
    }
    return false;
}

// Where no heights are stored there is no relief, and the picture stays.
CSatSquarePool::EForm CSatelliteData::ChooseForm(const TSatelliteView& view, TSatSquareId square) {
    using EForm = CSatSquarePool::EForm;
    if (!HasTerrain()) return EForm::Flat;
    const bool wantsPicture =
        m_scene.GetSatelliteMode() & SM_IMAGERY && view.level <= CSatSquareChooser::kFinestPictures;
    return !wantsPicture && m_terrain.GetElevationRange(square) ? EForm::ReliefOnMesh : EForm::PictureOnMesh;
}

ESatRead CSatelliteData::Acquire(const TSatelliteView& view, TSatSquareId square,
                                 std::shared_ptr<CSatSquareData>& data) try {
    using EForm = CSatSquarePool::EForm;
    constexpr int32_t kElevationStep = 11;
    const CSatSquarePool::TKey key = {square, ChooseForm(view, square)};
    data = m_pool.Find(key);
    if (data) return ESatRead::Loaded;

    const bool showsRelief = key.form == EForm::ReliefOnMesh;
    z48POffscreen image;
    const ESatRead read = showsRelief ? ESatRead::Loaded : m_cache.ReadSquare(square, image);
    if (read == ESatRead::Damaged) m_requests.OnSquareDamaged(square);
    if (read != ESatRead::Loaded) return read;
    auto loaded = std::make_unique<CSatSquareData>(m_terrain);
    loaded->GetImage() = std::move(image);
    if (key.form != EForm::Flat && !m_terrain.LoadSquareElevation(square, showsRelief, *loaded)) {
        Z48_RAISE(excInvalidValue, kElevationStep);
        Z48_LOG(Error, "Error loading satellite data square %u_%u ( Err %d )", square.GetHigh(), square.GetLow(),
                kElevationStep);
        return ESatRead::Failed;
    }
    data = m_pool.Add(key, std::move(loaded));
    return ESatRead::Loaded;
} catch (const std::bad_alloc&) {
    return ESatRead::Failed;
}

// A few pixels of a far coarser square are no picture. They are shown only while something better may come.
bool CSatelliteData::HasContent(const TSatelliteView& view) const {
    constexpr int32_t kMostLevelsApart = 8;
    const auto coarsest = std::ranges::find_if(view.squares, [](const TSatSquare& square) { return !!square.data; });
    return coarsest != view.squares.end() &&
           (m_scene.IsOnline() || view.level - coarsest->id.GetLevel() <= kMostLevelsApart);
}
