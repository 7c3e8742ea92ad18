// The folder of everything that is downloaded for online mode: tiles of maps ("*.dat1") and satellite squares
// ("*.sat"). It counts their bytes and deletes the oldest files when there are too many of them.
//
// Engine thread, or whoever holds the scene's lock: files are written, and make room, inside it.
#pragma once

#include "Engine/Utils/OnlineMode.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"

// A cache whose files lie in the folder.
class ITempFileOwner {
public:
    enum class EAnswer : uint8_t {
        Delete,   // it is not needed here
        Keep,     // nobody may delete it
        Deleted,  // and taken off the used bytes
    };

    virtual ~ITempFileOwner() = default;
    // The folder would delete the file.
    virtual EAnswer OnTempFileDelete(z48PWTextRef path) = 0;
};

class CTempTilesFolder {
public:
    explicit CTempTilesFolder(IOnlineMode& onlineMode) : m_onlineMode(onlineMode) {}
    CTempTilesFolder(const CTempTilesFolder&) = delete;
    CTempTilesFolder& operator=(const CTempTilesFolder&) = delete;

    IOnlineMode& GetOnlineMode() const { return m_onlineMode; }
    // Ends in '/'. The first form finds the folder below that of the engine's resources.
    void SetPath();
    void SetPath(z48PWTextRef path);
    const z48PWString& GetPath() const { return m_path; }
    // Files that belong to a map are called "map_number.extension". The number is the zone of a file of tiles, or the
    // version of the file with which the map is opened.
    z48PWString GetFilePath(uint32_t mapId, uint32_t number, const char16_t* extension) const;
    static bool ParseFilePath(z48PWTextRef path, const char16_t* extension, uint32_t& mapId, uint32_t& number);

    // Before the engine goes online. Files of older formats go, the others are counted. Fails, and tells the host, when
    // the volume has no room for so many bytes, even without the files that are there.
    bool Init(int64_t neededBytes);

    // Owners tell what they write and delete.
    void AddUsedBytes(int64_t count) { m_usedBytes += count; }
    int64_t GetUsedBytes() const { return m_usedBytes; }
    // Deletes old files, at most 2 MB at once, when the user's limit is passed, when the volume has no more room than
    // the engine needs for itself or, with force, in any case. Where the user does not want that, or nothing is left to
    // be deleted, online mode ends: false.
    bool MakeRoom(bool force);

    void RegisterOwner(ITempFileOwner& owner);
    void UnregisterOwner(ITempFileOwner& owner);

private:
    bool HasFreeSpace(int64_t bytes) const;
    bool DeleteOldest(int64_t bytes);
    ITempFileOwner::EAnswer AskOwners(z48PWTextRef path) const;

    IOnlineMode& m_onlineMode;
    z48std::vector<ITempFileOwner*> m_owners;
    z48PWString m_path;
    bool m_initialized = false;
    int64_t m_usedBytes = 0;
};
