// What a driver is told at junctions of all shapes. He comes from the south, and the first junction is at 0,0.
#include "Platform/Core/Edition.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/SketchedRoute.h"

namespace {

// Checks the instructions of whole drives on maps that are written as text. A case goes through
// Expect, which builds the map from its sketch, calculates a drive on it and compares what Tell
// gives. In a sketch, semicolons part the links, spaces part the points, and words behind the
// points describe the road. Unless a test names its own places, the drive starts on the first link
// and ends on the second, so their order matters; the other links supply the alternatives at the
// junctions. East is positive x, north is positive y.
struct TJunctionCase {
    const char* what;
    std::string sketch;
    // Instructions in the order of travel, each followed by the place where it applies and parted
    // by semicolons. Empty means that the driver hears nothing.
    const char* told;
};

class Manoeuvres : public PlatformTest {
protected:
    // A sketch that cannot be driven ends this call at once, because ASSERT_TRUE returns from the
    // helper; the test itself goes on behind the call. A wrong instruction lets the remaining
    // cases run. The name of the case is printed with both, as the line number is the same for
    // all.
    void Expect(std::initializer_list<TJunctionCase> cases) {
        for (const TJunctionCase& test : cases) {
            SketchedRoute route(test.sketch);
            ASSERT_TRUE(route.Drive()) << test.what;
            EXPECT_EQ(route.Tell(), test.told) << test.what;
        }
    }
};

// Brings the driver north into 0,0. It ends with a separator, so the link that is appended next
// becomes the second one, which is the destination.
const std::string kFromSouth = "0,-200 0,0; ";

// The wording follows the change of heading, but also the other roads on the same side. Alone on
// its side, a road at 130 degrees is still a plain right and one at 140 is sharp. The road to
// 185,-75 lies at only 112 degrees and is sharp all the same, because the road to 185,75 goes
// right before it at 68. Likewise a left at 53 degrees becomes half left when another road goes
// left at 96. The order of a link's points does not matter unless it is one-way.
TEST_F(Manoeuvres, FollowTheAngle) {
    Expect({
        {"across", kFromSouth + "0,0 0,200; 0,0 200,0; 0,0 -200,0", ""},
        {"right", kFromSouth + "0,0 200,0; 0,0 0,200; 0,0 -200,0", "Turn right 0,0"},
        {"left, against the points of both", "0,0 0,-200; -200,0 0,0; 0,0 0,200", "Turn left 0,0"},
        {"130 degrees", kFromSouth + "0,0 153,-129; 0,0 0,200", "Turn right 0,0"},
        {"140 degrees", kFromSouth + "0,0 129,-153; 0,0 0,200", "Turn sharp right 0,0"},
        {"165 degrees are no U-turn", kFromSouth + "0,0 -52,-193; 0,0 0,200", "Turn sharp left 0,0"},
        {"a further road on the left", kFromSouth + "0,0 -160,120; 0,0 -200,-20; 0,0 0,200", "Bear left 0,0"},
        {"a road before it on the right", kFromSouth + "0,0 185,-75; 0,0 185,75; 0,0 0,200", "Turn sharp right 0,0"},
        {"the only way of a one-way road", kFromSouth + "0,0 200,0 oneway; -200,0 0,0 oneway", "Turn right 0,0"},
    });
}

// Silence is right where the driver has no real choice. Footpaths and tracks do not count as a
// choice for a car, unless the route itself takes a track. Directions are taken near the junction:
// the road that starts towards 0,12 and ends far south at 40,-100 counts as straight on. A very
// short link must not give the direction either, as the one to 2,1 points 63 degrees to the right
// although the road goes on north.
TEST_F(Manoeuvres, ABendIsNoTurn) {
    Expect({
        {"a corner between two links", kFromSouth + "0,0 200,0", ""},
        {"with a footpath", kFromSouth + "0,0 200,0; 0,0 0,200 path", ""},
        {"with a track", kFromSouth + "0,0 200,0; 0,0 0,200 track", ""},
        {"but onto one track of two it is a turn", kFromSouth + "0,0 200,0 track; 0,0 0,200 track", "Turn right 0,0"},
        {"the main road bends past a street", "0,-200 0,0 main; 0,0 140,140 main; 0,0 -190,60", ""},
        {"a curve behind the junction", kFromSouth + "0,0 0,12 10,25 30,25 40,10 40,-100; 0,0 -200,0", ""},
        {"a curve before it", "-40,-10 -40,-20 -30,-35 -10,-35 0,-15 0,0; 0,0 0,200; 0,0 200,0", ""},
        {"a link of two metres", kFromSouth + "2,1 2,200; 0,0 2,1; 2,1 -200,0", ""},
        {"a road that ends after a curve", "60,-60 0,-12 0,0; 0,0 -150,110; 0,0 150,130", "Turn left 0,0"},
        {"but a turn is, when the road swings back", "0,-200 0,0 main; 0,0 -10,0 -15,200; 0,200 0,0 main oneway",
         "Turn left 0,0"},
    });
}

// A fork needs two branches that both lead roughly ahead and that the driver may take, so one-way
// roads that join and private drives make none. Branches at 17 degrees to either side are told
// with keep; a branch at 39 degrees beside one that runs almost straight is told with bear. On a
// main road the street that leaves it is passed in silence when the main road is clearly the
// straighter one, 6 against 22 degrees, but not when both swing out alike, 15 against 16.
TEST_F(Manoeuvres, TellForks) {
    Expect({
        {"left branch", kFromSouth + "0,0 -60,200; 0,0 60,200", "Keep left 0,0"},
        {"right branch, though it is straight", kFromSouth + "0,0 0,200; 0,0 -70,200", "Keep right 0,0"},
        {"middle branch", kFromSouth + "0,0 0,200; 0,0 -100,200; 0,0 100,200", "Continue 0,0"},
        {"clearly to the side", kFromSouth + "0,0 130,160; 0,0 10,200", "Bear right 0,0"},
        {"the other branch curves away", kFromSouth + "0,0 -70,200; 0,0 0,12 -15,25 -100,25", "Keep left 0,0"},
        {"a one-way road joins", kFromSouth + "0,0 -60,200; 60,200 0,0 oneway", ""},
        {"a private drive", kFromSouth + "0,0 -60,200; 0,0 60,200 private", ""},
        {"a street leaves the main road", "0,-200 0,0 main; 0,0 20,200 main; 0,0 -80,200", ""},
        {"a street leaves it in the middle", "0,-200 0,0 main; 0,0 52,194 main; 0,0 -55,192", "Keep right 0,0"},
        {"the route leaves it", "0,-200 0,0 main; 0,0 60,200; 0,0 0,200 main", "Keep right 0,0"},
        {"for a motorway", "0,-200 0,0 main supplier=2; 0,0 60,200 motorway ramp; 0,0 0,200 main", "Keep right 0,0"},
        {"the main road turns away", "0,-200 0,0 main; 0,0 0,200; 0,0 200,30 main", "Continue 0,0"},
    });
}

TEST_F(Manoeuvres, TellExits) {
    // Both pieces end with a separator and the ramps do not, so that a ramp can take further words
    // such as an exit number before the next link. Whichever piece follows the motorway is the
    // destination: onward passes the exit, a ramp takes it.
    const std::string motorway = "0,-300 0,0 motorway divided; ", onward = "0,0 0,400 motorway divided; ";
    const std::string right = "0,0 30,200 80,300 motorway ramp", left = "0,0 -30,200 -80,300 motorway ramp";
    // An exit is told as such only on the outer side of the traffic. The same left ramp is a mere
    // fork in right-hand traffic, even with a number, and an exit in left-hand traffic. A ramp
    // that soon swings round to 90 degrees is told as a turn, whatever its road class says.
    Expect({
        {"passed", motorway + onward + right, ""},
        {"without a sign", motorway + right + "; " + onward, "Take the exit on the right 0,0"},
        {"with its number", motorway + right + " exit=12; " + onward, "Take exit 12 0,0"},
        {"on the side of the oncoming traffic", motorway + left + " exit=12; " + onward, "Keep left 0,0"},
        {"in left-hand traffic", motorway + left + " left-hand; " + onward, "Take the exit on the left 0,0"},
        {"a star is no number", motorway + right + " exit=* supplier=3; " + onward, "Take the exit on the right 0,0"},
        {"joining is none", "-50,-200 0,0 motorway ramp; " + onward + motorway, ""},
        {"a ramp that curves away is a turn", "0,-200 0,0 main; 0,0 15,40 60,55 200,0 local ramp; 0,0 0,300 main",
         "Turn right 0,0"},
    });

    const std::string mainRoad = "0,-300 0,0 main divided; 0,0 30,200 main ramp; 0,0 0,400 main divided";
    Expect({{"of a divided road", mainRoad, "Take the exit on the right 0,0"}});
    // The same sketch is driven before and after the switch, so the edition alone makes the
    // difference between an exit and a fork. The switch acts on the platform and not on one route,
    // therefore the check for the other editions has to come first.
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Kvo));
    Expect({{"which one edition does not know", mainRoad, "Keep right 0,0"}});
}

TEST_F(Manoeuvres, CountTheExitsOfRoundabouts) {
    // Four one-way quarters, counterclockwise from the entry at 0,0 by way of 20,20 in the east,
    // 0,40 in the north and -20,20 in the west. The string has a separator at both ends, so the
    // destination road can be put before it and the other roads behind it.
    const std::string ring =
        "; 0,0 14,6 20,20 ring; 20,20 14,34 0,40 ring; 0,40 -14,34 -20,20 ring; -20,20 -14,6 0,0 ring; ";
    // The mirror image for left-hand traffic, in which the west is reached first. The exit in the
    // east is therefore the third here, while it is the first in the other ring.
    const std::string clockwise =
        "; 0,0 -14,6 -20,20 ring; -20,20 -14,34 0,40 ring; 0,40 14,34 20,20 ring; 20,20 14,6 0,0 ring; ";
    const std::string east = "20,20 200,20", north = "0,40 0,200", west = "-20,20 -200,20";
    // What counts is the number of places where one can leave, not the number of roads. Two roads
    // that leave at 20,20 are one exit, so the north behind them is the second. One-way roads that
    // only come in, footpaths for a car and roads to the inside are left out. When the route
    // leaves by a private road, which has no number, the driver is only told to enter. A route
    // that ends within the ring never leaves it and gets a plain turn.
    Expect({
        {"first", kFromSouth + east + ring + north,
         "At the roundabout take the first exit 0,0; Leave the roundabout 20,20"},
        {"third", kFromSouth + west + ring + north + "; " + east,
         "At the roundabout take the third exit 0,0; Leave the roundabout -20,20"},
        {"no entries, footpaths or roads to the inside",
         kFromSouth + west + ring + "200,20 20,20 oneway; " + north + " path; 0,40 0,15",
         "At the roundabout take the first exit 0,0; Leave the roundabout -20,20"},
        {"one at a junction", kFromSouth + north + ring + east + "; 20,20 200,90",
         "At the roundabout take the second exit 0,0; Leave the roundabout 0,40"},
        {"two roads at a later exit", kFromSouth + north + ring + east + "; 0,40 80,200",
         "At the roundabout take the second exit 0,0; Leave the roundabout 0,40"},
        {"left-hand traffic", kFromSouth + east + clockwise + north + "; " + west + " left-hand",
         "At the roundabout take the third exit 0,0; Leave the roundabout 20,20"},
        {"on foot against the traffic",
         kFromSouth + "0,40 -50,200 walking" + ring + "-20,20 -200,20; 20,20 20,300 path",
         "At the roundabout take the second exit 0,0; Leave the roundabout 0,40"},
        {"a private road is not counted", kFromSouth + north + " private" + ring + east,
         "Enter the roundabout 0,0; Leave the roundabout 0,40"},
        {"two roads at the first exit", kFromSouth + "20,20 200,-40" + ring + "20,20 200,90", "Turn right 20,20"},
        {"a destination in the ring",
         kFromSouth + "0,40 -14,34 -20,20 ring; 0,0 14,6 20,20 ring; 20,20 14,34 0,40 ring; -20,20 -14,6 0,0 ring; " +
             east,
         "Turn right 0,0"},
    });

    // Twelve roads leave a large ring.
    const auto getPlace = [](int32_t step, double radius) {
        // Step 0 is the entry at 0,0, and each step goes 0.45 radians counterclockwise about the
        // centre 0,100. Thirteen steps of this size make 5.85 radians, a little less than a full
        // circle, so the places do not overlap and the last link of the ring is somewhat longer
        // than the others.
        return std::to_string(radius * std::sin(step * 0.45)) + "," +
               std::to_string(100 - radius * std::cos(step * 0.45));
    };
    std::string sketch = kFromSouth;
    // Runs backwards because the first road that is appended becomes the destination, and that has
    // to be the twelfth. Step 0 gets no road, as the driver comes in there.
    for (int32_t step = 12; step > 0; --step) sketch += getPlace(step, 100) + " " + getPlace(step, 200) + "; ";
    // The remainder closes the ring: the link that starts at step 12 ends at step 0.
    for (int32_t step = 0; step <= 12; ++step)
        sketch += getPlace(step, 100) + " " + getPlace((step + 1) % 13, 100) + " ring;";
    SketchedRoute route(sketch);
    ASSERT_TRUE(route.Drive());
    // Segment 0 is the start, so the roundabout is segment 1. The first exits have words of their
    // own, as the cases above show; this one needs the number in the text.
    EXPECT_EQ(Narrow(route->GetPathSegments()[1].text), "At the roundabout take the 12th exit");
    EXPECT_EQ(route->GetPathSegments()[1].exitNumber, 12);
}

TEST_F(Manoeuvres, CombineCloseTurns) {
    const auto jog = [](const std::string& x) {
        // The drive goes sideways along the cross street to x and then north again. The roads to
        // 200,0 and -200,0 are needed to make junctions of both corners. Without them there would
        // be one way on, and a corner of that kind is not told.
        return kFromSouth + x + ",0 " + x + ",200; 0,0 " + x + ",0; 0,0 200,0; " + x + ",0 -200,0";
    };
    // Two turns are told in one breath only if they are close and cannot be mistaken. 20 metres
    // are close enough and 40 are not. At 25 metres a road between them on the side of the second
    // turn keeps them apart, since the driver could take it for the one that is meant. Two lefts
    // across the gap of 15 metres between two carriageways are one U-turn.
    Expect({
        {"20 metres", jog("-20"), "Turn left, then right 0,0"},
        {"40 metres", jog("-40"), "Turn left 0,0; Turn right -40,0"},
        {"a road between on that side",
         kFromSouth + "-25,0 -25,200; 0,0 -10,0; -10,0 -25,0; -10,0 -10,100; 0,0 200,0; -25,0 -200,0",
         "Turn left 0,0; Turn right -25,0"},
        {"through the gap of a divided road",
         "0,-200 0,0 divided; -15,0 -15,-200 divided; 0,0 -15,0; 0,0 0,200 divided; -15,200 -15,0 divided",
         "Make a U-turn 0,0"},
    });
}

TEST_F(Manoeuvres, MakeOneTurnOfAComplexJunction) {
    // Two divided roads cross. The arm of the destination comes first, the others follow it.
    const auto crossing = [](const std::string& arm, const std::string& inner, const std::string& y = "15") {
        // Each arm consists of two one-way carriageways 15 metres apart in x and Y in y, drawn in
        // the direction of travel. Only four of the eight lead out of the junction, and just these
        // can be the arm of the destination.
        std::string sketch = "0,-200 0,0 divided; " + arm + " divided";
        for (const char* road : {"0,0 200,0", "0,Y 0,200", "200,Y 0,Y", "-15,Y -200,Y", "-15,200 -15,Y", "-200,0 -15,0",
                                 "-15,0 -15,-200"}) {
            // Compares text with text, so the arm has to be written exactly as in the list, with
            // its Y. Otherwise the same road would be drawn twice.
            if (road != arm) sketch += std::string("; ") + road + " divided";
        }
        // The square in the middle, one-way and counterclockwise. A left turn runs along two of
        // its sides and a U-turn along three, which is why a corner of its own must not become an
        // instruction.
        for (const char* road : {"0,0 0,Y", "0,Y -15,Y", "-15,Y -15,0", "-15,0 0,0"})
            sketch += std::string("; ") + road + " divided " + inner;
        // The width is filled in last, since the comparison of the arms needs the Y still in
        // place. The value itself must not contain a Y, or the loop would not end.
        for (size_t at; (at = sketch.find('Y')) != sketch.npos;) sketch.replace(at, 1, y);
        return sketch;
    };
    // The whole square counts as one junction, so the left turn is told at 0,0 where the driver
    // enters it and not at 0,15 where he steers left. This does not depend on the map marking the
    // inner links. With a width of 45 metres it is no longer one junction, and the turn is told at
    // its own corner, 0,45.
    Expect({
        {"straight", crossing("0,Y 0,200", "inner"), ""},
        {"right", crossing("0,0 200,0", "inner"), "Turn right 0,0"},
        {"left, told at the entry", crossing("-15,Y -200,Y", "inner"), "Turn left 0,0"},
        {"also where the map marks no inner links", crossing("-15,Y -200,Y", ""), "Turn left 0,0"},
        {"back", crossing("-15,0 -15,-200", "inner"), "Make a U-turn 0,0"},
        {"too wide for one junction", crossing("-15,Y -200,Y", "inner", "45"), "Turn left 0,45"},
        {"a lane cuts the corner",
         kFromSouth + "40,60 240,60; 0,0 8,30 20,48 40,60 connector oneway; 0,0 0,60; 0,60 40,60; 0,60 0,200",
         "Turn right 0,0"},
    });
}

TEST_F(Manoeuvres, TellTheStepsOfAComplexJunctionThatMatter) {
    // Small steps to the side are silent where nothing can go wrong, and are told where a wrong
    // road is near. Two roads leave for 200,-40 at 101 and 105 degrees, so the turn is told at
    // 10,10, where the second one leaves, and not at 0,0, where the driver would take the first.
    // The expected places are rounded to steps of five metres: the corner at -7,12 appears as
    // -5,10.
    Expect({
        {"a fork behind a few steps to the side", kFromSouth + "-15,0 -15,200; 0,0 -15,0 inner; -15,0 -200,0",
         "Turn right -15,0"},
        {"across a divided road, and on a few steps to the side",
         kFromSouth + "10,15 10,200; 0,0 10,15 divided; -200,0 0,0 divided; 0,0 200,0 divided; 200,15 10,15 divided; " +
             "10,15 -200,15 divided",
         ""},
        {"but not over one that only comes in, and half left at the fork behind it",
         kFromSouth + "10,15 10,200; 0,0 10,15 divided; -200,0 0,0 divided; 10,15 150,160", "Bear left 10,15"},
        {"the second of two roads that go alike",
         kFromSouth + "10,10 200,-40; 0,0 10,10 inner; 0,0 200,-40; 10,10 10,200", "Turn right 10,10"},
        {"half left, and a little further, past a street that goes between",
         kFromSouth + "-7,12 -200,64; 0,0 -7,12 inner; 0,0 -173,100 oneway; -7,12 -180,-88",
         "Bear left 0,0; Bear left -5,10"},
        {"half right, and a little further, past a road to the right",
         kFromSouth + "12,23 209,58; 0,0 12,23 inner; 0,0 193,52 divided; 0,0 -52,193; 12,23 -88,196",
         "Bear right 0,0"},
        {"over the far corner of a square",
         kFromSouth + "10,10 10,200; 0,0 10,0 inner; 10,0 10,10 inner; 10,10 0,10 inner; 0,10 0,0 inner; " +
             "0,10 -200,10; 10,0 200,0",
         "Turn right, then left 0,0"},
        {"a few steps to a ferry", kFromSouth + "400,0 600,0; 15,0 400,0 ferry; 0,0 15,0 inner; 0,0 0,200",
         "Turn right 0,0; Take the ferry 15,0; Continue 400,0"},
        {"the second of two close turns crosses a road",
         kFromSouth + "-20,15 -20,200; 0,0 -20,0; -20,0 -20,15 inner; 0,0 200,0; -20,0 -200,0; -20,15 -200,15",
         "Turn left, then right 0,0"},
    });
}

// Each rule of complex junctions that no other drive shows decides one of these.
TEST_F(Manoeuvres, DecideWhatIsRare) {
    // Many cases differ from one above by a single property, and that property is what they guard.
    // The two roads to 200,-40 come back here with the first one open only towards the driver; it
    // cannot be taken by mistake, so the turn is told at 0,0 again. A way back over 35 metres
    // gives two left turns, where 15 metres gave a U-turn. Whoever changes a rule should look for
    // the sibling of a case that flips before changing what it expects.
    Expect({
        {"back to the right, past a street to the right",
         kFromSouth + "20,35 120,-115; 0,0 15,15 20,35 inner; 0,0 200,0 divided; 20,35 120,185", "Turn right 0,0"},
        {"right, behind a carriageway that comes from ahead",
         kFromSouth + "5,15 205,15; 0,0 5,15 divided; 5,15 -195,-85; 0,200 0,0 divided", "Turn right 5,15"},
        {"half right, over two lanes in a row",
         kFromSouth + "-15,25 85,125; 0,0 10,0 15,15 connector; 15,15 0,30; 0,30 -15,25 connector; 0,30 200,130 "
                      "divided; -115,225 -15,25",
         "Bear right 0,30"},
        {"into a pedestrian street, past a footpath", kFromSouth + "0,0 200,0 mall; 0,0 0,200 path", ""},
        {"the second of two streets, and the only way there",
         kFromSouth + "-10,15 -200,15; 0,0 -10,15 inner; 0,0 -200,0", "Bear left 0,0"},
        {"right, with a step to the left first",
         kFromSouth + "-10,15 200,15; 0,0 -10,15 inner; 0,0 -15,0 inner; -15,0 -200,0; -10,15 -10,200",
         "Turn right 0,0"},
        {"a fork behind a link that curves", kFromSouth + "20,10 200,30; 0,0 20,10 inner; 20,10 150,150",
         "Keep right 20,10"},
        {"a few steps to the side, beside a divided road",
         kFromSouth + "10,0 10,200; 0,0 10,0 inner; 0,0 150,100 divided", "Turn right 0,0"},
        {"a lane that forks", kFromSouth + "0,15 50,205; 0,0 0,15 connector; 0,15 100,185", "Keep left 0,0"},
        {"a long lane that forks",
         kFromSouth + "-250,100 -50,0; 0,0 -50,0 connector; -50,0 -90,0 connector; -90,0 -90,-200; -90,0 110,-100",
         "Keep right -50,0"},
        {"a lane to the right that swings back", kFromSouth + "40,20 40,220; 0,0 40,20 connector; -200,0 0,0",
         "Turn right 0,0"},
        {"a lane that leads straight on", kFromSouth + "10,10 10,200; 0,0 10,10 connector; 10,10 150,150", ""},
        {"half right, behind a street to the right",
         kFromSouth + "0,15 150,105; 0,0 0,15 inner; 0,15 -200,15; 0,0 200,0", "Turn right 0,15"},
        {"half right, beside a street to the right",
         kFromSouth + "10,10 190,100; 0,0 10,10 inner; 0,0 200,0; 10,10 200,10", "Bear right 0,0"},
        {"half left, beside a street to the left",
         kFromSouth + "0,25 -200,125; 0,0 0,25 inner; 0,0 100,200; 0,0 -200,0; 0,25 100,-175", "Bear left 0,0"},
        {"right, behind a street out of which others come",
         kFromSouth + "10,10 200,-40; 0,0 10,10 inner; 200,-40 0,0 oneway; 10,10 10,200; 0,0 -200,0", "Bear right 0,0"},
        {"right twice, the second time past a street",
         kFromSouth + "15,5 165,-95; 0,0 10,0 inner; 10,0 15,5 inner; 10,0 160,-100; 15,5 -185,5",
         "Turn right 0,0; Turn right 15,5"},
        {"left behind a link of three metres",
         kFromSouth + "-7,16 -200,16; 0,0 3,1 inner; 3,1 -7,16; 3,1 103,200; 0,0 -100,0", "Turn left 5,0"},
        {"left, and left again",
         kFromSouth + "-40,-15 -40,-200; 0,0 -30,0 inner; -30,0 -40,-15 inner; 0,0 -200,0; -40,-15 60,-165",
         "Turn left 0,0; Bear left -40,-15"},
        {"back, past a street that goes sharp left",
         kFromSouth + "-15,0 -15,-200 divided; 0,0 -15,0 inner; 0,0 -100,-173; -15,0 -200,0", "Make a U-turn 0,0"},
        {"back, too far away for one turn",
         kFromSouth + "-35,0 -35,-200; 0,60 0,260; -35,260 -35,60; 0,0 0,60 inner; 0,60 -35,60 inner; -35,60 -35,0",
         "Turn left 0,60; Turn left -35,60"},
        {"half left, behind a divided road",
         kFromSouth + "0,15 -140,165; 0,0 190,40 divided; 0,15 0,215; 0,0 0,15 divided", "Bear left 0,15"},
        {"half right, over a divided road",
         kFromSouth + "0,35 160,155; 0,5 0,35 divided; 0,5 -200,15 divided; -20,-195 0,5; 100,205 0,35",
         "Turn right 0,5"},
        {"left, where only the second link is marked",
         kFromSouth + "-10,15 -200,15; 0,0 0,15 divided; 0,15 -10,15 inner; 0,0 200,0 divided; 0,15 0,200",
         "Turn left 0,15"},
        {"left at a small square of one-way streets",
         kFromSouth +
             "-10,0 -10,-200; -10,10 -200,10; 0,0 0,10 divided; 0,10 -10,10 divided; -10,10 -10,0; -10,0 0,0 divided",
         "Turn left -10,10"},
        {"on foot over a divided road",
         kFromSouth + "0,15 200,15 walking; 0,0 0,15 divided; -200,0 0,0 divided; 0,15 -35,15", "Turn right 0,15"},
        {"a roundabout behind a few steps",
         kFromSouth + "-20,-10 -20,-210; 0,0 -5,5 inner; -5,5 -20,-10 ring; 0,0 -100,200",
         "Turn left 0,0; At the roundabout take the first exit -5,5; Leave the roundabout -20,-10"},
        {"a long carriageway", "0,-200 0,0 main; 0,160 -150,260; 0,0 0,160 divided; 0,0 200,0", "Continue 0,0"},
        {"a divided road that forks, behind a street that goes on",
         "0,-200 0,0 divided; 0,35 130,190 divided; 0,0 0,35 inner; 0,35 -150,100; 0,0 0,200", "Bear right 0,0"},
    });
}

// After a wrong turn, the new way does not meet the route on one of these.
TEST_F(Manoeuvres, MarkTheLinksWithin) {
    const struct {
        const char* what;
        std::string sketch;
        const char* inside;  // in the order of travel
    } cases[] = {
        {"straight on", kFromSouth + "0,15 0,200; 0,0 0,15 inner; 0,0 200,0; 0,15 -200,15", "---"},
        {"a turn over two corners",
         kFromSouth + "-15,15 -200,15; 0,0 0,15 inner; 0,15 -15,15 inner; 0,0 200,0; 0,15 0,200; -15,15 -15,200",
         "-x--"},
        {"a few steps to the side",
         kFromSouth + "-10,100 -10,300; 0,0 -10,19 inner; -10,19 -10,100; 0,0 200,0; -10,19 200,19; -10,100 200,100",
         "-x--"},
    };
    for (const auto& each : cases) {
        SketchedRoute route(each.sketch);
        ASSERT_TRUE(route.Drive()) << each.what;
        std::string inside;
        for (const TLinkPathData& link : route->GetPathLinks()) {
            // The path holds its links from the destination back to the start, so each one is put
            // in front to get the order of travel.
            inside.insert(0, link.flags & TLinkPathData::InsideManoeuvre ? "x" : "-");
        }
        EXPECT_EQ(inside, each.inside) << each.what;
    }
}

TEST_F(Manoeuvres, PutOffOnlyWhatGoesOnToTheSameSide) {
    // The first step goes 55 degrees to the right, but from its end the route runs off 84 degrees
    // to the left of north. The right turn thus cannot be left to a later instruction on the same
    // side and has to be told. Where both are drawn for one turn, only the final direction counts.
    const std::string jog = kFromSouth + "20,14 -180,34; 0,0 20,14 inner; 0,0 30,-150; 20,14 180,126";
    Expect({
        {"right, then further left", jog, "Turn right, then left 0,0"},
        {"which one maker draws for one turn", jog + " supplier=13", "Turn left 0,0"},
    });
}

TEST_F(Manoeuvres, KeepATurnThatWasPutOffUpToTheDestination) {
    // The lane leads to a right turn that is told as one in the complete drive. Cut off where the
    // lane ends, the route never reaches the road to the right, yet the driver still has to leave
    // the straight road at 0,0. What is told then is the fork that the lane makes there, about 15
    // degrees to the right.
    SketchedRoute route(kFromSouth + "40,60 240,60 oneway; 0,0 8,30 20,48 40,60 connector oneway; 0,0 0,200");
    ASSERT_TRUE(route.Drive({{0, -100}, {100, 60}}));
    route.ShortenToLinkStart();
    EXPECT_EQ(route.Tell(), "Keep right 0,0");
}

TEST_F(Manoeuvres, TellFerriesOnce) {
    SketchedRoute route(kFromSouth + "0,400 0,500; 0,0 0,200 ferry; 0,200 0,400 ferry");
    ASSERT_TRUE(route.Drive());
    // Two ferry links in a row are one crossing, so there is no word at 0,200. Where the land
    // begins again, the driver is told to go on.
    EXPECT_EQ(route.Tell(), "Take the ferry 0,0; Continue 0,400");
    // Between 15 and 30 minutes for 400 metres: the time contains a wait for the boat and not only
    // the crossing.
    EXPECT_GT(route->GetPathSegments()[1].time, 900u);
    EXPECT_LT(route->GetPathSegments()[1].time, 1800u);

    // Who only goes to the pier does not wait for the boat.
    ASSERT_TRUE(route.Drive({{0, -100}, {0, 100}}));
    // The drive now ends where the ferry link begins, so neither the crossing nor its wait may be
    // left in the total.
    route.ShortenToLinkStart();
    EXPECT_EQ(route.Tell(), "");
    EXPECT_LT(route->GetPathSegments().back().timeFromStart, 100u);
}

TEST_F(Manoeuvres, TellPedestriansNewNames) {
    // The street runs straight north without side roads, so a car hears nothing. On foot a new
    // name is told, but the stretch without a name from 0,0 to 0,100 is no change, and neither is
    // the return of Seeweg behind it. Only Rebgasse at 0,200 is new.
    const std::string street = "0,-200 0,0 name=Seeweg; 0,200 0,300 name=Rebgasse; 0,0 0,100; 0,100 0,200 name=Seeweg";
    Expect({{"by car", street, ""}, {"on foot", street + " walking", "Continue 0,200"}});
}

}  // namespace
