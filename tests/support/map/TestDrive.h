// A drive along a calculated route, as the receiver of a phone tells of it: a noisy fix each second.
//
//     route.Calculate({a, b});
//     TestDrive drive(route);
//     while (const std::optional<TestDrive::Moment> now = drive.Next()) { ... }
#pragma once

#include <random>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "tests/support/map/TestRoute.h"

struct DriveNoise {
    double metres = 5;          // standard deviation of each axis
    double persistence = 0;     // from one second to the next, up to 1
    double outlierMetres = 60;  // of one fix a minute
    double degrees = 3;         // of the course
};

class TestDrive {
public:
    explicit TestDrive(const TestRoute& route, const DriveNoise& noise = {}, uint32_t seed = 1);

    // What is true.
    struct Moment {
        vec2d place;  // absolute map units
        int32_t link = -1;
        double metres = 0;  // from the start
        double speed = 0;   // metres per second
        double course = 0;  // degrees
    };
    // A second later; none behind the end.
    std::optional<Moment> Next();
    // As the receiver tells it, at the present time of the clock.
    Z48::TAdvancedLocation MakeFix(const Moment& moment);
    // Whether the drive touches the link within so many metres.
    bool PassesNear(const Moment& moment, int32_t link, double metres) const;

private:
    struct Vertex {
        vec2d place;
        int32_t link;       // that follows
        double metres;      // from the start
        double speedLimit;  // metres per second, that allows for what comes
    };

    void AddPoint(const vec2i& place, int32_t link);
    void LimitSpeeds();
    vec2d ToMetres(const vec2d& way) const { return {way.x * m_metresPerUnit.x, way.y * m_metresPerUnit.y}; }
    size_t FindVertex(double metres) const;

    const TestRoute& m_route;
    const DriveNoise m_noise;
    std::mt19937 m_random;
    vec2d m_metresPerUnit;
    std::vector<Vertex> m_path;
    double m_metres = 0;
    double m_speed = 0;
    vec2d m_error;
    int32_t m_seconds = 0;
};
