#include "Engine/MapRes/Route/RouteView.h"

#include "Engine/Camera/MapController.h"
#include "Platform/Core/Log.h"

namespace {

// From far above, a long route has thousands of links in hundreds of tiles, and none of them shows its bends. These are
// not read.
bool IsTooSmallToBend(const TRouteCulling& culling, uint32_t index) {
    constexpr float kMostPixels = 2;
    const TCameraOrigin& camera = culling.controller.GetCamera().GetOrigin();
    const recti& box = culling.route.GetPathLinks()[index].box;
    const float size =
        std::max(static_cast<float>(box.GetWidth()) * camera.longitudeScale, static_cast<float>(box.GetHeight()));
    return size < kMostPixels * camera.unitsPerPixel;
}

bool BuildLink(const TRouteCulling& culling, uint32_t index, CRouteLink& link) {
    const auto build = [&] {
        if (culling.spline && link.CreateFromSpline(culling.route, index, *culling.spline)) return true;
        return IsTooSmallToBend(culling, index) ? link.CreateStraight(culling.route, index, culling.line)
                                                : link.Create(culling.route, index, culling.line);
    };
    return Z48_LOG_UNLESS(build(), "Creation of the route link %d failed!", index);
}

bool CanBeBuiltBetter(const TRouteCulling& culling, uint32_t index, const CRouteLink& link) {
    switch (link.GetSource()) {
        case CRouteLink::ESource::MissingTile:
            return culling.route.IsTileThere(index);
        case CRouteLink::ESource::TooSmall:
            return !IsTooSmallToBend(culling, index);
        default:
            return false;
    }
}

}  // namespace

bool CRouteView::CullLinks(const TRouteCulling& culling) {
    const bool areUpdated = UpdateLinks(culling);
    const bool areAdded = links.size() == culling.route.GetPathLinks().size() || AddLinks(culling);
    return areUpdated && areAdded;
}

bool CRouteView::UpdateLinks(const TRouteCulling& culling) {
    const std::span<const TLinkPathData> path = culling.route.GetPathLinks();
    bool areBuilt = true;
    for (auto at = links.begin(); at != links.end();) {
        auto& [index, link] = *at;
        bool stays = Z48_ASSERT_AS(index < path.size(), "iter->first < m_uNumPathLinks") &&
                     culling.controller.IsRectVisible(path[index].box) && !link.IsCutShort();
        if (stays && CanBeBuiltBetter(culling, index, link)) {
            const bool wasDrawn = link.isDrawn;
            stays = BuildLink(culling, index, link);
            link.isDrawn = wasDrawn;
            areBuilt &= stays;
        }
        if (stays && !culling.reach) link.isDrawn = true;
        at = stays ? std::next(at) : links.erase(at);
    }
    return areBuilt;
}

// From the start on, as far as the animation has got. A link that can't be read keeps none of the others from the
// screen.
bool CRouteView::AddLinks(const TRouteCulling& culling) {
    const std::span<const TLinkPathData> path = culling.route.GetPathLinks();
    int32_t metres = culling.reach.value_or(0);
    bool areBuilt = true;
    for (auto index = static_cast<uint32_t>(path.size()); index-- > 0;) {
        if (!culling.controller.IsRectVisible(path[index].box)) {
            if (culling.reach) metres -= path[index].distance;
        } else if (const auto known = links.find(index); known != links.end()) {
            if (culling.reach) metres -= known->second.GetLength();
            known->second.isDrawn = true;
        } else {
            if (!culling.route.IsLinkCutValid(index)) continue;
            if (culling.spline && !culling.spline->IsPathLinkInSplineChain(index)) continue;
            CRouteLink link;
            if (!BuildLink(culling, index, link)) {
                areBuilt = false;
                continue;
            }
            if (culling.reach) link.CutForAnimation(culling.route, index, metres);
            link.isDrawn = true;
            links.emplace(index, std::move(link));
        }
        if (culling.reach && metres < 1) break;
    }
    return areBuilt;
}

void CRouteView::CullArrows(const IRouteScene& scene) {
    for (TArrow& arrow : m_arrows) arrow.segment == TArrow::kNone ? arrow.shape.Hide() : arrow.shape.Culling(scene);
}

// Where both stand at the same turn, that of the description is enough.
bool CRouteView::RenderArrows(const IRouteScene& scene) const {
    const TArrow &next = GetArrow(ETurnArrow::Next), &described = GetArrow(ETurnArrow::Description);
    const bool isCovered =
        described.segment >= 0 && described.shape.IsVisible() && next.shape.SharesPointWith(described.shape);
    if (next.segment != TArrow::kNone && !isCovered &&
        !Z48_LOG_UNLESS(next.shape.Render(scene), "Render of the turn arrow failed!")) {
        return false;
    }
    return described.segment == TArrow::kNone ||
           Z48_LOG_UNLESS(described.shape.Render(scene), "Render of the route description turn arrow failed!");
}

void CRouteView::Release() {
    links.clear();
    for (TArrow& arrow : m_arrows) {
        arrow.shape.Release();
        arrow.segment = TArrow::kNone;
    }
}
