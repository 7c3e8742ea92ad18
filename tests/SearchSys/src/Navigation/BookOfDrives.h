// The book of drives: for each of some short trips what the driver hears and sees, as one reads a story.
//
//     # The second of two streets on the right
//
//         roads   0,-900 0,0; 0,0 0,50; 0,50 0,300
//         roads   0,0 200,0; 0,50 200,50
//         to      150,50
//         follow  50 km/h 0,-700 150,50
//
//       737 m  sees [Turn right, then You have arrived]
//       737 m  hears "The route is ready."
//       ...
//
// The indented lines tell what he does, in metres eastward and northward. The others tell what comes of it, each with
// the way to the next turn where there is a route; those are written by the engine.
//
//     roads    a sketch, as SketchedRoute has it, in as many lines as it takes; without one he is in the sample town
//     to       the stops and the destination
//     drive    straight from place to place, with a fix each second. He begins where the line before has left him
//     follow   the same along the roads that lead there
//     walk     as drive, on foot
//     tunnel   as drive, without a signal
//     wait     that many seconds where he is
#pragma once

#include <string>
#include <vector>

struct TBookedDrive {
    std::string title;
    std::vector<std::string> does;
    std::string story;
};

// The lines before the first drive are its preface.
struct TBookOfDrives {
    std::string preface;
    std::vector<TBookedDrive> drives;
};

TBookOfDrives ReadBookOfDrives(const std::string& text);
std::string WriteBookOfDrives(const TBookOfDrives& book);

// What the driver hears and sees.
std::string TellDrive(const std::vector<std::string>& does);
