/*
 * Reads and replaces a whole file, and keeps a stamp of it from the last success. Replace asks
 * that stamp, through IsElsewhere, before it touches the storage.
 */
#include "native/LocalStore/LdbFile.h"

#include <new>

#include "Platform/IO/FileUtils.h"
#include "Platform/IO/LostSectors.h"

bool LdbFile::FileExist() const {
    return z48PFileUtils::GetFileSize(GetWidePath()) >= 0;
}

bool LdbFile::IsMissing() const {
    return z48PFileUtils::IsMissing(GetWidePath());
}

bool LdbFile::DelFile() const {
    return FileExist() && z48PFileUtils::DeleteFile(GetWidePath());
}

bool LdbFile::IsElsewhere() const {
    // Without a stamp the answer is false, so a file that was not known before can be written.
    return m_known && m_known->IsElsewhere(GetWidePath());
}

LdbFile::EOutcome LdbFile::Read(TLdbBytes& bytes) const {
    EOutcome outcome = ReadOnce(bytes);
    // Only a failed transfer is tried again, and only once, after z48PClearLostSectors has
    // answered true. The stamp is taken on success alone.
    if (outcome == EOutcome::NotTransferred && z48PClearLostSectors(GetWidePath())) outcome = ReadOnce(bytes);
    if (outcome == EOutcome::Done) Remember();
    return outcome;
}

LdbFile::EOutcome LdbFile::ReadOnce(TLdbBytes& bytes) const {
    z48PBinFile file(GetWidePath(), z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return EOutcome::NotOpened;
    const int64_t size = file.GetSize();
    if (size < 0) return EOutcome::NotTransferred;
    if (size > INT32_MAX) return EOutcome::OutOfMemory;
    try {
        // The buffer is resized before the transfer, so its content means something only when the
        // outcome is Done.
        bytes.resize(static_cast<size_t>(size));
    } catch (const std::bad_alloc&) {
        return EOutcome::OutOfMemory;
    }
    const auto count = static_cast<uint32_t>(size);
    return count == 0 || file.Read(bytes.data(), count) == count ? EOutcome::Done : EOutcome::NotTransferred;
}

LdbFile::EOutcome LdbFile::Replace(std::span<const uint8_t> bytes, ECommit commit) const {
    if (IsElsewhere()) return EOutcome::NotOpened;
    z48PFileReplacement file(GetWidePath());
    if (!file.IsOpen()) return EOutcome::NotOpened;
    const bool isWritten =
        bytes.empty() || file.GetFile().Write(bytes.data(), static_cast<uint32_t>(bytes.size())) == bytes.size();
    // A short write never reaches the commit, so a partial file doesn't take the place of the old
    // one.
    const bool isDone = isWritten && (commit == ECommit::Safe ? file.Commit() : file.CommitUnsynced());
    if (isDone) Remember();
    return isDone ? EOutcome::Done : EOutcome::NotTransferred;
}

LdbFile::EOutcome LdbFile::ReplaceText(const std::string& text) const {
    return Replace({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}
