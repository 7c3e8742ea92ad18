// The recent searches of the process, loaded at their first use. They need no running engine, only the storage that the
// last one had. Engine thread only. CSearchRecent tells what the operations do.
#pragma once

#include "native/LocalStore/Recent/SearchRecent.h"

uint32_t AddRecentAddress(_tRecentRecord::_tNameFields texts, int32_t category, double latitude, double longitude);
uint32_t AddRecentPOI(_tRecentRecord::_tNameFields texts, int32_t category, double latitude, double longitude);
uint32_t RecentAddItem(std::u16string name, std::u16string iconPath, uint32_t externalId, int32_t dataSource,
                       eDataSource type);
void RecentDeleteItem(uint32_t externalId, int32_t dataSource, eDataSource type);
void RecentDeleteMultipleByID(std::span<const uint32_t> ids);
bool RecentModifyItem(int32_t index, eDataSource type);
void RecentClearAll();

// Or null. Java may end a record from inside any callback.
const _tRecentRecord* QueryRecentByIndex(int32_t index);
const _tRecentRecord* QueryRecentByID(uint32_t id);

// What a card that was away or full has refused so far.
void RecentSaveWaiting();
// Forgets what is in memory; the next use loads the file again. RecentDumpAll and SignalHandler end with it.
void RecentUnInit();
void RecentDumpAll();
void SignalHandler(int signal);
