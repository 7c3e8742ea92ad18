// What the bridge's engine object does for the application's places.
#include "native/JNIEngine.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/LocalStore/LocalStore.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"

void JNIEngine::TakeCardBack() {
    m_isCardGone = false;
    TakeCardBackToLocalStore();
    if (!m_landmarkManager->HasLostStores()) return;
    // The new manager is complete before the old one is destroyed, so for a moment both listen to
    // the stores. Waiting indicator pins and the application's ids go with the old one, and
    // references taken from it are no longer valid.
    m_landmarkManager = std::make_unique<LandmarkManager>(*this);
    *m_wendmarkTable = WendmarkTable();  // a load adds to what is there
    m_wendmarkTable->LoadWendMarkTable();
    if (!m_mapRenderManager->IsAttachedSurface()) return;
    // The new manager's constructor has just shown its stores, so the layer filters have to be
    // applied again.
    for (const auto layer : {MapFilters::ELayer::Wendmarks, MapFilters::ELayer::GreenPins}) {
        m_mapRenderManager->GetFilters().ApplyLayerFilter(layer);
    }
}

void JNIEngine::checkPendingWendmark(bool isForced) {
    if (m_isCardGone || !m_mapRenderManager->IsAttachedSurface()) return;
    WendmarkTable& table = *m_wendmarkTable;
    // isForced skips only this question; a missing card or surface still stops the call.
    if (!isForced && !table.MayHaveChanges()) return;
    BRIDGE_LOG("checkPendingWendmark(): bForce=(%d) bCheckPendingWendmark=(%d)", isForced, table.MayHaveChanges());
    table.ApplyNextChange(
        [&](const TWendmarkChange& change) { return m_landmarkManager->GetWendmarks().Apply(change, table); });
}

void JNIEngine::checkPendingIndicatorPin() {
    if (m_mapRenderManager->IsAttachedSurface()) m_landmarkManager->GetIndicatorPins().AddNextPending();
}

void JNIEngine::notifyStorageIOError(int32_t error) const {
    m_callbacks.Call("notifyStorageIOError", error);
}

void JNIEngine::updateAddress(std::span<const z48Api::TString, 6> fields) const {
    const auto text = [&](size_t i) { return NewJavaString(m_java.GetEnv(), fields[i]); };
    // The temporary strings live until the end of this statement, so their references are good
    // during the call.
    m_callbacks.Call("UpdateAddress", text(0).Get(), text(1).Get(), text(2).Get(), text(3).Get(), text(4).Get(),
                     text(5).Get());
}
