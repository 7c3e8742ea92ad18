// Where the scale bar, the frame rate and the compass lie on a view, in the engine's axes.
#pragma once

#include "Engine/Api/MapPreferences.h"

class CRenderer;

class CFeatureLayout {
public:
    // One below the other at the left edge, as large as the screen's resolution asks for.
    void LayOut(CRenderer& renderer);

    // Null for anything but a single feature.
    z48Api::TRect* Find(uint32_t feature);
    z48Api::TRect Get(uint32_t feature) const;

private:
    z48Api::TRect m_scaleBar;
    z48Api::TRect m_frameRate;
    z48Api::TRect m_compass;
};
