// Compression and zip archives.
//
// Buffers and streams are compressed in the zlib format or in a gzip frame whose window is 512 bytes: data that was
// packed with a larger window does not unpack in that frame. A block stream is raw deflate data, flushed after every
// block of a fixed size, with a table of where each block begins, so that a reader can unpack one block alone.
//
// Sizes and tables that come from files are checked before they are used; a damaged source fails its operation.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Time.h"

class z48PBlockInflater;
class z48PStream;

// Feeds InflateStream and DeflateStream piece by piece and takes what they produce.
class IInflateBuffer {
public:
    virtual ~IInflateBuffer() = default;
    // Makes the next piece of the input ready. Sets last with the final one; an empty piece ends the input.
    virtual bool ReadInput(bool& last) = 0;
    // That many new bytes stand at OutputData(). Called after every step, also with 0.
    virtual bool OutputBuffFilled(uint32_t count) = 0;
    virtual const uint8_t* InputData() = 0;
    virtual uint32_t InputSize() = 0;
    virtual uint8_t* OutputData() = 0;
    virtual uint32_t OutputSpace() = 0;
};

// The entry that the reader of an archive stands on.
struct z48PZipEntryInfo {
    z48PWText<1024> name;  // folders end in '/'
    z48PWText<1024> comment;
    uint64_t versionMadeBy = 0;
    uint64_t versionNeeded = 0;
    uint64_t flags = 0;
    uint64_t method = 0;
    uint64_t dosTime = 0;
    uint64_t crc = 0;
    uint64_t compressedSize = 0;
    uint64_t size = 0;
    uint64_t internalAttributes = 0;
    uint64_t externalAttributes = 0;
    bool isFolder = false;
};

class z48PZip : public z48PHeapObject {
public:
    z48PZip();
    ~z48PZip();
    z48PZip(const z48PZip&) = delete;
    z48PZip& operator=(const z48PZip&) = delete;

    // Quality 2 and 3 compress better and slower than every other value.

    // Whole buffers. The length is the destination's capacity and becomes what was written; it stays on failure.
    static bool CompressBuffer(const void* source, uint32_t sourceLength, void* destination, uint32_t& length,
                               int32_t quality, bool gzip);
    static bool UncompressBuffer(const void* source, uint32_t sourceLength, void* destination, uint32_t& length,
                                 bool gzip, int32_t* zlibStatus = nullptr);

    // The same from and to the object's own buffer.
    bool SetBuffer(const void* data, uint32_t length);
    std::span<const uint8_t> GetBuffer() const { return {m_buffer.GetData(), m_length}; }
    bool CompressFromBuffer(void* destination, uint32_t& length, int32_t quality) const;
    bool CompressToBuffer(const void* source, uint32_t sourceLength, int32_t quality);
    bool UncompressFromBuffer(void* destination, uint32_t& length, bool gzip) const;
    bool UncompressToBuffer(const void* source, uint32_t sourceLength, uint32_t size);

    // 0, or: -1 no memory, -2 no input, -3 a dictionary is wanted, -4 damaged data, -5 no memory on the way,
    // -6 inconsistent state, -7 the output was refused, -9 the input ended early.
    static int32_t InflateStream(IInflateBuffer& buffer, bool gzip);
    // 0, or: -1 no memory, -2 no input, -3 inconsistent state, -4 the output was refused, -5 input left over,
    // -6 the end is missing. A negative level is zlib's own choice.
    static int32_t DeflateStream(IInflateBuffer& buffer, int32_t level, bool gzip);

    // Block streams; blocks have 2^windowBits bytes, 9 to 15. The table gets the begin of each block and the end of the
    // last one. With fullFlush each block unpacks alone, otherwise only after those before it.
    static bool CompressBlocks(z48PStream& source, z48PStream& destination, int32_t windowBits,
                               z48std::vector<int64_t>& offsets, int32_t quality, bool fullFlush);
    static bool UncompressBlocks(z48PStream& source, z48PStream& destination, int32_t windowBits,
                                 std::span<const int64_t> offsets);
    bool InitBlockReader(int32_t windowBits);
    // The bytes of the block, at most output.size(); 0 when it cannot be read.
    uint32_t ReadBlock(z48PStream& stream, std::span<const int64_t> offsets, uint32_t index, std::span<uint8_t> output,
                       bool fullFlush);

    // Reading archives. A file is extracted whole or not at all; an entry whose name leads out of the target folder is
    // refused. An output folder left out is one beside the archive, of the archive's name without its extension. An
    // offset names the entry to begin with by its place in the central directory.
    bool OpenArchive(z48PWTextRef archive, z48PWTextRef outputFolder = nullptr, uint32_t entryOffset = 0);
    bool CloseArchive();
    uint32_t GetEntryCount() const;
    bool GetEntryInfo(z48PZipEntryInfo& info) const;
    // With an extension, the first or next entry that has it. Case does not count.
    bool GotoFirstEntry(z48PWTextRef extension = nullptr);
    bool GotoNextEntry(z48PWTextRef extension = nullptr);
    // The current entry. Without paths all files land in the folder itself.
    bool ExtractEntry(z48PWTextRef folder, bool ignorePaths);
    // In the order of the archive, up to the first failure.
    bool ExtractAll(z48PWTextRef folder, bool ignorePaths);
    // Those whose file name contains the text.
    bool ExtractMatching(z48PWTextRef folder, z48PWTextRef text, bool ignorePaths);

    static bool Extract(z48PWTextRef archive, z48PWTextRef folder, bool ignorePaths = false, uint32_t entryOffset = 0);
    static bool ExtractMatching(z48PWTextRef archive, z48PWTextRef folder, z48PWTextRef text, bool ignorePaths);

    // Writing archives. Entries are named by their path below the root folder, which is the archive's own when left
    // out. The archive takes its place when the writer is closed.
    bool CreateArchive(z48PWTextRef archive, z48PWTextRef rootFolder = nullptr, bool append = false);
    bool CloseWriter();
    bool AddFile(z48PWTextRef path, bool ignorePath);
    // With all it holds.
    bool AddFolder(z48PWTextRef path, bool ignorePath);
    uint32_t GetFilesAdded() const { return m_filesAdded; }
    uint32_t GetFoldersAdded() const { return m_foldersAdded; }
    uint64_t GetBytesAdded() const { return m_bytesAdded; }

    // "a/b/" into "a/b.zip", and "a/b.txt" into "a/b.zip".
    static bool ZipFolder(z48PWTextRef folder, bool ignorePaths);
    static bool ZipFile(z48PWTextRef path);

    // "c:/maps/a.zip" is "c:", "/maps/", "a" and "zip". Parts that are not wanted may be null.
    static void SplitPath(z48PWTextRef path, z48PWStringBase* drive, z48PWStringBase* folder, z48PWStringBase* name,
                          z48PWStringBase* extension);
    static void MakePath(z48PWStringBase& path, z48PWTextRef drive, z48PWTextRef folder, z48PWTextRef name,
                         z48PWTextRef extension);
    // With its parents. True when the folder is there afterwards.
    static bool CreateFolder(z48PWTextRef path);
    static bool CreateFolderOf(z48PWTextRef filePath);

private:
    bool GrowBuffer(uint64_t size);
    bool GotoEntry(bool first, z48PWTextRef extension);
    bool ExtractRest(z48PWTextRef folder, z48PWTextRef text, bool ignorePaths);
    bool ExtractFile(z48PWTextRef path, uint64_t fileSize);
    bool GetEntryName(z48PWTextRef path, bool ignorePath, z48PAString& name) const;
    bool AddEntry(const z48PAString& name, const z48PSystemTime& time, uint32_t attributes, bool large);

    CMemBuffer m_buffer;
    uint32_t m_length = 0;
    std::unique_ptr<z48PBlockInflater> m_blockInflater;

    // minizip's handles and the files that they work on
    void* m_reader = nullptr;
    void* m_writer = nullptr;
    z48PBinFile m_readerFile;
    z48PFileReplacement m_writerFile;
    z48PWString m_rootFolder;
    z48PWString m_outputFolder;
    uint32_t m_filesAdded = 0;
    uint32_t m_foldersAdded = 0;
    uint64_t m_bytesAdded = 0;
};
