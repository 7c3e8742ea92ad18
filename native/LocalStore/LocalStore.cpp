/*
 * Calls the parts of the local store in a fixed order: closing saves the waiting recent searches
 * before RecentUnInit, and a returned card gets them before search starts anew.
 */
#include "native/LocalStore/LocalStore.h"

#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/LocalStore/Recent/RecentStore.h"
#include "native/LocalStore/SearchUtils.h"

void CloseLocalStore() {
    SearchUtils::ssFinal();
    SearchEngineMgr::ReleaseNearbyIndex();
    SearchEngineMgr::ReleaseNearbySearchService();
    SearchEngineMgr::ReleaseLdbDataFile();
    RecentSaveWaiting();
    RecentUnInit();
}

void TakeCardBackToLocalStore() {
    RecentSaveWaiting();
    SearchUtils::ssFinal();
    SearchUtils::ssInit();
}
