// The static methods of the application's class through which it hears of results and events.
//
//     callbacks.Call("SetScreenXY", x, y);
//
// A name that is not in the table, or arguments that don't fit its signature, do not compile.
#pragma once

#include <array>

#include "native/Jni/JavaObjects.h"
#include "native/Jni/JavaSignature.h"

struct TJavaCallback {
    std::string_view name;
    std::string_view signature;
};

inline constexpr TJavaCallback kJavaCallbacks[] = {
    {"updateNavigationInstruction",
     "(DIZLjava/lang/String;Ljava/lang/String;IIDDIDLjava/lang/String;Lcom/kvo/velmor/engine/LaneInfo;)V"},
    {"updateNavigationLandmark", "([I[I[Ljava/lang/String;[D[I)V"},
    {"updateNavigationLandmarkZero", "()V"},
    {"updateNavigationSpeedAlarm", "(ID)V"},
    {"NaviRouteUpdated", "()V"},
    {"NaviDestinationReach", "()V"},
    {"NaviError", "(I)V"},
    {"updateTrafficQueryResult", "(IDD[I[J[Ljava/lang/String;[Ljava/lang/String;)V"},
    {"ShowRoutingResult", "(II)V"},
    {"SetPOIGeoCode", "(DDD)V"},
    {"SetScreenXY", "(II)V"},
    {"GetTelephonyInUse", "()Z"},
    {"SetCommonData", "(Ljava/lang/String;I)V"},
    {"NetworkConnectionStatusUpdate", "(Z)V"},
    {"UpdateAddress",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"},
    {"UpdateTrafficEvent", "(ILjava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"},
    {"animationComplete", "(II)V"},
    {"getLocaleString", "()V"},
    {"sendMapDownloadNotify", "(I[Ljava/lang/String;[Ljava/lang/String;)V"},
    {"sendMapControlNotify", "(IIDDD)V"},
    {"updateAutoZoomLevelChange", "(I)V"},
    {"CancelAnimation", "()Z"},
    {"notifyStorageIOError", "(I)V"},
    {"updatetransformLocation", "(DD)V"},
    {"callbackPOIStreet", "(Landroid/os/Bundle;)V"},
    {"callbackAdmin", "(Landroid/os/Bundle;)V"},
    {"callbackItem", "(Landroid/os/Bundle;)V"},
    {"callbackCategory", "(Ljava/lang/String;II)V"},
    {"callbackNearbyStart", "(I)V"},
    {"callbackNearbyFinal", "()V"},
    {"callbackPOIGroupingSearchStart", "(I)V"},
    {"callbackCategoryGroupStart", "(II)V"},
    {"callbackCategoryGroupFinal", "(I)V"},
    {"callbackPOIGroupingSearchFinal", "()V"},
    {"callbackAdminGroupingSearchStart", "(I)V"},
    {"callbackAdminGroupStart", "(IIILjava/lang/String;)V"},
    {"callbackAdminGroupFinal", "(IIILjava/lang/String;)V"},
    {"callbackAdminGroupingSearchFinal", "()V"},
    {"callbackCategoryEnumStart", "(I)V"},
    {"callbackCategoryEnumFinal", "()V"},
    {"callbackAdminEnumStart", "(I)V"},
    {"callbackAdminEnumFinal", "()V"},
    {"callbackReverseGeoCodeStart", "(I)V"},
    {"callbackReverseGeoCodeFinal", "()V"},
    {"callbackExactAddressSearchStart", "(I)V"},
    {"callbackExactAddressSearchFinal", "()V"},
    {"callbackContinue", "()V"},
    {"callbackStart", "(I)V"},
    {"callbackFinal", "()V"},
    {"postDelay", "(ILandroid/os/Bundle;I)I"},
    {"enableTimerForPeriod", "(J)V"},
    {"callbackSoundPlayingStart", "()V"},
    {"callbackSoundPlayingComplete", "()V"},
    {"callbackStoreOpenCatalogStart", "(Lcom/kvo/velmor/engine/service/DataTask;)V"},
    {"callbackAddBundle", "(Landroid/os/Bundle;Lcom/kvo/velmor/engine/service/DataTask;)V"},
    {"callbackStoreOpenCatalogResult", "(Lcom/kvo/velmor/engine/service/DataTask;)V"},
    {"callbackStoreOpenCatalogFinal", "(Lcom/kvo/velmor/engine/service/DataTask;)V"},
    {"callbackContentStoreUpdateProgress", "(JILcom/kvo/velmor/engine/service/DataTask;)V"},
};

class JavaCallbacks {
public:
    template <class Result, class... Arguments>
    struct TName {
        consteval TName(const char* name) {
            while (kJavaCallbacks[index].name != name) ++index;
            if (!JavaSignature::Fits<Result, Arguments...>(kJavaCallbacks[index].signature))
                JavaSignature::DoesNotFit();
        }
        size_t index = 0;
    };

    explicit JavaCallbacks(const JavaClass& application) : m_application(application) {}

    JNIEnv* GetEnv() const { return m_application.GetEnv(); }

    // Before this, and for those that the application lacks, calls do nothing.
    void LookUp() {
        for (size_t i = 0; i < m_methods.size(); ++i) {
            m_methods[i] = m_application.FindMethod(kJavaCallbacks[i].name.data(), kJavaCallbacks[i].signature.data());
        }
    }

    template <class Result = void, class... Arguments>
    auto Call(std::type_identity_t<TName<Result, Arguments...>> name, Arguments... arguments) const {
        return m_application.Call<Result>(m_methods[name.index], arguments...);
    }

private:
    const JavaClass& m_application;
    std::array<jmethodID, std::size(kJavaCallbacks)> m_methods{};
};
