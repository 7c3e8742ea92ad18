// One file of icons: those that come with the engine, or those that the user has added.
#pragma once

#include "Engine/Api/Types.h"
#include "Icon/Icon_DB_Table.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Image/Offscreen.h"
#include "Platform/Text/DString.h"

namespace z48Api::Icon::DB {

// The icons that come with the engine.
inline constexpr uint32_t gReadOnlyResId = 0;

class Resource final : public z48PHeapObject {
public:
    // The id under which a new file is made, out of those that GetUserResId answers. An existing file has one of its
    // own.
    explicit Resource(uint32_t id) : m_id(id) {}

    // The same for the same path.
    static uint32_t GetUserResId(z48PWTextRef path);

    // The engine's icons must be there and are only read. The user's file is made when it is missing, and only read
    // when the storage can't be written. One whose content is damaged goes on as RWIcon.db.damaged, and a new one takes
    // its place: with the icons that can still be read under their ids, or with another resource id.
    EApiResult Open(z48PWTextRef path);
    void Close() { m_database.Close(); }
    bool IsOpen() const { return m_icons.is_open(); }
    uint32_t GetResId() const { return m_id; }

    // The id of the new icon, or a code. With keepFileBytes an image may be of any size.
    int32_t AddIconFromFile(z48PWTextRef path, bool keepFileBytes);
    EApiResult RemoveIcon(int32_t id);

    bool HasIcon(int32_t id) { return static_cast<bool>(m_icons.Find(static_cast<uint32_t>(id))); }
    // In the order of the ids; -1 behind the last one.
    int32_t GetIconIdAt(uint32_t ordinal);
    uint32_t GetIconCount() const { return m_icons.GetRecordCount(); }

    EApiResult GetImageSize(TScreenSize& size, int32_t id);
    // Over the whole of the target.
    EApiResult DrawIcon(z48POffscreen& target, int32_t id);

private:
    EApiResult OpenUserFile(const z48PWString& path);
    bool OpenUserFile(const z48PWString& path, bool readOnly);
    EApiResult CreateUserFile(const z48PWString& path);
    [[nodiscard]] bool TakeRest(const z48PWString& damagedFile);
    EApiResult ReadRecord(IconRecordReader& record, int32_t id);

    uint32_t m_id;
    z48PDbDatabase m_database;
    IconTable m_icons;
};

}  // namespace z48Api::Icon::DB
