// The map is drawn flat, with everything narrower from east to west by one factor: the cosine of the latitude at the
// centre of the view, but never less than 0.34.
#pragma once

// For a latitude in degrees. From far above (the altitude is in map units) the factor turns into one for the whole
// world. In steps of 0.05 it stays the same while the view moves a little.
double GetLongitudeScale(double latitude, double altitude = 0, bool inSteps = false);
