#include "SearchSys/src/Location/ServerResults.h"

#include <optional>

#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"
#include "SearchSys/src/Common/InflateZip.h"
#include "SearchSys/src/Common/ServerRecord.h"

namespace {

enum EContent : uint8_t {
    AreasOfStep = 0x02,
    AreasAtPoint = 0x04,
    HasAreas = AreasOfStep | AreasAtPoint,
    HasItems = 0x08
};

// Its count in the upper bits of a word, whose lowest one tells the width of the units.
template <class Record>
void TransferAreaText(Record& record, z48PWStringBase& text) {
    z48PWString units(text);
    const bool isNarrow = text.IsEmpty() || z48IsNarrow(units);
    auto word = static_cast<uint16_t>(text.GetLength() << 1 | isNarrow);
    record.template Field<uint16_t>(word);
    record.Units(units, word >> 1, word & 1);
    const auto room = static_cast<int32_t>(text.GetCapacity()) - 1;
    if (units.GetLength() > room) units.SetLength(room);
    text = units;
}

template <class Record>
void Transfer(Record& record, TAdminData& area) {
    record.template Field<uint32_t>(area.offset);
    record.template Field<uint32_t>(area.size);
    record.template Field<uint32_t>(area.parentOffset);
    record.template Field<uint32_t>(area.level);
    record.template Field<int32_t>(area.position.x);
    record.template Field<int32_t>(area.position.y);
    TransferAreaText(record, area.name);
    if (area.level == 0) TransferAreaText(record, area.secondText);
}

template <class Record>
void Transfer(Record& record, TLocationData& item, const TLocationData& previous) {
    record.template Field<int32_t>(item.position.x);
    record.template Field<int32_t>(item.position.y);
    if (!record.Is(0x01, item.linkOrArea, -1)) record.template Field<int32_t>(item.linkOrArea);
    z48PWString name(item.name);
    auto length = static_cast<uint16_t>(name.GetLength());
    const bool isNarrow = record.Choose(0x02, z48IsNarrow(name));
    record.template Field<uint16_t>(length);
    record.Units(name, length, isNarrow);
    item.SetName(name);
    if (!record.Is(0x10, item.kind, previous.kind)) record.template Field<uint8_t>(item.kind);
    if (!record.Is(0x20, item.category, previous.category)) record.template Field<uint8_t>(item.category);
    if (!record.Is(0x40, item.subCategory, previous.subCategory)) record.template Field<uint8_t>(item.subCategory);
    if (!record.Is(0x80, item.percent, previous.percent)) record.template Field<uint8_t>(item.percent);
    record.template Field<int32_t>(item.distance);
    record.template Field<uint8_t>(item.mark);
    record.template Field<int32_t>(item.tileOrCountry);
}

// Nobody reads through more of them, and each takes more room here than in its answer.
constexpr int32_t kMostResults = 10000;

// The records of an answer: first the areas, which are counted, then the items.
class CResultRecords final : public IRecordSink {
public:
    CResultRecords(CSearchResults& results, uint8_t content) : m_results(results), m_content(content) {}

    size_t PartialLoad(std::span<const uint8_t> bytes) override {
        z48PByteCursor from(bytes);
        size_t end = 0;
        if (m_content & HasAreas && !m_areasLeft) {
            const auto count = from.Read<uint16_t>();
            if (!from.Ok()) return bytes.size();
            m_areasLeft = count;
            end = from.Position();
        }
        while (!from.AtEnd() && (m_areasLeft.value_or(0) > 0 ? ReadArea(from) : ReadItem(from))) end = from.Position();
        return bytes.size() - end;
    }
    bool IsWhole() const { return m_areasLeft.value_or(0) == 0; }

private:
    bool ReadArea(z48PByteCursor& from) {
        TAdminData area;
        // Areas have no flags: the word that begins them is a field.
        TRecordReader<uint32_t> record(from);
        area.country = record.GetFlags();
        Transfer(record, area);
        if (!from.Ok()) return false;
        if (m_results.GetAdminCount() < kMostResults)
            Z48_LOG_UNLESS(m_results.AddAdmin(area), "Stl library push_back() failed! Memory allocation error!");
        --*m_areasLeft;
        return true;
    }
    bool ReadItem(z48PByteCursor& from) {
        if (!(m_content & HasItems)) return false;
        TRecordReader<uint8_t> record(from);
        TLocationData item;
        Transfer(record, item, m_previous);
        if (!from.Ok()) return false;
        m_previous = item;
        if (m_results.GetItemCount() < kMostResults)
            Z48_LOG_UNLESS(m_results.AddItem(item), "Stl library push_back() failed! Memory allocation error!");
        return true;
    }

    CSearchResults& m_results;
    const uint8_t m_content;
    std::optional<uint32_t> m_areasLeft;
    TLocationData m_previous;
};

}  // namespace

bool ReadServerResults(z48PStream& from, CSearchResults& results, TSearchStatus& status) {
    int32_t length = 0, state = 0, error = 0, hint = 0;
    uint8_t flags = 0, kind = 0;
    if (!from.Read(length) || !from.Read(flags) || !from.Read(kind)) return false;
    CResultRecords records(results, length > 0 ? flags : 0);
    uint32_t room = kMostServerBytes;
    if (!LoadServerChunk(records, from, length, flags & TServerForm::kCompressed, room) || !records.IsWhole()) {
        return false;
    }
    if (!from.Read(state) || !from.Read(error) || !from.Read(hint)) return false;
    status.nResultState = state;
    status.nError = static_cast<TAlgErrors>(error);
    status.nHint = static_cast<TAlgErrors>(hint);
    results.SetStoredPositions(true);
    return true;
}

bool WriteServerResults(z48PStream& to, CSearchResults& results, const TSearchStatus& status,
                        const TSearchInput& request, const TServerForm& form) {
    const bool isStep = request.type == TSearchInput::Step;
    const bool isAtPoint = request.type == TSearchInput::AroundPoint && request.resultMask == TSearchInput::OnlyAreas;
    auto flags = static_cast<uint8_t>((isStep ? AreasOfStep : 0) | (isAtPoint ? AreasAtPoint : 0) |
                                      (results.GetItems().empty() ? 0 : HasItems));
    z48std::vector<uint8_t> bytes, compressed;
    if (flags & HasAreas) {
        const auto count = static_cast<uint16_t>(std::min<size_t>(results.GetAdmins().size(), UINT16_MAX));
        bytes.resize(sizeof count);
        std::memcpy(bytes.data(), &count, sizeof count);
        for (size_t i = 0; i < count; ++i) {
            TAdminData area = results.GetAdmins()[i];
            TRecordWriter<uint32_t> record(bytes);
            record.Choose(area.country, true);
            Transfer(record, area);
        }
    }
    TLocationData previous;
    for (TLocationData item : results.GetItems()) {
        TRecordWriter<uint8_t> record(bytes);
        Transfer(record, item, previous);
        previous = item;
    }
    const bool isCompressed = form.compress && !bytes.empty();
    if (isCompressed && !CompressData(bytes, false, compressed)) return false;
    const z48std::vector<uint8_t>& payload = isCompressed ? compressed : bytes;
    const auto size = static_cast<uint32_t>(payload.size());
    if (isCompressed) flags |= TServerForm::kCompressed;
    return to.Write(size) && to.Write(flags) && to.Write(uint8_t{0}) && to.Write(payload.data(), size) == size &&
           to.Write(status.nResultState.load()) && to.Write(static_cast<int32_t>(status.nError.load())) &&
           to.Write(static_cast<int32_t>(status.nHint.load()));
}
