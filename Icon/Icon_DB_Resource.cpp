/*
 * Keeps icons as records of a database file and decodes them for drawing. The id given at
 * construction decides how Open works: the engine's file is attached for reading through a cached
 * stream, while a user's file may be created, repaired or replaced. Afterwards m_id is the id
 * found in the file. GetImageSize and DrawIcon both fetch their record through ReadRecord. The
 * icon table works on m_database, so that must be opened first, and changes to the icons are
 * followed by a flush.
 */
#include "Icon/Icon_DB_Resource.h"

#include "Icon/Icon_DB_Picture.h"
#include "Icon/Icon_Id.h"
#include "Icon/Icon_Loader.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/CachedFileStream.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/LostSectors.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Image/CVGMgr.h"
#include "Platform/Image/ImageReader.h"
#include "Platform/Time/Time.h"

namespace z48Api::Icon::DB {
namespace {

// Lower ones are kept for icons that come with the engine.
constexpr uint32_t kFirstUserResId = 10;

constexpr bool IsUserResId(uint32_t id) {
    return id >= kFirstUserResId && id <= kGroupMask;
}

// Pins still name the icons of a damaged file: they must not find others under those ids.
uint32_t GetOtherUserResId(uint32_t id) {
    constexpr uint32_t kOthers = kGroupMask - kFirstUserResId;
    // The step runs from 1 to kOthers, one less than the number of user ids, so the walk around
    // the range can't end where it began. If kGroupMask were 255, id 250 and step 20 would give 10
    // + (240 + 20) % 246 = 24. The id passed in must itself be a user id, or the subtraction
    // wraps.
    const uint32_t step = 1 + static_cast<uint32_t>(z48PTime::GetCurrentTime().GetSeconds()) % kOthers;
    return kFirstUserResId + (id - kFirstUserResId + step) % (kOthers + 1);
}

EApiResult DecodeImage(z48POffscreen& image, const IconRecordReader& icon, z48POffscreen::PColorDepth depth,
                       z48POffscreen::PColorTypes type) {
    constexpr auto kMemory = z48POffscreen::typeMemory;
    const std::span<const uint8_t> bytes = icon.GetBytes();
    z48PBinMem stream(bytes);
    bool isRead;
    switch (icon.GetType()) {
        case IconFormat::Bmp:
            isRead = image.LoadBMPFromStream(stream, kMemory, depth, type, 1);
            break;
        case IconFormat::Jpeg:
            isRead = image.LoadJpegFromBuffer(bytes, kMemory, depth, type, 1);
            break;
        case IconFormat::Png:
            isRead = image.LoadPNGFromMemory(bytes, kMemory, depth, type, 1);
            break;
        default:
            // IconPicture has already turned GIF and TGA files into PNG or JPEG. Vector icons get
            // this code from GetImageSize, while DrawIcon draws them another way.
            return KNotSupported;
    }
    return isRead ? KNoError : KIoError;
}

// As large as the target.
bool DrawVectorIcon(z48POffscreen& image, const IconRecordReader& icon, const z48POffscreen::TInfo& target) {
    const z48PVec2<float> size(static_cast<float>(target.width), static_cast<float>(target.height));
    z48PBinMem stream(icon.GetBytes());
    CCVGMgr icons;
    z48POffscreen drawn;
    // Drawn at the target's size first, then converted to its depth and colour order.
    return icons.LoadCvgStream(stream) && icons.RenderFitted(drawn, z48POffscreen::typeMemory, size) &&
           image.Convert(drawn, z48POffscreen::typeMemory, target.depth, false, nullptr, target.type, 1);
}

}  // namespace

uint32_t Resource::GetUserResId(z48PWTextRef path) {
    // The mask keeps the id within the group bits, and the reserved ones move up by ten: 3 becomes
    // 13. Different paths may share an id.
    const uint32_t id = z48PWString(path).Hash() & kGroupMask;
    return IsUserResId(id) ? id : id + kFirstUserResId;
}

EApiResult Resource::Open(z48PWTextRef path) {
    Close();
    if (m_id != gReadOnlyResId) return OpenUserFile(z48PWString(path));
    // Frames ask for these, and several lie on one sector: nobody waits twice for one that is lost.
    constexpr uint32_t kCacheSize = 64 * 1024, kChunkSize = 4096;
    constexpr float kLoad = 0.7f;
    auto file = std::make_unique<z48PCachedFileStream>(false, kCacheSize, kChunkSize, kLoad);
    file->Open(path, z48PBinFile::ReadOnly);
    if (!m_database.Attach(std::move(file), 0, true) || !m_icons.Open(m_database)) {
        Close();
        return KResourceMissing;
    }
    m_id = m_icons.GetResId();
    return KNoError;
}

// Tries the least drastic way first. A whole file is simply opened; after refused reads the lost
// sectors are cleared and all starts over; otherwise the file is put aside and a new one gets what
// can be read. If that fails, too, the file is used as it is.
EApiResult Resource::OpenUserFile(const z48PWString& path) {
    // A start that was cut short may have left an empty file.
    if (z48PFileUtils::GetFileSize(path) <= 0) return CreateUserFile(path);

    const z48PWString aside = z48PFileUtils::GetDamagedPath(path);
    // Noted before the file is touched, so that a different count later tells of refusals during
    // this attempt.
    const uint32_t refusals = z48PRetry::CountRefusals();
    // True when the table could be opened, even if it is damaged further on. m_id is then the
    // file's own id.
    const bool hasIds = OpenUserFile(path, false);
    if (hasIds && m_icons.IsWhole()) return KNoError;
    // Lets go of the file before it is repaired or renamed.
    m_database.Discard();
    if (z48PRetry::CountRefusals() != refusals && z48PClearLostSectors(path)) return OpenUserFile(path);
    if (z48PFileUtils::PutAsideDamaged(path, refusals)) {
        // The id in the damaged file could not be read, so the new file must not take the one that
        // the path suggests. With a readable id m_id stays, and the rescued icons keep their ids.
        if (!hasIds) m_id = GetOtherUserResId(m_id);
        const EApiResult code = CreateUserFile(path);
        if (code != KNoError || !hasIds || TakeRest(aside)) return code;
        // Without room for a copy the icons stay where they are.
        m_database.Discard();
        // The damaged file replaces the new, incomplete one, and the last line opens it again.
        z48PFileUtils::RenameFile(aside, path, true);
    }
    return OpenUserFile(path, false) || OpenUserFile(path, true) ? KNoError : KIoError;
}

bool Resource::OpenUserFile(const z48PWString& path, bool readOnly) {
    // The range check refuses a file that bears a reserved id, such as the engine's. m_id changes
    // only when all three have succeeded, so a failure leaves the former id for the caller to go
    // on from.
    if (m_database.Open(path, readOnly) && m_icons.Open(m_database) && IsUserResId(m_icons.GetResId())) {
        m_id = m_icons.GetResId();
        return true;
    }
    m_database.Discard();
    return false;
}

bool Resource::TakeRest(const z48PWString& damagedFile) {
    // Stays false if the step breaks off before its end, and the caller then goes back to the
    // damaged file.
    bool isTaken = false;
    z48PTryStep([&] {
        z48PDbDatabase database;
        IconTable icons;
        // The old file is only read. The icons count as taken once the new file is flushed, since
        // the caller relies on it from then on.
        isTaken =
            database.Open(damagedFile, true) && icons.Open(database) && m_icons.TakeRest(icons) && m_database.Flush();
    });
    return isTaken;
}

EApiResult Resource::CreateUserFile(const z48PWString& path) {
    z48PFileUtils::CreateFolder(path);
    if (m_database.Create(path) && m_icons.Create(m_database, m_id) && m_database.Flush()) return KNoError;
    // Asked before Discard closes the database. It tells a file that was made but not finished,
    // which is deleted, from one that could not be made.
    const bool wasMade = m_database.is_open();
    m_database.Discard();
    if (wasMade) z48PFileUtils::DeleteFile(path);
    return KIoError;
}

int32_t Resource::AddIconFromFile(z48PWTextRef path, bool keepFileBytes) {
    if (!IsOpen()) return KNotAllowed;
    int32_t id;
    IconPicture picture;
    // The content decides first. Only what can't be decoded is judged by its extension, and a
    // "cvg" file is stored byte for byte without being parsed.
    if (picture.Load(path, keepFileBytes)) {
        id = m_icons.AddRecord(picture.GetBytes(), picture.GetFormat());
    } else {
        z48PWString extension(path);
        z48PFileUtils::GetFileExt(extension);
        if (extension.CompareNoCase(u"cvg") != 0) return KNotSupported;
        z48PBinFile file(path, z48PBinFile::ReadOnly);
        CMemBuffer bytes;
        if (!file.IsOpen() || !z48PReadAll(file, bytes)) return KNotFound;
        id = m_icons.AddRecord({bytes.GetData(), bytes.GetSize()}, IconFormat::Vector);
    }
    if (id >= 0) m_database.Flush();
    return id;
}

EApiResult Resource::RemoveIcon(int32_t id) {
    if (m_id == gReadOnlyResId) return KNotSupported;
    return m_icons.Delete(static_cast<uint32_t>(id)) && m_database.Flush() ? KNoError : KIoError;
}

int32_t Resource::GetIconIdAt(uint32_t ordinal) {
    auto icon = m_icons.Begin();
    while (icon && ordinal-- > 0) icon.Next();
    // The walk starts at the first record each time, so a high ordinal costs more. Ordinal 2 takes
    // two steps and answers the third icon.
    return icon ? static_cast<int32_t>(icon.GetKey()) : -1;
}

EApiResult Resource::ReadRecord(IconRecordReader& record, int32_t id) {
    if (!IsOpen()) return KNotAllowed;
    const auto icon = m_icons.Find(static_cast<uint32_t>(id));
    if (!icon) return KNotFound;
    return m_icons.ReadRecord(icon, record) ? KNoError : KIoError;
}

EApiResult Resource::GetImageSize(TScreenSize& size, int32_t id) {
    IconRecordReader icon;
    // KNoError is zero, so any other code leaves at once.
    if (const EApiResult code = ReadRecord(icon, id)) return code;
    z48POffscreen image;
    // The whole picture is decoded to learn its size. On failure the caller's size is left as it
    // was.
    const EApiResult code = DecodeImage(image, icon, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR);
    if (code == KNoError) size = {image.GetWidth(), image.GetHeight()};
    return code;
}

EApiResult Resource::DrawIcon(z48POffscreen& target, int32_t id) {
    IconRecordReader icon;
    if (const EApiResult code = ReadRecord(icon, id)) return code;
    z48POffscreen image;
    if (icon.GetType() == IconFormat::Vector) {
        if (!DrawVectorIcon(image, icon, target.GetInfo())) return KIoError;
    } else if (const EApiResult code = DecodeImage(image, icon, target.GetColorDepth(), target.GetColorType())) {
        return code;
    }
    return FillWithImage(target, image) ? KNoError : KFailed;
}

}  // namespace z48Api::Icon::DB
