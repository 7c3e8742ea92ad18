// The book of drives: for each of some short trips what the driver hears and sees, as one reads a story.
//
//     # The second street on the left
//
//         roads   0,-900 0,0; 0,0 0,400; 0,0 -200,0; 0,60 -200,60
//         to      -150,60
//         drive   50 km/h 0,-400 0,60 -150,60
//
//     In 400 m "Turn left"; hears "The route is ready."
//     ...
//
// The indented lines tell what he does, the others what comes of it; those are written by the engine. Places are metres
// eastward and northward.
//
//     roads    a sketch, as SketchedRoute has it; without one the drive is in the sample town
//     to       the stops and the destination
//     drive    straight from place to place, with a fix each second; also "follow", along the roads that lead there
//     walk     the same on foot; "tunnel": the same without a signal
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
