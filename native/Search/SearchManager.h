// Runs the searches that Java asks for and holds their results.
#pragma once

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class SearchManager {
public:
    explicit SearchManager(JNIEngine&) { Z48_UNBUILT(); }

    void resetSearchVariable() { Z48_UNBUILT(); }
};
