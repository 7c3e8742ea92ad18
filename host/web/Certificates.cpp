/*
 * Looks the path up in the environment anew at each call.
 */
#include "host/web/Certificates.h"

#include <cstdlib>

const char* GetHostCertificates() {
    return std::getenv("VELMOR_CERTIFICATES");
}
