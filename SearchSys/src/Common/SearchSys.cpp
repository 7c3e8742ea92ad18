/*
 * Manages the one search object, which lives in a slot of the platform and owns the shared route.
 * Create has to run before GetInstance can find it, and Destroy deletes it and empties the slot.
 */
#include "SearchSys/src/Common/SearchSys.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/StoredRoute.h"

using z48Platform::ESubsystem;

void CAlgorithmsBuffer::InitBuffer(TBufType type, uint32_t size) {
    constexpr uint32_t kUnit = z48PSystem::GetSectorSize();
    // Rounds up to whole sectors, except for EBUF_AUX: with sectors of 512 bytes, 1000 becomes
    // 1024. The sum is done in size_t so that it does not wrap at 32 bits where size_t is wider.
    const size_t wanted = type == EBUF_AUX ? size : (size_t(size) + kUnit - 1) / kUnit * kUnit;
    // A buffer that already has the size is kept, with its contents.
    if (GetBuffer(type).size() != wanted) m_buffers.Allocate(type, wanted);
}

CSearchSys::TWorkBuffers::TWorkBuffers() = default;
CSearchSys::TWorkBuffers::~TWorkBuffers() {
    if (references != 0) Z48_LOG(Error, "~C3DFile() Forced delete");
}

CSearchSys::CSearchSys() : m_route(new TStoredRoute) {}
CSearchSys::~CSearchSys() = default;

void CSearchSys::Create() {
    z48Platform::SetSubsystemSlot(ESubsystem::Search, new CSearchSys);
}

void CSearchSys::Destroy() {
    delete GetInstance();
    z48Platform::SetSubsystemSlot(ESubsystem::Search, nullptr);
}

void CSearchSys::ResetSharedRoute() {
    *m_route = TStoredRoute();
}

CSearchSys* CSearchSys::GetInstance() {
    return static_cast<CSearchSys*>(z48Platform::GetSubsystemSlot(ESubsystem::Search));
}
