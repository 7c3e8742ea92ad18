/*
 * Reads and writes records kept as chains of linked clusters inside another stream, through a
 * buffer of one cluster. Enter takes in a cluster's link, Follow moves along the chain, and
 * reading calls LoadData only where bytes are needed. Writing fills the buffer and FinishCluster
 * stores it, going over the old chain first and calling Allocate where that ends. Open comes
 * first, then a Begin call; a write needs EndCluster, or the last buffer is not stored. Both
 * directions share the buffer and the link fields, so beginning one chain drops the state of the
 * other.
 */
#include "Platform/IO/ClusterStream.h"

#include <algorithm>
#include <utility>

#include "Platform/Core/Assert.h"

bool z48PClusterStream::CCircleGuard::Pass(int64_t position) {
    if (position == m_mark) return false;
    // The 1st, 3rd and 7th positions passed are remembered in turn, each gap twice the last. Once
    // the gap is at least as long as the circle and the mark lies on it, the walk meets the mark,
    // with no list of visited clusters.
    if (++m_steps == m_distance) {
        m_mark = position;
        m_steps = 0;
        m_distance *= 2;
    }
    return true;
}

bool z48PClusterStream::Open(z48PStream& stream, uint32_t clusterSize, int64_t freeHead, bool wideLinks) {
    Close();
    m_stream = &stream;
    m_freeHead = freeHead;
    m_linkWidth = wideLinks ? sizeof(int64_t) : sizeof(int32_t);
    return m_cluster.Create(clusterSize, false);
}

bool z48PClusterStream::Close() {
    m_stream = nullptr;
    m_mode = EMode::Idle;
    return true;
}

bool z48PClusterStream::ReadLink(int64_t& link) {
    if (m_linkWidth == sizeof link) return m_stream->Read(link);
    int32_t narrow;
    if (!m_stream->Read(narrow)) return false;
    // Widening keeps the sign, so a 4-byte -1 becomes kNone.
    link = narrow;
    return true;
}

bool z48PClusterStream::WriteLink(int64_t link) {
    if (m_linkWidth == sizeof link) return m_stream->Write(link);
    // A position above INT32_MAX does not fit a 4-byte link and fails here; kNone passes as -1.
    return link <= INT32_MAX && m_stream->Write(static_cast<int32_t>(link));
}

bool z48PClusterStream::Enter() {
    const int64_t position = m_stream->Tell();
    if (!ReadLink(m_next)) return false;
    m_data = position + m_linkWidth;
    return m_cluster.SeekToBegin();
}

bool z48PClusterStream::Follow() {
    // The buffer still holds the previous cluster afterwards: reading has to call LoadData next,
    // while writing just fills it anew.
    return m_next != kNone && m_guard.Pass(m_next) && SeekToLink(m_next) && Enter();
}

bool z48PClusterStream::SeekToLink(int64_t position) {
    // A stream in memory would grow up to a position beyond its end.
    return position < m_stream->GetSize() && m_stream->Seek(position, Begin);
}

// The stream underneath stands at the data.
bool z48PClusterStream::LoadData() {
    const uint32_t size = static_cast<uint32_t>(m_cluster.GetSize());
    return m_stream->Read(m_cluster.GetData(), size) == size;
}

bool z48PClusterStream::BeginReadCluster(uint32_t prefix) {
    m_mode = EMode::Idle;
    if (!m_stream || !Z48_ASSERT_AS(prefix < m_cluster.GetSize(), "nSkipSize < m_Cluster.GetSize()")) return false;
    m_guard = {};
    if (!Enter() || !LoadData()) return false;
    m_mode = EMode::Reading;
    return m_cluster.Seek(prefix, Begin);
}

uint32_t z48PClusterStream::Read(void* buffer, uint32_t count) {
    if (m_mode != EMode::Reading) return 0;
    uint8_t* to = static_cast<uint8_t*>(buffer);
    uint32_t done = m_cluster.Read(to, count);
    while (done < count && Follow() && LoadData()) done += m_cluster.Read(to + done, count - done);
    return done;
}

bool z48PClusterStream::SkipForward(int64_t count) {
    bool loaded = true;
    // Clusters passed over whole have only their links read. With clusters of 100 bytes, a skip of
    // 250 from byte 90 leaves 240, 140 and then 40, and only the cluster reached last is loaded.
    while (count > m_cluster.GetRemaining()) {
        count -= m_cluster.GetRemaining();
        if (!Follow()) return false;
        loaded = false;
    }
    return (loaded || LoadData()) && m_cluster.Skip(count);
}

bool z48PClusterStream::Seek(int64_t offset, int32_t origin) {
    // Only the current cluster is in memory, so going back ends at its first byte.
    const bool possible = m_mode == EMode::Reading && origin == Current && offset >= -m_cluster.Tell();
    if (!Z48_ASSERT_AS(possible, "false")) return false;
    return offset < 0 ? m_cluster.Skip(offset) : SkipForward(offset);
}

int64_t z48PClusterStream::GetRemaining() const {
    // The size of the whole stream underneath, not what is left of the chain: an upper limit at
    // most.
    return m_stream ? m_stream->GetSize() : 0;
}

int64_t z48PClusterStream::Tell() const {
    if (m_mode == EMode::Idle) return m_stream ? m_stream->Tell() : 0;
    return m_data + m_cluster.Tell();
}

int64_t z48PClusterStream::Allocate() {
    const int64_t reused = m_freeHead;
    if (reused != kNone) {
        // Reading the link of the free cluster takes it off the free chain, because that link is
        // the next free head.
        if (SeekToLink(reused) && ReadLink(m_freeHead)) return reused + m_linkWidth;
        m_freeHead = kNone;  // it leads nowhere
    }
    return m_stream->Extend(m_linkWidth) ? m_stream->Tell() : kNone;
}

int64_t z48PClusterStream::BeginWriteCluster(uint32_t prefix) {
    m_mode = EMode::Idle;
    if (!m_stream || !Z48_ASSERT_AS(prefix < m_cluster.GetSize(), "nSkipSize < m_Cluster.GetSize()")) return kNone;
    m_guard = {};
    // At the end of the stream there is no chain to be rewritten.
    if (!Enter()) {
        m_next = kNone;
        m_data = Allocate();
        if (m_data == kNone) return kNone;
    }
    // FinishCluster stores only what follows the prefix, so the owner's bytes survive without
    // being loaded.
    m_prefix = prefix;
    m_mode = EMode::Writing;
    // A new chain may begin in a reused cluster, away from where the stream stood, so the owner
    // has to keep this answer.
    return m_cluster.Seek(prefix, Begin) ? m_data - m_linkWidth : kNone;
}

uint32_t z48PClusterStream::Write(const void* buffer, uint32_t count) {
    if (m_mode != EMode::Writing) return 0;
    const uint8_t* from = static_cast<const uint8_t*>(buffer);
    uint32_t done = 0;
    while (done < count) {
        // A full buffer is stored only when more bytes come. A record that just fills its cluster
        // therefore gets no empty one after it.
        if (m_cluster.IsEOF() && !FinishCluster(false)) break;
        const uint32_t part = std::min(count - done, static_cast<uint32_t>(m_cluster.GetRemaining()));
        done += m_cluster.Write(from + done, part);
    }
    return done;
}

bool z48PClusterStream::EndCluster() {
    return m_mode == EMode::Writing && FinishCluster(true);
}

bool z48PClusterStream::FinishCluster(bool last) {
    const int64_t link = m_data - m_linkWidth;
    // The cluster is stored to its full size even when the record ends earlier; the length of a
    // record is not kept here.
    const uint32_t size = static_cast<uint32_t>(m_cluster.GetSize()) - m_prefix;
    // Not every stream seeks beyond its end.
    const int64_t gap = m_prefix > 0 ? m_data + m_prefix - m_stream->GetSize() : 0;
    // A new cluster at the end has only its link so far: with a prefix of 16 the stream must grow
    // by 16 before the data can follow.
    if (gap > 0 && !m_stream->Extend(gap)) return false;
    if (!m_stream->Seek(m_data + m_prefix, Begin) || m_stream->Write(m_cluster.GetData() + m_prefix, size) != size) {
        return false;
    }
    m_cluster.SeekToBegin();
    m_prefix = 0;
    if (last) {
        // The chain is ended before its rest is freed. If freeing fails, those clusters are merely
        // lost and no cluster belongs to two chains.
        const int64_t rest = std::exchange(m_next, kNone);
        if (!m_stream->Seek(link, Begin) || !WriteLink(kNone)) return false;
        if (rest != kNone) FreeChain(rest);
        return true;
    }
    if (m_next != kNone) return Follow();
    const int64_t data = Allocate();
    // The old cluster now leads to the new one, whose own link is settled only when it is finished
    // in its turn.
    if (data == kNone || !m_stream->Seek(link, Begin) || !WriteLink(data - m_linkWidth)) return false;
    m_data = data;
    return true;
}

bool z48PClusterStream::FreeChain(int64_t position) {
    if (!m_stream) return false;
    const int64_t first = position == kNone ? m_stream->Tell() : position;
    // A chain that cannot be followed to its end would spoil the free clusters, and so would one that is free already.
    CCircleGuard guard;
    int64_t last = first;
    for (int64_t next = first; next != kNone;) {
        last = next;
        if (last == m_freeHead || !guard.Pass(last) || !SeekToLink(last) || !ReadLink(next)) return false;
    }
    // Nothing is written until the whole chain has been walked. Freeing 100 -> 300 with the free
    // head at 500 makes 300 lead to 500 and 100 the new head. Without free clusters the last link
    // is kNone already.
    if (m_freeHead != kNone && (!m_stream->Seek(last, Begin) || !WriteLink(m_freeHead))) return false;
    m_freeHead = first;
    return true;
}

int64_t z48PClusterStream::GetSize() const {
    Z48_ASSERT_AS(false, "false");
    return -1;
}

bool z48PClusterStream::SetSize(int64_t /*size*/) {
    return Z48_ASSERT_AS(false, "false");
}

bool z48PClusterStream::CopyTo(z48PStream& /*target*/, int64_t /*sourceOffset*/, int64_t /*targetOffset*/,
                               uint32_t /*size*/) {
    return Z48_ASSERT_AS(false, "false");
}
