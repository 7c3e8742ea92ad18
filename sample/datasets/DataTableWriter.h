// Makes data tables with their spatial index, which the engine only reads.
//
//     DataTableWriter table({0, 0, 900, 900}, 3);
//     table.Add({10, 10, 10, 10}, "bytes of the item");
//     table.texts = StringTable<char>({"a text"}).bytes;
//     table.Write(database, u"Data");
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "Platform/Db/db_database.h"
#include "Platform/Geometry/Envelope.h"

class DataTableWriter {
public:
    DataTableWriter(const recti& area, uint8_t levels) : m_area(area), m_levels(levels) {}

    // Into the smallest cell that holds the place, behind the items that are there.
    void Add(const recti& where, const std::string& bytes);

    // Adds the table and its index to an open database.
    bool Write(z48PDbDatabase& database, const std::u16string& name) const;

    std::string ownerBlock;  // read by ReadCategoryIndex
    // Lists of items under numbers, which then are that block. Items are counted in the order in which they were added.
    std::map<uint32_t, std::vector<uint32_t>> lists;
    std::string ownerHeader;  // read by ReadLanguages
    std::string texts;
    uint8_t textKind = 1;  // 0: of 16-bit symbols

private:
    struct TCell {
        std::array<std::unique_ptr<TCell>, 9> children;
        std::vector<uint32_t> items;
    };
    struct TBytes {
        std::string index;
        std::string items;
        std::vector<uint32_t> itemOffsets;
    };

    // Appends a cell with all below it and its items; answers where the cell stands in the index.
    int64_t WriteCell(const TCell& cell, uint32_t levels, TBytes& to) const;

    recti m_area;
    uint8_t m_levels;
    TCell m_root;
    std::vector<std::string> m_items;
};
