// Finds the candidates of the active view, wherever they come from, and brings them into their order.
// Engine thread only.
#pragma once

#include <optional>

#include "Engine/Managers/Labels/Candidates/PoiGroups.h"
#include "Engine/Managers/Labels/LabelScene.h"

class CRoadLabels;
struct TWorldLabel;

class CLabelCollector {
public:
    struct TOptions {
        bool streetNames = true;
        vec2i symbolSize;  // of points of interest, as they are shown
        bool hasZoomedIn = false;
    };

    CLabelCollector(const CLabelScene& scene, CRoadLabels& roads) : m_scene(scene), m_roads(roads) {}

    void CollectLabels(CLabelCandidates& candidates, const TOptions& options);
    // Whether the last collection has found an icon of an extension that the one before it did not.
    bool HasFoundNewOwned() const { return m_hasFoundNewOwned; }
    // The world map calls back with these. It tells each of its names once, until it hears that the label has gone.
    void AddWorldLabel(CLabelCandidates& candidates, const TWorldLabel& label) const;
    void ReleaseWorldLabel(const TLabelKey& key) const;

    static TLabelKey GetOwnedKey(ELabelKind kind, const TOwnedPoi& poi);

    // Where the view shows the place, which is a world's width away beyond the date line of the flat map. None when it
    // doesn't.
    std::optional<vec2i> FindInView(const vec2i& place) const;

private:
    void RefreshWorldLabels(CLabelCandidates& candidates) const;
    void CollectCountryLabels(CLabelCandidates& candidates) const;
    void CollectMapLabels(CLabelCandidates& candidates, bool streetNames) const;
    void CollectOwnedLabels(CLabelCandidates& candidates);
    void ProjectSymbols(CLabelCandidates& candidates) const;
    void Sort(CLabelCandidates& candidates) const;

    const CLabelScene& m_scene;
    CRoadLabels& m_roads;
    CPoiGroups m_groups;
    TOwnedLabels m_owned;
    bool m_hasFoundNewOwned = false;
};
