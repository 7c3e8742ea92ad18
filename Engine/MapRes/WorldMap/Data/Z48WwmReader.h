// Reads the world map: what is drawn of the earth where no map of a country reaches, its cities and all their names.
//
// The base database covers the earth. A second one, the overlay, may lie over it: it comes with a map and shows the
// surroundings of that map in more detail. Callers say which of the two they mean; without an overlay both are the
// base. One thread at a time.
//
// The static operations are the table of countries, which needs no database.
#pragma once

#include <functional>
#include <memory>

#include "Engine/MapRes/WorldMap/Data/Z48WWmInfo.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"

class IWorldCitySearch;
class IWorldCityScene;
class z48PStream;
enum class EWwmError : int32_t;
enum class EWwmKind : uint32_t;
struct TWorldCityItem;
struct TWwmHeader;
struct TWwmSource;

class CZ48WwmReader : public z48PHeapObject {
public:
    enum class EDatabase : uint8_t { Base, Overlay };
    using EMarkedPart = CZ48WWmInfo::EMarkedPart;
    using TAreaVisitor = std::function<void(const CZ48WWmInfo::TAreaRecord& area)>;
    using TNodeVisitor = std::function<void(const CZ48WWmInfo::TNodeRecord& node)>;
    using TCityVisitor = std::function<void(const CZ48WWmInfo::TNodeRecord& city, const z48PWString& name)>;

    // Without a scene no country counts as shown or installed, and there is no screen to search.
    CZ48WwmReader();
    explicit CZ48WwmReader(const IWorldCityScene* scene);
    ~CZ48WwmReader();

    // A failure leaves the reader closed and the cause for ReportError.
    bool Open(z48PWTextRef path, z48PWTextRef overlayPath = nullptr);
    bool Open(std::unique_ptr<z48PStream> stream);
    void Close();
    // The overlay begins somewhere in the file. One that cannot be used is dropped, which counts as success. An empty
    // path and an empty stream end the overlay.
    bool OpenOverlayFile(z48PWTextRef path, int64_t start = 0);
    bool OpenOverlayStream(z48PStream& stream);  // keeps a copy
    void ReportError(bool clear);

    // Of the base; the reader must be open.
    const TWwmHeader& GetHeader() const;
    int32_t GetSquareSize(uint32_t level) const;

    // What a square holds of each kind, in map units. A square without data succeeds. After a failure the visitor has
    // seen what stands before the damage. It may ask for names, but not for another square.
    bool ReadLands(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit);
    bool ReadWaters(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit);
    bool ReadWaterNameAreas(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit);
    bool ReadBorders(uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit);
    // A JPEG image of the base, valid until the next call; empty when the square has none.
    bool GetTextureData(uint32_t square, uint32_t level, std::span<const uint8_t>& image);

    // The language of all names: English until another one is set.
    void SetLanguage(const TLanguageCode& language) { m_language = language; }
    bool GetMapString(uint32_t nameId, EDatabase database, EMarkedPart markedPart, z48PWStringBase& name);

    // The cities of a square on the lowest level, and of a square on any level.
    bool ReadSquareNodes(uint32_t square, const TNodeVisitor& visit);
    bool LoadSquareCities(uint32_t square, uint32_t level, const TNodeVisitor& visit);
    // The capitals of the earth. False when some could not be read.
    bool ReadAllCities(const TCityVisitor& visit);

    // Cities by a name in any language. Fails when no name begins with the text.
    bool SearchCities(z48PWTextRef text, IWorldCitySearch& search);
    // Leaves out the countries of the map that is shown.
    bool FindCitiesInRadius(const vec2i& point, IWorldCitySearch& search);
    // The city that lies nearest on the screen, within a centimetre: of one country or, for -1, of any. Unless all
    // countries are wanted, those of the map that is shown are left out. The city has no position when there is none.
    bool FindCityAtScreenPoint(const vec2i& point, bool allCountries, int32_t country, TWorldCityItem& city);

    // Countries by their row in the table; 255 is none. An unknown one is reported and answered like none.
    static const char* GetCountryName(uint8_t country);
    static const char* GetCountryIso3(uint8_t country);
    static const char* GetCountryIso2(uint8_t country);
    // In the language of the user interface.
    static void GetCountryDisplayName(uint8_t country, z48PWStringBase& name);
    // False for a country that has none.
    static bool GetCountryCentre(uint8_t country, vec2i& centre);
    static bool GetCountryBoundingBox(uint8_t country, recti& box);
    static uint32_t GetCountryColor(uint8_t country);
    // The first row with that code, or whose name the text begins with; -1 when there is none. Case does not matter.
    static int32_t FindCountryByIso3(z48PATextRef code);
    static int32_t FindCountryByName(z48PATextRef text);

private:
    // The place of a text, and of a city that bears it.
    struct TNameIndexEntry {
        uint32_t text;
        uint32_t node;
    };

    bool Fail(EWwmError error);
    bool OpenOverlay(std::unique_ptr<z48PStream> stream, int64_t start);
    bool LoadNameIndex();
    // Null while the reader is closed.
    TWwmSource* Find(EDatabase database) const;
    bool ReadAreas(EWwmKind kind, uint32_t square, uint32_t level, EDatabase database, const TAreaVisitor& visit);

    // Of all squares on the lowest level that the area touches.
    bool ReadNodesAround(const recti& area, const TNodeVisitor& visit);
    // An entry whose text begins with the given one; the size of the index when there is none.
    size_t FindNameIndex(z48PWTextRef text);
    bool ReadIndexedName(size_t index, z48PWStringBase& name);
    // The name and the code of the country; nothing for a city without a name.
    bool GetCityText(const CZ48WWmInfo::TNodeRecord& city, z48PWStringBase& text);

    const IWorldCityScene* m_scene = nullptr;
    std::unique_ptr<TWwmSource> m_base;
    std::unique_ptr<TWwmSource> m_overlay;
    EWwmError m_error{};
    TLanguageCode m_language;
    z48std::vector<TNameIndexEntry> m_nameIndex;  // by the text
};
