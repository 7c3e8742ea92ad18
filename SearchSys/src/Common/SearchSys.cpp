#include "SearchSys/src/Common/SearchSys.h"

#include "Platform/Log.h"
#include "Platform/Platform.h"
#include "Platform/System.h"
#include "SearchSys/src/Common/3DFile.h"

using z48Platform::ESubsystem;

void CAlgorithmsBuffer::InitBuffer(TBufType type, uint32_t size) {
    constexpr uint32_t kUnit = z48PSystem::GetSectorSize();
    const size_t wanted = type == EBUF_AUX ? size : (size_t(size) + kUnit - 1) / kUnit * kUnit;
    if (GetBuffer(type).size() != wanted) m_buffers.Allocate(type, wanted);
}

CSearchSys::TWorkBuffers::TWorkBuffers() = default;
CSearchSys::TWorkBuffers::~TWorkBuffers() {
    if (references != 0) Z48_LOG(Error, "~C3DFile() Forced delete");
}

bool CSearchSys::Create() {
    CSearchSys* created = new CSearchSys;
    z48Platform::SetSubsystemSlot(ESubsystem::Search, created);
    return created != nullptr;
}

void CSearchSys::Destroy() {
    delete GetInstance();
    z48Platform::SetSubsystemSlot(ESubsystem::Search, nullptr);
}

CSearchSys* CSearchSys::GetInstance() {
    return static_cast<CSearchSys*>(z48Platform::GetSubsystemSlot(ESubsystem::Search));
}
