// What the operations of the API answer, and what progress listeners are told at the end. The numbers reach the host's
// Java side as they are. Operations that can't answer so throw std::bad_alloc when memory runs out.
#pragma once

#include <cstdint>
#include <new>

namespace z48Api {

enum EApiResult : int32_t {
    KNoError = 0,
    KFailed = -1,  // for a reason that has no code of its own
    KNothingToDo = -2,
    KCancelled = -3,
    KNotSupported = -4,
    KAlreadyExists = -5,  // or is already as wanted
    KIoError = -6,
    KNotAllowed = -7,  // for this object, or not in its present state
    KReadOnly = -8,
    KStorageFull = -9,
    KInUse = -10,  // busy with another request
    KNotFound = -11,
    KOutOfRange = -12,
    KMapClosed = -13,  // the map of a route
    KOutOfMemory = -14,
    KBadArgument = -15,
    KTooManyResults = -16,  // of a search, which delivers those it has
    KNotAttached = -17,     // no drawing surface, no listener, or a place outside the view or the map
    KNotRunning = -18,      // no guidance, no simulation, or a route that is being replaced
    KNoRoute = -19,         // between these places, or they lie in no one map
    KRouteTooLong = -20,    // for the search on the device
    KNotAvailable = -21,    // what the operation needs does not exist, or a server declined
    KNotListening = -22,

    // Of the network
    KNetworkLost = -23,
    KNoConnectivity = -24,
    KOffline = -25,
    KSendFailed = -26,
    KReceiveFailed = -27,
    KCouldNotStart = -28,
    KConnectionTimedOut = -29,
    KHostNotFound = -30,
    KProxyNotFound = -31,
    KNoResume = -32,
    KSessionClosed = -33,  // of the content store
    KPaused = -34,         // what has arrived is kept to go on later

    KUpToDate = -35,
    KResourceMissing = -36,  // a file that the engine needs to start or to draw
    KSearchTimedOut = -37,   // the results found so far are delivered
    KCopyRunning = -38,
};

// For whoever has no code to pass on, so that no text or item is left out unnoticed:
//
//     ThrowIfOutOfMemory(name.Assign(street));
inline void ThrowIfOutOfMemory(EApiResult code) {
    if (code == KOutOfMemory) throw std::bad_alloc();
}

}  // namespace z48Api
