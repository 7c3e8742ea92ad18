/*
 * Adds up the raw and packed bytes of elevation tiles, in all and by level, and writes a text
 * report if one was opened. After Init, a tile goes through SetTile, BeginTile and EndTile; its
 * packed size is how far the output stream moved between the last two, so both need the same
 * stream. Without a report Print does nothing, while the counting goes on. WriteReport comes last
 * and closes the file.
 */
#include "Engine/MapRes/WorldMap/Data/ElvBaseStats.h"

#include <algorithm>
#include <cinttypes>

#include "Platform/Core/Assert.h"

namespace {

constexpr uint32_t kColumnBits = 14;
constexpr uint32_t kRowBits = 13;

double GetPercentage(int64_t part, int64_t whole) {
    return whole != 0 ? static_cast<double>(part) / static_cast<double>(whole) * 100 : 0;
}

}  // namespace

void CElvBaseStats::Print(const char* format, ...) {
    if (!m_report.IsOpen()) return;
    z48PAString text;
    va_list args;
    va_start(args, format);
    text.FormatV(format, args);
    va_end(args);
    m_report.WriteText(text);
}

bool CElvBaseStats::Init(uint32_t levelCount, z48PWTextRef reportPath) {
    m_levelCount = std::min<uint32_t>(levelCount, m_levels.size());
    m_levels = {};
    m_total = {};
    m_key.reset();
    return reportPath.size() == 0 || m_report.Open(reportPath, z48PBinFile::Create);
}

void CElvBaseStats::BeginTile(const z48PStream& out, uint32_t rawBytes) {
    Z48_ASSERT_AS(rawBytes != 0, "nDataSize");
    m_rawBytes = rawBytes;
    m_start = out.Tell();
    if (!m_key) return;
    const uint32_t column = *m_key & ((1u << kColumnBits) - 1);
    const uint32_t row = *m_key >> kColumnBits & ((1u << kRowBits) - 1);
    Print("(%4u,%4u)[%2u]=", column, row, *m_key >> (kColumnBits + kRowBits));
}

void CElvBaseStats::EndTile(const z48PStream& out, bool noData) {
    const int64_t packedBytes = out.Tell() - m_start;
    const auto count = [&](TCounts& counts) {
        ++counts.tiles;
        counts.noDataTiles += noData;
        counts.rawBytes += m_rawBytes;
        counts.packedBytes += packedBytes;
    };
    count(m_total);
    // The shift by 27 leaves 5 bits, 0 to 31, so the index fits the 32 levels without a check.
    if (m_key) count(m_levels[*m_key >> (kColumnBits + kRowBits)]);
    // 300 bytes packed from 1200 end the line as 000300[25.00%]; less is better.
    Print("%06" PRId64 "[%05.2f%%]\r\n", packedBytes, GetPercentage(packedBytes, m_rawBytes));
    // Forgotten here, so that a following tile without SetTile counts only in the totals and not
    // under this level.
    m_key.reset();
}

void CElvBaseStats::WriteReport(const z48PStream* database) {
    Print("\r\n");
    for (uint32_t level = 0; level < m_levelCount; ++level) {
        const TCounts& counts = m_levels[level];
        Print("Level %2u: Tiles no. %9d, No data tiles no. %9d, Compression: %05.2f%%\r\n", level, counts.tiles,
              counts.noDataTiles, GetPercentage(counts.packedBytes, counts.rawBytes));
    }
    Print("\r\nTotal tiles %9d, No data tiles %9d, Compression = %05.2f%%\r\n", m_total.tiles, m_total.noDataTiles,
          GetPercentage(m_total.packedBytes, m_total.rawBytes));
    if (database) {
        Print("\r\nDatabase size: %" PRId64 ", Elevation data size: %" PRId64 "\r\n", database->GetSize(),
              m_total.packedBytes);
    }
    m_report.Close();
}
