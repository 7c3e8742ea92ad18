// The routes that one map shows, each with its colours. It keeps them alive.
#pragma once

#include "Engine/ApiImpl/Route/RouteImpl.h"

// The map, as its routes see it.
class IRoutesView {
public:
    // By which drawn routes tell their views apart.
    virtual uintptr_t GetViewKey() const = 0;
    virtual void OnRouteAdded() = 0;
    virtual void OnRouteRemoved() = 0;

protected:
    // Protected and not virtual, so a view can't be deleted through this interface. The collection
    // doesn't own it.
    ~IRoutesView() = default;
};

namespace z48ApiImpl {

// One list behind two interfaces: IRoutesCollection adds routes with colours and a display mode,
// and IRouteList treats them as a plain list. Both lead to the same entries, so indices mean the
// same in either, and those after a removed or inserted route shift.
class CRoutesCollection final : public z48Api::IRoutesCollection, public z48Api::IRouteList, public z48PHeapObject {
public:
    using TDisplayMode = z48Api::ILandmarkDisplayCustomization::TDisplayMode;

    CRoutesCollection() = default;
    // The entries have a single owner, so the list can't be copied. Assign fills it from another
    // list instead.
    CRoutesCollection(const CRoutesCollection&) = delete;
    CRoutesCollection& operator=(const CRoutesCollection&) = delete;

    // Null for none. A view clears its collection before it goes.
    void SetMapView(IRoutesView* view) { m_view = view; }

    // IRoutesCollection
    int32_t GetCount() const override { return static_cast<int32_t>(m_shown.size()); }
    // Null for an index out of range. Otherwise the pointer holds until that route is removed,
    // even if others are added.
    CRouteImpl* GetRoute(int32_t index) const override { return Has(index) ? &m_shown[index]->route : nullptr; }
    // An index out of range gives the values of a default look, here 0.
    z48Api::TRgba GetFirstColour(int32_t index) const override { return GetLook(index).outline; }
    z48Api::TRgba GetSecondColour(int32_t index) const override { return GetLook(index).ahead; }
    z48Api::TRgba GetThirdColour(int32_t index) const override { return GetLook(index).driven; }
    TDisplayMode GetDisplayMode(int32_t index) const override { return GetLook(index).waypoints; }
    z48Api::EApiResult AddRoute(const z48Api::IRoute& route, z48Api::TRgba first, z48Api::TRgba second,
                                z48Api::TRgba third, TDisplayMode mode) override {
        return Show(route, {first, second, third, mode}, GetCount());
    }
    z48Api::EApiResult RemoveRoute(int32_t index) override;

    // IRouteList. What comes in this way has the colours of the colour scheme.
    z48Api::EApiResult Assign(const z48Api::IRouteList& other) override;
    z48Api::IRoute* Get(int32_t index) override { return GetRoute(index); }
    const z48Api::IRoute* Get(int32_t index) const override { return GetRoute(index); }
    z48Api::EApiResult Get(z48Api::IRoute& route, int32_t index) const override;
    z48Api::EApiResult Add(const z48Api::IRoute& route) override { return Show(route, {}, GetCount()); }
    // Always null: a route has to exist before it can be shown, so use Add or Insert.
    z48Api::IRoute* AddNew() override { return nullptr; }
    z48Api::EApiResult Insert(const z48Api::IRoute& route, int32_t index) override { return Show(route, {}, index); }
    z48Api::EApiResult Remove(int32_t index) override { return RemoveRoute(index); }
    void Clear() override;
    void Release() override { delete this; }

private:
    // The defaults are what Add and Insert pass on, with 0 for each colour.
    struct TLook {
        z48Api::TRgba outline = 0;
        z48Api::TRgba ahead = 0;
        z48Api::TRgba driven = 0;
        TDisplayMode waypoints = TDisplayMode::Symbol;
    };
    struct TShown : z48PHeapObject {
        CRouteImpl route;
        TLook look;
    };

    bool Has(int32_t index) const { return index >= 0 && index < GetCount(); }
    TLook GetLook(int32_t index) const { return Has(index) ? m_shown[index]->look : TLook(); }
    z48Api::EApiResult Show(const z48Api::IRoute& route, const TLook& look, int32_t index);
    void Drop(int32_t index);

    // Each entry is allocated on its own, so its address stays the same when the vector grows or
    // shifts.
    z48std::vector<std::unique_ptr<TShown>> m_shown;
    // Not owned. While it is null, routes are kept but no drawing is selected and nobody is told.
    IRoutesView* m_view = nullptr;
};

}  // namespace z48ApiImpl
