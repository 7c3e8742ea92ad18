// Records of any length inside another stream, each a chain of clusters of one size. A record can grow, shrink and be
// rewritten without moving anything else, and clusters that it no longer needs serve the next one.
//
// A cluster is a link (4 or 8 bytes, the position of the next cluster's link, -1 in the last one) and its data. A chain
// is known by the position of its first link. Free clusters form a chain of their own, whose head the owner keeps.
//
// One chain is read or written at a time, from front to back: this stream has no size and cannot seek.
#pragma once

#include "Platform/IO/MemStream.h"

class z48PClusterStream final : public z48PStream {
public:
    static constexpr int64_t kNone = -1;

    // The stream underneath must live as long as this one uses it.
    bool Open(z48PStream& stream, uint32_t clusterSize, int64_t freeHead, bool wideLinks);

    // The stream underneath stands at the chain's first link. The prefix is what the owner keeps for itself at the
    // start of the first cluster: it is passed over, and a write leaves it as it is.
    bool BeginReadCluster(uint32_t prefix = 0);
    // Stands where the chain is, or shall be when it is new. Answers the chain's position, or kNone.
    int64_t BeginWriteCluster(uint32_t prefix = 0);
    // Ends the chain being written and frees what remains of the old one.
    bool EndCluster();
    bool FreeChain(int64_t position = kNone);  // kNone: where the stream underneath stands

    // Changes as clusters are taken and freed; the owner stores it.
    int64_t GetFreeHead() const { return m_freeHead; }

    bool Close() override;
    bool IsOpen() const override { return m_stream && m_stream->IsOpen(); }
    EType GetType() const override { return EType::Clustered; }
    // Within the stream underneath.
    int64_t Tell() const override;
    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;
    // Only from the current position, while reading: forwards, or back to what was read last.
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t GetRemaining() const override;

    // Not for chains: each reports the call and fails.
    int64_t GetSize() const override;
    bool SetSize(int64_t size) override;
    bool CopyTo(z48PStream& target, int64_t sourceOffset, int64_t targetOffset, uint32_t size) override;

private:
    enum class EMode : uint8_t { Idle, Reading, Writing };

    // Notices a chain that runs in a circle: one position passed is remembered, and a later one each time as many
    // clusters again have gone by, so that the circle comes back to it sooner or later.
    class CCircleGuard {
    public:
        bool Pass(int64_t position);

    private:
        int64_t m_mark = kNone;
        uint64_t m_steps = 0;
        uint64_t m_distance = 1;
    };

    bool ReadLink(int64_t& link);
    bool WriteLink(int64_t link);
    bool SeekToLink(int64_t position);
    // Begins the cluster at whose link the stream underneath stands.
    bool Enter();
    // Goes on to the next cluster of the chain.
    bool Follow();
    bool LoadData();
    bool SkipForward(int64_t count);
    // Finds a place for a new cluster and answers where its data begins, or kNone.
    int64_t Allocate();
    bool FinishCluster(bool last);

    z48PStream* m_stream = nullptr;
    z48PBinMem m_cluster;  // the data of one cluster; its position is that in the cluster
    int64_t m_data = 0;    // where the cluster's data stands
    int64_t m_next = kNone;
    int64_t m_freeHead = kNone;
    CCircleGuard m_guard;
    uint32_t m_prefix = 0;
    uint32_t m_linkWidth = sizeof(int32_t);
    EMode m_mode = EMode::Idle;
};
