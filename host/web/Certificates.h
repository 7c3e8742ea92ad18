// The certificates of the servers that a desk machine trusts.
#pragma once

// A file in PEM form that the environment names, in place of those of the system. Null when it names none.
const char* GetHostCertificates();
