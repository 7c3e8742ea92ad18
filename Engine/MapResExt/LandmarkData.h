// The user's landmarks on the map.
//
// Each frame asks the stores that the view shows for the ids in the visible area. A landmark is read when it comes into
// view and forgotten when it leaves; after any change all are read anew. Items hold nothing of their stores, and labels
// nothing of the items, so either may go at any time. Icons that overlap are a group, of which one is drawn.
//
// Engine thread only.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/MapResExtPoints.h"
#include "Engine/MapResExt/LandmarkDataItem.h"

// Of the active view.
class ILandmarkScene {
public:
    // Icons stand above their places, so they are looked for below the cursor.
    enum class EPickArea { OwnIcon, DefaultIcon };

    // Null without a view.
    virtual ILandmarkSources* GetLandmarkSources() const = 0;
    virtual bool IsLandmarkLayerVisible() const = 0;
    virtual bool IsTopDown() const = 0;

    virtual bool ShowsPoisInPins() const = 0;
    // None when the icon is too small to be drawn.
    virtual std::optional<recti> GetPoiBox(const TOwnedPoi& poi) const = 0;
    // By the last frame.
    virtual bool IsDrawn(const TOwnedPoi& poi) const = 0;

    // In fine units, as the cursor's own area.
    virtual z48PEnvelopei GetPickArea(const z48PEnvelopei& cursorArea, EPickArea kind) const = 0;
    // Of the selection that is being made; -1 for none.
    virtual int32_t GetSelectionId() const = 0;

protected:
    ~ILandmarkScene() = default;
};

class CLandmarkData final : public CMapResExtPoints {
public:
    CLandmarkData(IMapResExtScene& scene, ILandmarkScene& view)
        : CMapResExtPoints(scene, Landmarks, u"Landmarks"), m_scene(view) {}

    bool Init() override { return true; }

    bool UpdateVisibility(float altitude) override;
    // A store that fails does not keep the others from being shown.
    bool Update(const z48PEnvelopei& area) override;
    bool AddLabelObjects(TOwnedLabels& labels) override;
    void Reset(bool all) override;

    void FindAlarms(IAlarmSearch& search) override;
    bool CanListItems() const override { return true; }
    // The drawn one that is nearest to the cursor, and those that it hides.
    bool GetItemsInEnvelope(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks) override;

    bool RestoreState(const TMapResExtState& state) override;
    void ReleaseState(TMapResExtState& state) override;

private:
    using TItems = z48std::vector<CLandmarkDataItem>;
    struct TView {
        TItems items;  // by their keys
        uint32_t revision = 0;
    };

    bool LoadStore(ILandmarkSources& sources, int32_t storeId, const z48PEnvelopei& area);
    // One without a category passes every filter.
    template <class Accepts>
    bool PassesFilter(ILandmarkSources& sources, const TLandmarkKey& key, Accepts accepts);

    void GroupItems();
    void JoinGroup(CLandmarkDataItem& item, bool isTopDown);

    CLandmarkDataItem* FindNearest(const ILandmarkSources& sources, const z48PEnvelopei& cursorArea);
    bool IsHiddenBy(const CLandmarkDataItem& item, const CLandmarkDataItem& shown) const;

    ILandmarkScene& m_scene;
    z48std::map<const TMapResExtState*, TView> m_views;
    TView m_noView;
    TView* m_view = &m_noView;

    // Their memory stays.
    ILandmarkSources::TIds m_ids;
    ILandmarkSources::TIds m_categories;
    TItems m_arrivals;
    z48std::vector<CLandmarkDataItem*> m_leaders;  // while items are grouped
    z48ApiImpl::CLandmarkImpl m_landmark;
};
