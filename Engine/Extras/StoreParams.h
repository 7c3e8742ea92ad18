// What every request to the engine maker's services tells of the device and the engine.
//
// A request is a verb and its parameters, each of which is a blank, a key, '=' and a value. Texts travel as hexadecimal
// digits (BytesToHexString), so no text of the user can add a parameter.
#pragma once

#include "Platform/Text/DString.h"

class IOnlineEngine;

void AppendCommonParams(const IOnlineEngine& engine, z48PAString& request);
// " av_map_ver=", with which every request to the store ends.
void AppendMapVersions(const IOnlineEngine& engine, z48PAString& request);

// A number of the host that is sent with the common parameters; 0 is not sent. It lasts as long as the process.
void SetCustomStoreValue(int32_t value);
