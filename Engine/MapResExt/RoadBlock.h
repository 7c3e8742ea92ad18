// Traffic messages and the user's road blocks on the map.
//
// The map draws the roads that a message speaks of, and icons stand along them. A message none of whose roads is
// visible is one icon. That one is the message's own item; those along a road belong to the view that shows them and
// stay as long as it does, so that their labels keep their places from frame to frame.
//
// Engine thread only.
#pragma once

#include "Engine/MapRes/MapResExtPoints.h"
#include "Engine/MapRes/Route/RoutePieces.h"
#include "Engine/QTMap/QTMapMgr.h"

class IRoadBlockScene : public IMapResExtScene {
public:
    // Null while nobody keeps traffic messages.
    virtual const ITmcData* GetTmcData() const = 0;
    // Where guidance has the vehicle; none when it doesn't know.
    virtual TLinkRef GetVehicleRoad() const = 0;
    // On the route that is followed: see CRoutePieces.
    virtual std::optional<int32_t> FindSlowRoad(std::span<const TTmcLink> roads) const = 0;
    // Null without a map, and while it is not shown.
    virtual CQTMapMgr* GetShownMap() const = 0;

    // Of the view.
    virtual bool IsTrafficLayerVisible() const = 0;
    virtual bool IsTrafficAccepted() const = 0;  // by its filter of categories
    virtual double GetUnitsPerPixel() const = 0;
    virtual float GetLongitudeScale() const = 0;

    virtual void RemoveRoadBlockLabels() = 0;  // in all views
    virtual void RefreshViews() = 0;

    // How a download of messages goes, for whoever decides on the next one.
    virtual void OnTrafficDownload(ITmcObserver::TUpdateType type) = 0;
    // The delays of all routes are dropped, or reckoned anew.
    virtual void ClearRouteTraffic() = 0;
    virtual void ComputeRouteTraffic() = 0;
};

// Tells a message among all.
struct TRoadBlockKey {
    ITmcData::ESet set = ITmcData::ESet::Server;
    uint32_t index = 0;

    // As the id of its landmark.
    uint32_t Pack() const { return static_cast<uint32_t>(set) << kIndexBits | index; }
    static TRoadBlockKey Unpack(uint32_t packed) {
        return {static_cast<ITmcData::ESet>(packed >> kIndexBits), packed & ((1u << kIndexBits) - 1)};
    }

    static constexpr uint32_t kIndexBits = 24;
};

class CRoadBlockItem final : public CMapResExtPointItem, public ITmcItem {
public:
    void SetMessage(int32_t icon, const vec2i& position, z48PWTextRef text) override {
        Set(icon, position, text, nullptr);
    }
    void SetBlock(const TRoadBlockKey& key) { m_key = key; }
    // An icon on a road, in fine units, that stands for the message with that item.
    void SetOnRoad(const CRoadBlockItem& source, const vec2i& position);

    // The first line of the text is the name. False for an item that has not been met as one of a message.
    bool FillRoadBlockLandmark(z48ApiImpl::CLandmarkImpl& landmark) const;

private:
    int32_t GetPoiType() const override;

    std::optional<TRoadBlockKey> m_key;
    const CRoadBlockItem* m_source = nullptr;
};

class CRoadBlockTmc final : public CMapResExtCategory, public ITmcObserver {
public:
    CRoadBlockTmc(CMapResExt& extension, IRoadBlockScene& scene);

    bool UpdateVisibility(float altitude) override;
    bool Update(const z48PEnvelopei& area) override;
    // The map must have been culled for the view.
    bool LoadItemsInEnvelope(const z48PEnvelopei& area) override;
    bool AddLabelObjects(TOwnedLabels& labels) override;
    void FindAlarms(IAlarmSearch& search);

    void Update(TUpdateType type) override;
    std::unique_ptr<ITmcItem> CreateItem() override { return std::make_unique<CRoadBlockItem>(); }

    // Frees the icons along the roads of the view: all of them, or those of the roads that are not blocked in it any
    // more.
    void Reset(bool all);
    // A view is known by its state. It is the active one from when it is restored until it is saved.
    void SaveView(const TMapResExtState& state);
    void RestoreView(const TMapResExtState& state);
    void ReleaseView(const TMapResExtState& state);

private:
    // Where icons may stand along one link. Which of them are shown depends on the scale.
    struct TLinkPoints {
        z48std::vector<CRoadBlockItem> points;
        uint32_t lastLoad = 0;
    };
    struct TView {
        z48std::map<uint32_t, TLinkPoints> links;  // by their records
        z48std::vector<CMapResExtItem*> listed;    // while another view is active
    };

    // Visits the item of each message that is active, and the message.
    template <class Visit>
    void ForEachBlock(const ITmcData& data, Visit visit);
    bool AddLinks(const ITmcData& data, const TRoadBlockKey& key, bool hasLinks, CQTMapMgr& map);
    bool ProcessRoadblockStreets(const ITmcData& data, const CQTMapMgr& map, TView& view);
    bool PlacePoints(const ITmcData& data, const CQTMapMgr::TRoadBlockLink& road, TLinkPoints& link);
    void ListPoints(std::span<CRoadBlockItem> points, size_t step, size_t& iconCount);
    void ForgetMessages();
    z48ApiImpl::CLandmarkImpl* ReportRoads(IAlarmSearch& search, const ITmcData& data, const TRoadBlockKey& key,
                                           const ITmcData::TMessage& message);

    IRoadBlockScene& m_scene;
    z48std::map<const TMapResExtState*, TView> m_views;  // that have loaded something
    const TMapResExtState* m_view = nullptr;
    uint32_t m_loads = 0;

    // Their memory stays.
    z48std::vector<TRoadBlockItem> m_links;
    z48std::vector<vec2i> m_places;
};

class CRoadBlockExt final : public CMapResExt {
public:
    explicit CRoadBlockExt(IRoadBlockScene& scene) : CMapResExt(scene, RoadBlocks, u"Road Block"), m_scene(scene) {}

    bool Init() override;
    ITmcObserver& GetTmcObserver() const { return *m_category; }

    void Reset(bool all) override { m_category->Reset(all); }
    void FindAlarms(IAlarmSearch& search) override { m_category->FindAlarms(search); }
    bool CanListItems() const override { return true; }
    bool GetItemsInEnvelope(const z48PEnvelopei& area, z48Api::ILandmarkList& landmarks) override;

    bool SaveState(TMapResExtState& state, bool flagOnly) override;
    bool RestoreState(const TMapResExtState& state) override;
    void ReleaseState(TMapResExtState& state) override { m_category->ReleaseView(state); }

private:
    IRoadBlockScene& m_scene;
    CRoadBlockTmc* m_category = nullptr;
};
