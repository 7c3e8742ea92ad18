// Makes world map databases, which the engine only reads.
//
//     WorldMapWriter map;
//     const uint32_t rome = map.AddName({{"eng", u"Rome"}, {"ita", u"Roma"}});
//     map.AddCity({.country = 106, .position = {1250000, 4190000}, .isCapital = true, .name = rome});
//     map.AddArea(WorldMapWriter::Lands, 0, 20, {.country = 106, .points = {...}});
//     WriteFile(path, map.Pack());
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Platform/Geometry/Vector2.h"

class WorldMapWriter {
public:
    enum EKind { Lands, Borders, Waters, WaterNames };

    struct TArea {
        uint8_t country = 0;
        // In map units. An area repeats its first point at the end; one without points is the whole square.
        std::vector<vec2i> points = {};
        std::vector<uint32_t> triangles = {};
        std::optional<uint32_t> name = {};
        std::optional<vec2i> label = {};
    };
    struct TCity {
        uint8_t country = 0;
        vec2i position = {};
        uint32_t population = 0;
        bool isCapital = false;
        uint32_t name = 0;
    };
    // Each with its language: "eng", "eng-USA", "srp-Latn-2", or nothing.
    using TName = std::vector<std::pair<std::string, std::u16string>>;

    // The whole earth in squares of 45 and of 180 degrees.
    WorldMapWriter();

    uint32_t AddName(const TName& name);
    void AddArea(EKind kind, uint32_t level, uint32_t square, const TArea& area);
    void AddCity(const TCity& city);
    void AddTexture(uint32_t level, uint32_t square, const std::string& image);

    std::string Pack() const;

    // The square that holds the point, and the south-west corner of a square.
    uint32_t GetSquare(uint32_t level, const vec2i& point) const;
    vec2i GetCorner(uint32_t level, uint32_t square) const;

    uint32_t version = 250001;
    // The grid and the flags; to be changed before anything is added. The tables are filled in by Pack.
    TWwmHeader header{};

private:
    using TBlocks = std::map<uint32_t, std::string>;  // by square

    uint32_t AddLanguage(const std::string& tag);
    uint32_t AddText(const std::u16string& text);
    void PutRing(const TArea& area, uint32_t level, const vec2i& corner, std::string& to) const;

    std::map<EKind, std::array<TBlocks, kWwmLevels>> m_areas;
    std::array<TBlocks, kWwmLevels> m_textures;
    std::map<uint32_t, std::vector<TCity>> m_cities;  // by square
    std::vector<std::string> m_languages;
    std::string m_variants;
    std::string m_texts;
    std::map<uint32_t, std::vector<std::pair<uint32_t, std::u16string>>> m_namesOf;  // by the name, for the index
};
