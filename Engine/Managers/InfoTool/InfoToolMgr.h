// Finds what lies under the cursor of a view: places, which it describes as landmarks, and routes.
//
// It keeps copies and ids only, so that stores, maps and routes may go while something of theirs is selected. Each view
// has one, which is asked only while that view is active. Engine thread only.
#pragma once

#include <optional>
#include <span>

#include "Engine/Managers/InfoTool/LandmarkMarks.h"
#include "Engine/Managers/InfoTool/SelectionPulse.h"

class CInfoToolMgr final : public z48PHeapObject {
public:
    // Where the cursor meets a route.
    struct TRoutePoint {
        uint32_t routeId = 0;
        int32_t segment = -1;
    };

    explicit CInfoToolMgr(CSceneMgr& scene) : m_scene(scene) {}

    // --- The selection

    // Nothing is found while the view moves. The owner of the view hears of a change. False when memory runs out.
    bool UpdateSelection();
    // Nobody hears of that.
    void ClearSelection();

    // Points of interest, the items of extensions, an address or the places around, and the own position.
    const z48ApiImpl::CLandmarkList& GetSelection() const { return m_selection; }
    // Another one with every update. Labels of what is selected carry it.
    int32_t GetSerial() const { return m_serial; }
    // The smallest box on the map that holds the selected points of interest and items of extensions.
    bool IsInSelectionBox(const vec2i& place) const { return m_selectionBox.Contains(place); }
    // Around the symbol of the first landmark; empty without one.
    recti GetSelectionScreenRect() const;

    // Their ids, ascending.
    std::span<const uint32_t> GetSelectedRoutes() const { return m_routes; }
    // On the topmost of them.
    const std::optional<TRoutePoint>& GetRoutePoint() const { return m_routePoint; }

    // --- For extensions, whose symbols stand above their places

    // The side of the symbol that marks a picked place, in pixels.
    int32_t GetCursorIconSize() const;
    // What a box around the cursor covers, in 1/32 map units. It has the size of that symbol and lies lower, or has the
    // size of a usual one. Shifted, it lies lower in any case and is larger.
    recti GetCursorWorldRect(bool isIconBox, bool isShifted) const;

    // --- The pulse of the selected symbols

    // Without `enable` it ends one.
    void StartPulse(uint32_t durationMs, bool enable);
    void StopPulse() { m_pulse.Stop(); }
    bool IsPulsing() const { return m_pulse.IsRunning(); }
    // In percent. Asks for the next frame.
    int32_t GetPulseScale();

    CLandmarkMarks& GetMarks() { return m_marks; }

private:
    void SelectPlaces(const vec2i& place);
    void SelectExtensionItems(const vec2i& place, const recti& fineArea);
    bool IsOffered(const z48ApiImpl::CLandmarkImpl& item) const;
    void PutNearestFirst(int32_t first, const vec2i& place);
    void SelectAddress(const vec2i& place, const recti& area);
    void SelectOwnPosition();
    // Whether they are others than before.
    bool SelectRoutes(const std::optional<vec2i>& place);

    // None in the sky.
    std::optional<vec2i> GetCursorPlace() const;
    recti GetTouchBox() const;
    recti ToFineArea(const recti& pixels) const;
    const z48ApiImpl::CLandmarkImpl& GetItem(int32_t index) const {
        return static_cast<const z48ApiImpl::CLandmarkImpl&>(*m_selection.Get(index));
    }

    CSceneMgr& m_scene;
    z48ApiImpl::CLandmarkList m_selection;
    recti m_selectionBox;
    int32_t m_serial = 0;
    z48std::vector<uint32_t> m_routes;
    std::optional<TRoutePoint> m_routePoint;
    CSelectionPulse m_pulse;
    CLandmarkMarks m_marks;
};
