// Routes and lanes as Java's objects. Whatever fails answers null after a line in the log: Java never gets a part.
#pragma once

#include "Engine/Api/Lane.h"
#include "Engine/Api/Route.h"
#include "native/Jni/JavaObjects.h"
#include "native/Routing/RoutingClasses.h"

namespace NativeRoutingManager {

// An ItineraryData for each instruction of each leg of each route. Without routes there are none.
LocalRef<jobjectArray> NewItinerary(JNIEnv* env, const TRoutingClasses& classes,
                                    const z48Api::IRoutesCollection* routes);
LocalRef<jobject> NewLaneInfo(JNIEnv* env, const z48Api::Lane::IInfo& lanes);

}  // namespace NativeRoutingManager
