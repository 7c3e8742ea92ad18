/*
 * Keeps the list of shown routes in step with their drawings and with the map view. Additions go
 * through Show, which selects the route's drawing for the view, and removals through Drop, which
 * takes the view off that drawing again. The view has to be set before routes are added, since
 * only then are they selected for it and reported to it.
 */
#include "Engine/ApiImpl/Route/RoutesCollection.h"

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Core/Log.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CRoutesCollection::Show(const IRoute& route, const TLook& look, int32_t index) {
    const EApiResult result = CatchOutOfMemory([&] {
        // An index equal to the count appends. With three routes, 0 to 3 are accepted, while -1
        // and 4 give KBadArgument.
        if (index != GetCount() && !Has(index)) return KBadArgument;
        auto shown = std::make_unique<TShown>();
        shown->route.Assign(route);
        shown->look = look;
        if (CRouteDrawingData* drawing = shown->route.GetDrawing(); drawing && m_view) {
            drawing->SelectRoute(m_view->GetViewKey());
        }
        m_shown.insert(m_shown.begin() + index, std::move(shown));
        return KNoError;
    });
    if (result != KNoError) {
        Z48_LOG(Error, "CRoutesCollection::AddRoute - error on appending item in routes or in color list (%d)", result);
    } else if (m_view) {
        m_view->OnRouteAdded();
    }
    return result;
}

// The route may go with it, and so the list is in order before.
void CRoutesCollection::Drop(int32_t index) {
    const std::unique_ptr<TShown> shown = std::move(m_shown[index]);
    m_shown.erase(m_shown.begin() + index);
    CRouteDrawingData* drawing = shown->route.GetDrawing();
    if (drawing && m_view) drawing->RemoveRoute(m_view->GetViewKey());
}

EApiResult CRoutesCollection::RemoveRoute(int32_t index) {
    if (!Z48_ASSERT_AS(Has(index), "0 <= index && index < m_Routes.GetCount()")) return KNotFound;
    Drop(index);
    if (m_view) m_view->OnRouteRemoved();
    return KNoError;
}

void CRoutesCollection::Clear() {
    while (!m_shown.empty()) Drop(GetCount() - 1);
    // Told once for the whole list, even if it was empty.
    if (m_view) m_view->OnRouteRemoved();
}

EApiResult CRoutesCollection::Assign(const IRouteList& other) {
    // Without this test, Clear would empty the source before it is read.
    if (&other == this) return KNoError;
    Clear();
    for (const IRoute& route : other) {
        // Stops at the first failure, and the routes added so far stay.
        if (const EApiResult code = Add(route)) return code;
    }
    return KNoError;
}

EApiResult CRoutesCollection::Get(IRoute& route, int32_t index) const {
    if (!Has(index)) return KNotFound;
    route.Assign(*GetRoute(index));
    return KNoError;
}

}  // namespace z48ApiImpl
