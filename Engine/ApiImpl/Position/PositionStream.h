// A recorded track: a file of positions that grows at its end.
//
//     0   4   "ASPS"
//     4   4   the version, 1 or 2
//     8   4   the size of a record
//    12   4   the shortest time between two positions, in milliseconds
//    16       the records, see PositionRecord.h
//
// To be drawn it is divided into chunks of a hundred positions, each with its box. A chunk ends with the first position
// of the next one, so that the line hangs together. Engine thread only.
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "Engine/Api/PositionStream.h"
#include "Engine/ApiImpl/Position/PositionRecord.h"
#include "Engine/MapRes/Paths.h"
#include "Platform/Core/WalkList.h"
#include "Platform/IO/FileStream.h"

namespace z48ApiImpl {

class CPositionStream final : public z48Api::IPositionStream, public ITrack, public z48PHeapObject {
public:
    CPositionStream() = default;

    // Makes the file when there is none.
    z48Api::EApiResult Open(z48PWTextRef path);
    uint32_t GetTimeStep() const { return m_timeStep; }

    z48Api::EApiResult Append(const z48Api::IPosition& position) override;
    int32_t GetCount() const override { return m_count; }
    const z48Api::IPosition* GetPosition(int32_t index) override { return Decode(index); }
    z48Api::IList<z48Api::ICoordinates>& GetCoordinatesList() override { return m_coordinates; }
    void Release() override { delete this; }

    // The first valid position from there on; -1 for none.
    int32_t FindFirstValidPosition() const;
    // The last one from the index on that comes before the time, or the one at the index. The end has been passed when
    // the last one of all does.
    int32_t FindPositionBefore(int32_t index, z48PTime time, bool& hasPassedEnd) const;

    // ITrack
    int32_t GetChunkCount() override { return (m_count + kChunk - 1) / kChunk; }
    const recti* GetChunkBox(int32_t chunk) override;
    bool GetChunkPoints(int32_t chunk, z48std::vector<vec2i>& points, bool endsOnly) override;
    void AddListener(ITrackListener& listener) override;
    void RemoveListener(ITrackListener& listener) override { m_listeners.Remove(&listener); }

private:
    static constexpr int32_t kChunk = 100;

    // The places alone, which can't be changed.
    class CCoordinatesList final : public z48Api::IList<z48Api::ICoordinates> {
    public:
        explicit CCoordinatesList(const CPositionStream& stream) : m_stream(stream) {}

        int32_t GetCount() const override { return m_stream.GetCount(); }
        z48Api::ICoordinates* Get(int32_t index) override;
        const z48Api::ICoordinates* Get(int32_t index) const override;
        z48Api::EApiResult Get(z48Api::ICoordinates& item, int32_t index) const override;

        z48Api::EApiResult Assign(const IList&) override { return z48Api::KNotSupported; }
        z48Api::EApiResult Add(const z48Api::ICoordinates&) override { return z48Api::KNotSupported; }
        z48Api::ICoordinates* AddNew() override { return nullptr; }
        z48Api::EApiResult Insert(const z48Api::ICoordinates&, int32_t) override { return z48Api::KNotSupported; }
        z48Api::EApiResult Remove(int32_t) override { return z48Api::KNotSupported; }
        void Clear() override {}
        void Release() override {}

    private:
        const CPositionStream& m_stream;
    };

    struct TDecoded {
        int32_t index = -1;
        CPositionImpl position;
    };

    // What went wrong, at which step.
    struct TFailure {
        z48Api::EApiResult code = z48Api::KNoError;
        const char* text = "";
        int32_t step = 0;
    };
    TFailure ReadHeader();
    TFailure WriteHeader();

    int64_t GetOffset(int32_t index) const;
    CPositionImpl* Decode(int32_t index) const;
    // Calls back with each record of a row of them. False when the file ends before.
    bool ForEachRecord(int32_t first, int32_t count, const std::function<void(std::span<const uint8_t>)>& visit) const;
    bool BuildChunkIndex();
    void AddToChunks(int32_t index, const vec2i& place);

    mutable z48PBinFile m_file;
    uint32_t m_version = PositionRecord::kVersion;
    uint32_t m_recordSize = PositionRecord::kUsual;
    uint32_t m_timeStep = 1000;
    int32_t m_count = 0;
    std::optional<int64_t> m_lastTimeMs;        // of what was appended
    mutable std::array<TDecoded, 2> m_decoded;  // the last one first
    z48std::vector<recti> m_chunks;
    bool m_hasChunks = false;
    CCoordinatesList m_coordinates{*this};
    z48PWalkList<ITrackListener> m_listeners;
};

}  // namespace z48ApiImpl
