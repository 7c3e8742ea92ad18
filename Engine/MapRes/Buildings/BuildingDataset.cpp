#include "Engine/MapRes/Buildings/BuildingDataset.h"

#include <algorithm>
#include <new>
#include <numeric>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "Platform/IO/HuffmanUncompressor.h"
#include "Platform/IO/MemStream.h"

// Reads the buildings of one quarter.
class CBuildingDataset::CQuarterReader {
public:
    CQuarterReader(const CBuildingDataset& dataset, TBuildingSubtile& quarter, bool withShapes)
        : m_dataset(dataset),
          m_quarter(quarter),
          m_wantsModels(!quarter.hasModels),
          m_wantsShapes(withShapes && !quarter.hasShapes) {}

    ELoad Read(const IBuildingBytes& tile) {
        try {
            if (ReadBytes(tile)) ReadRecords();
        } catch (const std::bad_alloc&) {
            Fail(ELoad::NotNow, z48PException::excMemory, BuildingMemory);
        }
        m_quarter.hasModels = true;
        m_quarter.hasShapes |= m_wantsShapes;
        if (m_result == ELoad::NotNow) m_quarter.Release();
        return m_result;
    }

private:
    enum EType : uint8_t { Shape = 1, Model = 3 };
    // As the log tells them.
    enum EStep : int32_t { Start, Category, SkippedShape, SkippedModel, Type, BuildingMemory, Record };

    bool Fail(ELoad result, z48PException::PTypes error, EStep step) {
        z48PRaise(error, step, __LINE__, Z48_SOURCE);
        Z48_LOG(Error, "Building subtile loading failed: %d", step);
        m_result = result;
        return false;
    }

    // No memory is taken before the last byte is known to be there.
    bool ReadBytes(const IBuildingBytes& tile) {
        uint8_t last = 0;
        const std::optional<size_t> probe = tile.Read(m_quarter.offset + m_quarter.size - 1, {&last, 1});
        if (probe != 1u) return Fail(probe ? ELoad::Damaged : ELoad::NotNow, z48PException::excFileSeek, Start);
        if (!m_bytes.Resize(m_quarter.size)) return Fail(ELoad::NotNow, z48PException::excMemory, Start);
        const std::span<uint8_t> bytes(m_bytes.GetData(), m_quarter.size);
        if (tile.Read(m_quarter.offset, bytes) != bytes.size()) {
            return Fail(ELoad::NotNow, z48PException::excFileRead, Start);
        }
        m_from = z48PByteCursor(bytes);
        return true;
    }

    void ReadRecords() {
        constexpr size_t kUsualShape = 16;  // bytes, at least
        if (m_wantsShapes) m_quarter.shapes.reserve(std::min<size_t>(m_quarter.count, m_quarter.size / kUsualShape));
        for (uint32_t i = 0; i < m_quarter.count && ReadRecord(); ++i) continue;
    }

    // False when there is no way to the next one.
    bool ReadRecord() {
        const uint8_t type = m_from.Read<uint8_t>();
        if (!IsWhole(Start)) return false;
        const uint32_t category = m_dataset.FindCategory(DecodeCompactInt(m_from));
        if (!IsWhole(Category)) return false;
        if (type == Shape) return ReadShape(category);
        if (type == Model) return ReadModel(category);
        Z48_LOG(Error, "CBuildingDataset::LoadNodeData() Invalid building type: %d", type);
        return Fail(ELoad::Damaged, z48PException::excFileRead, Type);
    }

    bool ReadShape(uint32_t category) {
        if (!m_wantsShapes) {
            CBuildingShape::Skip(m_from);
            return IsWhole(SkippedShape);
        }
        CBuildingShape shape;
        shape.category = category;
        if (IsSound(shape.Load(m_from, m_dataset.m_origin.GetMin()))) m_quarter.shapes.push_back(std::move(shape));
        return m_from.Ok();
    }

    bool ReadModel(uint32_t category) {
        if (!m_wantsModels) {
            CBuildingModel::Skip(m_from);
            return IsWhole(SkippedModel);
        }
        auto model = std::make_unique<CBuildingModel>();
        model->category = category;
        if (IsSound(model->Load(m_from, m_quarter.offset, m_dataset.m_origin.GetMin()))) {
            m_quarter.models.push_back(std::move(model));
        }
        return m_from.Ok();
    }

    bool IsWhole(EStep step) { return m_from.Ok() || Fail(ELoad::Damaged, z48PException::excFileRead, step); }
    // The log hears of the first one that is not.
    bool IsSound(EBuildingRecord record) {
        if (record == EBuildingRecord::Sound) return true;
        return m_result == ELoad::Done && Fail(ELoad::Damaged, z48PException::excFileRead, Record);
    }

    const CBuildingDataset& m_dataset;
    TBuildingSubtile& m_quarter;
    const bool m_wantsModels;
    const bool m_wantsShapes;
    CMemBuffer m_bytes;
    z48PByteCursor m_from;
    ELoad m_result = ELoad::Done;
};

bool CBuildingDataset::Load(std::span<const uint8_t> section) {
    z48PByteCursor from(section);
    from.Skip(sizeof(uint32_t));
    for (int32_t* edge : {&m_origin.minX, &m_origin.minY, &m_origin.maxX, &m_origin.maxY}) *edge = from.Read<int32_t>();
    m_languages.resize(from.Read<uint32_t>() & 0xFF);
    for (TLanguageCode& language : m_languages) {
        const std::span<const uint8_t> bytes = from.ReadBytes(3);
        const std::string_view letters(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        if (!std::ranges::all_of(letters, [](char letter) { return letter >= 'a' && letter <= 'z'; })) continue;
        language.language = TLanguageCode::Pack(letters);
        language.Normalize(1);
    }
    if (!from.Ok() || m_languages.empty()) return false;
    m_preference.resize(m_languages.size());
    std::iota(m_preference.begin(), m_preference.end(), uint8_t{0});

    // Nobody asks for the texts; the categories begin where their table ends.
    z48PBinMem table(std::span(from.Current(), from.Remaining()));
    if (!HuffmanUncompressor<char16_t>().Load(table)) return false;
    from.Skip(table.Tell());
    while (!from.AtEnd()) m_categories.push_back(DecodeCompactInt(from));
    return from.Ok();
}

uint32_t CBuildingDataset::FindCategory(uint32_t id) const {
    return m_categories.empty() || std::ranges::count(m_categories, id) > 0 ? id : m_categories.front();
}

void CBuildingDataset::SelectLanguage(const TLanguageCode& wanted) {
    std::ranges::sort(m_preference, {}, [&](uint8_t language) {
        return std::pair(-TLanguageCode::MatchScore(wanted, m_languages[language]), language);
    });
}

std::u16string_view CBuildingDataset::GetTextField(std::u16string_view text, size_t language) {
    for (; language > 0; --language) {
        const size_t bar = text.find(u'|');
        if (bar == text.npos) return {};
        text.remove_prefix(bar + 1);
    }
    return text.substr(0, text.find(u'|'));
}

std::u16string_view CBuildingDataset::ChooseText(std::u16string_view text) const {
    for (const uint8_t language : m_preference) {
        if (const std::u16string_view field = GetTextField(text, language); !field.empty()) return field;
    }
    return {};
}

CBuildingDataset::ELoad CBuildingDataset::LoadNodeData(const IBuildingBytes& tile, TBuildingSubtile& quarter,
                                                       bool withShapes) const {
    return CQuarterReader(*this, quarter, withShapes).Read(tile);
}
