#include "native/LocalStore/Places/SearchEngineMgr.h"

#include "native/Log.h"
#include "native/Util.h"

namespace {

std::string GetLdbDataPath() {
    return Util::GetStoragePath(Util::TStoragePathType::Engine, "LdbDataWm.ldb");
}

}  // namespace

LdbDataFile* SearchEngineMgr::GetLdbDataFile() {
    if (m_pLdbDataWm && !m_pLdbDataWm->IsElsewhere()) return m_pLdbDataWm.get();
    m_pLdbDataWm.reset();
    BRIDGE_LOG("SearchEngineMgr::GetLdbDataFile(), create new LdbDataFile instance.");
    const std::string path = GetLdbDataPath();
    if (LdbFile(path).IsMissing()) {
        BRIDGE_LOG("SearchEngineMgr::GetLdbDataFile(), no ldb file exist %s", path.c_str());
        static_cast<void>(LdbDataFile::CreateDefaultFile(path));  // the load tells
    }
    auto file = std::make_unique<LdbDataFile>();
    if (file->LoadFile(path) != ELdbResult::Ok) {
        BRIDGE_LOG("SearchEngineMgr::GetLdbDataFile(), failed to load file %s", path.c_str());
        if (file->IsBroken()) DeleteSearchDb();
        return nullptr;
    }
    m_pLdbDataWm = std::move(file);
    return m_pLdbDataWm.get();
}

bool SearchEngineMgr::ResetSearchDb() {
    BRIDGE_LOG("SearchEngineMgr::ResetSearchDb()");
    DeleteSearchDb();
    m_pLdbDataWm.reset();
    return LdbDataFile::CreateDefaultFile(GetLdbDataPath()) == ELdbResult::Ok && GetLdbDataFile();
}

bool SearchEngineMgr::DeleteSearchDb() {
    BRIDGE_LOG("SearchEngineMgr::DeleteSearchDb()");
    LdbFile(GetLdbDataPath()).DelFile();
    return LdbFile(Util::GetStoragePath(Util::TStoragePathType::Engine, "LdbNeabyWm.idx")).DelFile();
}

void SearchEngineMgr::ReleaseLdbDataFile() {
    BRIDGE_LOG("SearchEngineMgr::ReleaseLdbDataFile()");
    if (m_pLdbDataWm && m_pLdbDataWm->Flush() != ELdbResult::Ok) {
        BRIDGE_LOG("SearchEngineMgr::ReleaseLdbDataFile(), ERROR: failed to flush.");
    }
    m_pLdbDataWm.reset();
}

void SearchEngineMgr::ReleaseNearbyIndex() {
    BRIDGE_LOG("SearchEngineMgr::ReleaseNearbyIndex()");
    m_pNearbySearchWm.reset();
}

void SearchEngineMgr::ReleaseNearbySearchService() {
    BRIDGE_LOG("SearchEngineMgr::ReleaseNearbySearchService()");
    m_pNearbySearchWm.reset();
    m_pLdbIdxNearbyWm.reset();
}
