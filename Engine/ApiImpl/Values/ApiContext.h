// What every floor may use of the running engine: the error record, the icons and the texts.
//
// They are there from the start of the services manager to its end. While a start goes on in the background they belong
// to the thread that starts.
#pragma once

#include "Engine/ApiImpl/Values/EngineError.h"

namespace z48Api::Icon {
class Service;
}
class CStringResourceManager;

// On the running platform.
void z48CreateApiContext();
void z48DestroyApiContext();
bool z48IsApiContextReady();

// Null until their owners have made them, and set by those.
z48Api::Icon::Service* z48GetIconService();
void z48SetIconService(z48Api::Icon::Service* icons);
CStringResourceManager* z48GetStringResourceManager();
void z48SetStringResourceManager(CStringResourceManager* strings);

z48EngineError& z48GetEngineError();
// For an operation on a file that has just failed: storage full, or an input or output error.
z48Api::EApiResult z48GetLastErrorCode();
