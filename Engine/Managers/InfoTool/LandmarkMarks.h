// The landmarks that the host has put on one view: any number of marked ones, and one that is highlighted and told of
// in a balloon. They are copies, which outlast their stores. Engine thread only.
#pragma once

#include <memory>

#include "Engine/Api/Route.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Platform/Text/DString.h"

class CSceneMgr;

class CLandmarkMarks {
public:
    // As a symbol alone, in a pin, or in a pin with its number.
    using TMode = z48Api::ILandmarkDisplayCustomization::TDisplayMode;

    // False when memory runs out; those that came before are marked.
    bool SetMarkedLandmarks(const z48Api::ILandmarkList& landmarks, TMode mode);
    void ClearMarkedLandmarks() { m_marked.Clear(); }

    // Null for none. The one before stays when memory runs out.
    void SetHighlightedLandmark(const z48Api::ILandmark* landmark);
    bool IsHighlightActive() const { return m_highlighted != nullptr; }
    const z48std::vector<z48PWString>& GetBalloonLines() const { return m_lines; }
    // Where the balloon was drawn; empty from a selection until the next frame.
    const recti& GetBalloonRect() const { return m_balloon; }
    void ForgetBalloonRect() { m_balloon = {}; }
    // An address was selected while points of interest stood in pins: from now on the highlight does whenever they do.
    void AllowHighlightInPin() { m_mayStandInPin = true; }

    // In this order, among the overlays of the active view.
    void DrawMarkedLandmarks(CSceneMgr& scene) const;
    void DrawHighlight(CSceneMgr& scene);

private:
    int32_t GetHighlightPercent() const;
    void CollectNoLabelRects(const CSceneMgr& scene);

    z48ApiImpl::CLandmarkList m_marked;
    TMode m_mode = TMode::Symbol;

    std::unique_ptr<const z48ApiImpl::CLandmarkImpl> m_highlighted;
    bool m_mayStandInPin = false;
    z48std::vector<z48PWString> m_lines;
    z48std::vector<recti> m_avoided;  // by the balloon, the most important first
    recti m_balloon;
};
