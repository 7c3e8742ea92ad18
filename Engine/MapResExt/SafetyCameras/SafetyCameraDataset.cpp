/*
 * Reads one camera file in two ways: through the spatial index, for drawing and for alarms, and
 * kind by kind, for landmark lists. Opening parses the kinds that stand before the database, which
 * also tells where the database begins; the table then calls back for its own parts. A search of
 * the table comes back through IsAreaRelevant, load_node and ProcessNode, and whether it draws or
 * looks for alarms depends on the search that m_cameras holds at that moment. Both ways build
 * cameras with ReadPlace and FillCamera and move the same database stream, so a position in it
 * doesn't outlast a call to either.
 */
#include "Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h"

#include <algorithm>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/MapRes/AlarmSearch.h"
#include "Engine/MapRes/Buildings/BuildingDataset.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/BitStream.h"
#include "Platform/IO/BufferedFile.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/ObjectTypeNames.h"

using namespace z48Api;

namespace {

// Given to the file when it is opened, and also the size of the array that load_node keeps on the
// stack.
constexpr uint32_t kWindow = 1024;

}  // namespace

// ProcessNode casts each group to this type unchecked, so load_node must not return another one.
struct CSafetyCameraDataset::TNode final : z48PDbItemGroup {
    size_t GetMemoryUsage() const override { return cameras.size() * sizeof(CSafetyCameraItem); }

    z48std::vector<CSafetyCameraItem> cameras;
};

CSafetyCameraDataset::CSafetyCameraDataset(CSafetyCamera& cameras) : IMapResExtDataset(cameras), m_cameras(cameras) {}

CSafetyCameraDataset::~CSafetyCameraDataset() {
    // Has to happen here: by the time the base destructor runs, the table and the results are
    // gone.
    Close();
}

// --- Opening

bool CSafetyCameraDataset::LoadDatabase(z48PStream& stream) {
    int64_t database = 0;
    // The database gets a file object of its own, opened anew from the path, because it goes on
    // reading long after this call.
    auto file = std::make_unique<z48PBufferedBinFile>();
    // Kept apart because UpdateStrings may replace the shown name, while IsCopyOf must compare
    // what the files themselves say.
    m_storedName = GetHeader().name.Text();
    m_isTight = m_storedName.View().find(u"Taiwan") != std::u16string_view::npos;
    // ReadKinds must come first, since it sets the position at which the database is attached.
    return ReadKinds(stream, database) && file->Open(GetPath(), z48PBinFile::ReadOnly, kWindow) &&
           m_database.Attach(std::move(file), database, true) && m_table.Open(m_database, u"DatasetData");
}

bool CSafetyCameraDataset::ReadKinds(z48PStream& stream, int64_t& databasePosition) {
    const bool isOld = GetHeader().majorVersion == 6;
    uint32_t size = 0, unused = 0, count = 0;
    if (isOld) {
        // Widened before multiplying: 0x40000000 values times 4 would wrap to 0 in 32 bits, and
        // nothing would be skipped.
        if (!stream.Read(size) || !stream.Read(unused) || !stream.Skip(int64_t{unused} * 4)) return false;
    }
    const uint32_t entrySize = isOld ? 12 : 8;
    // Checked before memory is reserved, so that a damaged count can't ask for gigabytes. With 100
    // bytes left, version 7 allows 12 entries (96 bytes) and refuses 13 (104).
    if (!stream.Read(count) || int64_t{count} * entrySize > stream.GetRemaining()) return false;
    m_categoryIndex.clear();
    m_categoryIndex.reserve(count);
    for (; count > 0; --count) {
        TCategoryCount kind{};
        if (!stream.Read(kind.categoryId) || (isOld && !stream.Read(unused)) || !stream.Read(kind.items)) return false;
        m_categoryIndex.push_back(kind);
    }
    // Version 6 stores where the database begins; in version 7 it follows the last kind directly,
    // so the stream must not have been moved since.
    databasePosition = isOld ? GetBegin() + TExtDatasetHeader::kSize + size : stream.Tell();
    return true;
}

bool CSafetyCameraDataset::ReadCategoryIndex(z48PStream& stream) {
    uint16_t count = 0;
    if (!stream.Read(count)) return false;
    m_lists.clear();
    for (; count > 0; --count) {
        TCameraList list{};
        if (!stream.Read(list.categoryId) || !stream.Read(list.offset)) return false;
        m_lists.push_back(list);
    }
    // FetchItems looks kinds up with a binary search, which needs this order.
    std::ranges::sort(m_lists, {}, &TCameraList::categoryId);
    return true;
}

bool CSafetyCameraDataset::ReadLanguages(z48PStream& stream) {
    // Noted before the outlines are skipped, so that LoadCoverage can come back for them when they
    // are asked for.
    m_coveragePosition = stream.Tell();
    uint8_t count = 0;
    if (!SkipCoverage(stream) || !stream.Read(count)) return false;
    m_languages.clear();
    for (; count > 0; --count) {
        TLanguageCode language;
        // The bytes go straight into the object, so its size and layout are part of the file
        // format.
        if (stream.Read(&language, sizeof language) != sizeof language) return false;
        language.Normalize(0);
        // No language may be dropped or moved, even a useless one: its index is what FillCamera
        // uses to pick a field of a text.
        m_languages.push_back(language);
    }
    return true;
}

// --- Texts

bool CSafetyCameraDataset::UpdateStrings() {
    const TLanguageCode wanted = m_cameras.GetView().GetTextLanguage();
    size_t best = 0;
    int32_t bestScore = 0;
    for (size_t i = 0; i < m_languages.size(); ++i) {
        const int32_t score = TLanguageCode::MatchScore(wanted, m_languages[i]);
        // Only a better score wins, so the first of equals is kept: scores 0, 3, 3 choose index 1.
        // When nothing matches, index 0 stays, the first language of the file.
        if (score <= bestScore) continue;
        best = i;
        bestScore = score;
    }

    const int32_t nameId = GetObjectTypeStringId(static_cast<int32_t>(GetHeader().contentId));
    if (nameId >= 0) {
        const char16_t* const text = m_cameras.GetView().FindString(nameId);
        z48PWString title(GetPath());
        z48PFileUtils::GetFileTitle(title);
        // A name that the user's language lacks is replaced by the title of the file. With a
        // negative id the name isn't touched at all.
        SetName(text ? text : title.c_str());
    }
    m_access.Reset();
    // Compares indexes: going from 0 to 2 asks for the texts to be read anew, staying at 2
    // doesn't.
    return std::exchange(m_language, best) != best;
}

// --- The area that the file covers

bool CSafetyCameraDataset::SkipCoverage(z48PStream& stream) const {
    uint32_t polygons = 0, size = 0;
    if (!stream.Read(polygons)) return false;
    // Packed outlines come with their size in bytes and are passed over in one go. Older ones have
    // to be walked, each with its number of points and 8 bytes a point: three points take 4 + 24
    // bytes.
    if (GetHeader().majorVersion > 6) return stream.Read(size) && stream.Skip(size);
    for (; polygons > 0; --polygons) {
        if (!stream.Read(size) || int64_t{size} * 8 > stream.GetRemaining() || !stream.Skip(int64_t{size} * 8)) {
            return false;
        }
    }
    return true;
}

bool CSafetyCameraDataset::TCoverage::IsCovered(const vec2i& place) const {
    // The box is the cheap test and spares most distant places the walk along the outline.
    return box.Contains(place) && z48PGeometry2D::IsPointInPolygon<int32_t>(outline, place);
}

bool CSafetyCameraDataset::LoadCoverage(z48std::vector<TCoverage>& coverage) {
    coverage.clear();
    if (!m_table.is_open() || !m_database.SeekTo(m_coveragePosition)) return false;
    z48PStream& stream = m_database.GetStream();
    uint32_t count = 0, size = 0;
    const bool isPacked = GetHeader().majorVersion > 6;
    // An outline takes two bytes at least.
    if (!stream.Read(count) || (isPacked && !stream.Read(size)) || count > stream.GetRemaining() / 2) return false;
    // One bit stream runs through all packed outlines, as each begins where the one before has
    // ended.
    z48PBitStream packed(stream);
    for (; count > 0; --count) {
        TCoverage& polygon = coverage.emplace_back();
        if (!(isPacked ? ReadPackedOutline(packed, polygon.outline) : ReadOutline(stream, polygon.outline))) {
            // All or nothing: outlines that were read well are dropped too, so a caller never
            // takes a part for the whole area.
            coverage.clear();
            return false;
        }
        polygon.box.SetFromPoints(polygon.outline);
    }
    return true;
}

bool CSafetyCameraDataset::ReadOutline(z48PStream& stream, z48std::vector<vec2i>& outline) {
    uint32_t count = 0;
    // Keeps a damaged count from reaching resize, which would allocate for it before a single
    // point is read.
    if (!stream.Read(count) || int64_t{count} * 8 > stream.GetRemaining()) return false;
    outline.resize(count);
    return std::ranges::all_of(outline, [&](vec2i& point) { return stream.Read(point.x) && stream.Read(point.y); });
}

// Each point but the first as its way from the one before.
bool CSafetyCameraDataset::ReadPackedOutline(z48PBitStream& stream, z48std::vector<vec2i>& outline) {
    uint16_t count = 0;
    if (!stream.ReadCompactInt16(count, false)) return false;
    vec2i point;
    // The count has 16 bits and points are added one by one, so a wrong count ends at the first
    // failed read and needs no check beforehand.
    for (; count > 0; --count) {
        uint32_t dx = 0, dy = 0;
        if (!stream.ReadCompactInt32(dx, true) || !stream.ReadCompactInt32(dy, true)) return false;
        // Steps are signed: 100, 200 and then 5, -3 give the points 100, 200 and 105, 197.
        point += vec2i(static_cast<int32_t>(dx), static_cast<int32_t>(dy));
        outline.push_back(point);
    }
    return true;
}

// --- Cameras

bool CSafetyCameraDataset::ReadPlace(z48PBitStream& stream, TRecord& record) const {
    uint32_t x = 0, y = 0, text = 0;
    if (!stream.ReadCompactInt32(x, false) || !stream.ReadCompactInt32(y, false) ||
        !stream.ReadCompactInt32(text, true)) {
        return false;
    }
    const vec2i origin = m_table.GetArea().GetMin();
    // Places are stored as unsigned distances from the lowest corner of the table's area. The sum
    // is made in 64 bits and clamped: 2000000000 + 200000000 becomes 2147483647 instead of
    // wrapping to a negative place.
    record.place = {z48Saturate<int32_t>(int64_t{origin.x} + x), z48Saturate<int32_t>(int64_t{origin.y} + y)};
    record.text = static_cast<int32_t>(text);
    return true;
}

// Moves the stream when the camera has a text.
bool CSafetyCameraDataset::FillCamera(const TRecord& record, CSafetyCameraItem& camera) {
    // The low nine bits are the direction, the next two are switches: 0x65A is direction 90,
    // two-way and in miles.
    constexpr uint16_t kDirection = 0x1FF, kTwoWay = 0x200, kInMiles = 0x400;
    // The category must exist before its cameras are read. A camera of an unknown one counts as a
    // failure, and that costs load_node its whole group.
    CMapResExtCategory* const category = m_cameras.GetCategory(record.categoryId);
    z48PWString text;
    if (!category || (record.text != -1 && !m_table.GetTexts()->GetString(static_cast<uint32_t>(record.text),
                                                                          m_database.GetStream(), text))) {
        return false;
    }
    // A space at the end of the whole text stands for miles too, so it is tested before one
    // language is picked from it. For cameras from FetchItems, which have no flags, it is the only
    // sign.
    camera = CSafetyCameraItem({.direction = record.flags & kDirection,
                                .isTwoWay = (record.flags & kTwoWay) != 0,
                                .isInMiles = (record.flags & kInMiles) != 0 || text.View().ends_with(u' ')});
    // Comes after the assignment above, which replaces the whole item and would wipe out what is
    // set here.
    camera.Set(GetId(), record.place, CBuildingDataset::GetTextField(text.View(), m_language), category);
    return true;
}

std::unique_ptr<z48PDbItemGroup> CSafetyCameraDataset::load_node(z48PStream& stream, uint32_t count) {
    constexpr int32_t kSystemError = 2;
    std::array<uint8_t, kWindow> buffer;
    z48PBitStream packed(stream, buffer);
    // Two passes are needed: the records are packed one after another, and fetching a text moves
    // the stream below them. All records are therefore read before the first text.
    z48std::vector<TRecord> records;
    const auto read = [&](TRecord& record) {
        uint32_t categoryId = 0;
        const bool isRead = ReadPlace(packed, record) && packed.ReadCompactInt16(record.flags, false) &&
                            packed.ReadCompactInt32(categoryId, false);
        record.categoryId = static_cast<int32_t>(categoryId);
        return isRead;
    };
    bool isSound = true;
    while (isSound && records.size() < count) isSound = read(records.emplace_back());

    auto node = std::make_unique<TNode>();
    // Sized once, so the cameras are filled in place and don't move afterwards.
    if (isSound) node->cameras.resize(records.size());
    for (size_t i = 0; isSound && i < records.size(); ++i) isSound = FillCamera(records[i], node->cameras[i]);
    if (isSound) return node;
    Z48_RAISE(excFileRead, kSystemError);
    Z48_LOG(Error, "Safety item loading failed: %d", kSystemError);
    return nullptr;
}

auto CSafetyCameraDataset::FetchItems(uint32_t first, uint32_t count, uint32_t categoryId) -> TItems {
    const auto list = std::ranges::lower_bound(m_lists, categoryId, {}, &TCameraList::categoryId);
    // The search gives the first list that isn't below the wanted id, which may belong to another
    // kind. An empty result also stands for failed reads, so callers can't tell the two apart.
    if (list == m_lists.end() || list->categoryId != categoryId || !m_table.is_open()) return {};
    uint32_t known = 0;
    if (!m_database.SeekTo(m_table.GetDataPosition() + list->offset) || !m_database.GetStream().Read(known)) return {};

    // Collected first, because reading a camera moves the stream away from the list.
    z48std::vector<int64_t> positions;
    {
        z48PBitStream packed(m_database.GetStream());
        int64_t position = m_table.GetItemsPosition();
        // Summed in 64 bits: first 10 with the largest count would wrap to 9. With 5 known, first
        // 2 and count 10, the cameras 2, 3 and 4 are taken.
        const uint64_t end = std::min<uint64_t>(known, uint64_t{first} + count);
        for (uint32_t i = 0; i < end; ++i) {
            uint32_t step = 0;
            if (!packed.ReadCompactInt32(step, true)) return {};
            // Each step counts from the camera before, so those ahead of the first wanted one must
            // be read as well. From 1000, the steps 40, 25, -10 lead to 1040, 1065 and 1055.
            position += static_cast<int32_t>(step);
            if (i >= first) positions.push_back(position);
        }
    }
    TItems items;
    for (const int64_t position : positions) {
        TRecord record;
        // The lists lead to place and text only; the kind is known from the list, and the flags
        // stay 0.
        record.categoryId = static_cast<int32_t>(categoryId);
        auto camera = std::make_unique<CSafetyCameraItem>();
        if (!m_database.SeekTo(position)) return {};
        z48PBitStream packed(m_database.GetStream());
        if (!ReadPlace(packed, record) || !FillCamera(record, *camera)) return {};
        items.push_back(std::move(camera));
    }
    return items;
}

// --- The view and the alarms

bool CSafetyCameraDataset::LoadVisibleItems(const z48PEnvelopei& area) {
    const ICategoryFilter* const shown = m_cameras.GetView().GetShownCategories();
    // Asks only whether this file is shown at all; ShowCamera then checks each category. Without a
    // view or when hidden, the old results are dropped.
    if (shown && shown->HasStore(GetId())) {
        return Z48_LOG_UNLESS(m_table.Search(area, m_visible), "Error loading safety data");
    }
    m_visible.clear();
    return true;
}

bool CSafetyCameraDataset::SearchAlarms(const z48PEnvelopei& area) {
    // Needs the search to be set in m_cameras, or ProcessNode would show the cameras instead. The
    // results are separate from those of the view, so neither search disturbs the other.
    return Z48_LOG_UNLESS(m_table.Search(area, m_alarms), "Error loading safety data");
}

bool CSafetyCameraDataset::IsAreaRelevant(const z48PEnvelopei& cell, const z48PEnvelopei&) {
    // Alarms concern cameras beyond the screen too, so a search takes every cell.
    return m_cameras.GetSearch() || m_cameras.GetView().IsCellVisible(cell);
}

bool CSafetyCameraDataset::ProcessNode(z48PDbItemGroup& group, const z48PEnvelopei& area) {
    IAlarmSearch* const search = m_cameras.GetSearch();
    for (CSafetyCameraItem& camera : static_cast<TNode&>(group).cameras) {
        // A group can reach beyond the area asked for, so alarms test each place against it. For
        // drawing, ShowCamera asks the view instead.
        if (!search) {
            ShowCamera(camera);
        } else if (area.Contains(camera.GetPosition())) {
            ReportCamera(camera, *search);
        }
    }
    return true;
}

void CSafetyCameraDataset::ShowCamera(CSafetyCameraItem& camera) {
    const ISafetyCameraScene& view = m_cameras.GetView();
    CMapResExtCategory& category = *camera.GetCategory();
    const ICategoryFilter* const shown = view.GetShownCategories();
    if (category.IsActive() && shown && shown->Contains(GetId(), category.GetId()) &&
        view.IsPlaceVisible(camera.GetPosition())) {
        category.AddItem(camera);
    }
}

void CSafetyCameraDataset::ReportCamera(const CSafetyCameraItem& camera, IAlarmSearch& search) {
    const vec2i place = camera.GetPosition();
    const int32_t categoryId = camera.GetCategory()->GetId();
    if (!search.Accepts(GetId(), categoryId)) return;
    // A tight file passes 2 instead of 50, to tell apart roads that run close together.
    const std::optional<TPlaceAhead> ahead = search.FindAhead(m_cameras.GetScene(), place, m_isTight ? 2 : 50);
    if (!ahead || ahead->distance > search.GetMaxDistance()) return;
    // Going back along the approach gives where the driver comes from: place 1000, 500 with
    // approach 0, 200 gives 1000, 300. This decides whether the camera looks that way.
    if (!IsWatched(camera.GetView(), place, place - ahead->approach)) return;

    if (auto* const alarm = search.AddAlarm(ahead->distance, IAlarmSearch::EKind::SafetyCamera)) {
        camera.FillLandmark(*camera.GetCategory(), *alarm);
        // Set after FillLandmark, so that the name with the speed is the one that stays.
        alarm->SetName(camera.GetDisplayName());
    }
    // Noted even when no alarm was added, so the balloons don't depend on it.
    m_cameras.NoteAhead(camera, ahead->distance);
}

// --- What is loaded for a view

bool CSafetyCameraDataset::GetBounds(z48PEnvelopei& bounds) const {
    bounds = m_table.GetArea();
    return true;
}

// Views also change when one of them goes, which must not fail. What could not be kept is read again.
bool CSafetyCameraDataset::SaveViewNodes(TMapResExtState& state) {
    if (m_visible.empty()) {
        // An entry from an earlier save must go, or RestoreViewNodes would bring back cameras that
        // are no longer visible.
        ReleaseViewNodes(state);
        return true;
    }
    const EApiResult code = z48ApiImpl::CatchOutOfMemory([&] {
        state.loaded[this] = m_visible;
        return KNoError;
    });
    if (code) m_cameras.ClearAllItems();  // they go with the view
    return code == KNoError;
}

bool CSafetyCameraDataset::RestoreViewNodes(const TMapResExtState& state) {
    // Cleared first, so that nothing of the former view remains. A view without an entry had
    // nothing loaded, which is no failure.
    m_visible.clear();
    const auto saved = state.loaded.find(this);
    if (saved == state.loaded.end()) return true;
    return z48ApiImpl::CatchOutOfMemory([&] {
               m_visible = saved->second;
               return KNoError;
           }) == KNoError;
}

void CSafetyCameraDataset::ReleaseViewNodes(TMapResExtState& state) {
    // The key is the address of this dataset, so an entry must not outlive it: a later dataset at
    // the same address would find it.
    state.loaded.erase(this);
}

// --- As a landmark store

int32_t CSafetyCameraDataset::GetId() const {
    // Made from the header, so it means nothing before that is read, and files with the same
    // content id share it.
    return StoreId::Make(ILandmarkStoreManager::ESafetyCameras, static_cast<int32_t>(GetHeader().contentId));
}

EApiResult CSafetyCameraDataset::GetCategory(ILandmarkCategory& category, int32_t id) {
    // Looks among the categories of all files, so a kind that this file lacks can be found as
    // well.
    const CMapResExtCategory* const known = m_cameras.GetCategory(id);
    if (!known) return KNotFound;
    return z48ApiImpl::CatchOutOfMemory([&] {
        category.Assign(z48ApiImpl::CLandmarkCategoryImpl(id, known->GetName().Text(), known->GetIcon().GetId()));
        return KNoError;
    });
}

EApiResult CSafetyCameraDataset::EnumerateCategories(IList<ILandmarkCategory>& categories) {
    for (const TCategoryCount& kind : m_categoryIndex) {
        const EApiResult code = GetCategories(categories, static_cast<int32_t>(kind.categoryId));
        // A kind without a category is passed over; any other failure ends the list, and what was
        // added stays in it.
        if (code && code != KNotFound) return code;
    }
    return KNoError;
}

EApiResult CSafetyCameraDataset::GetCategories(IList<ILandmarkCategory>& categories, int32_t landmarkId) {
    z48ApiImpl::CLandmarkCategoryImpl category;
    const EApiResult code = GetCategory(category, landmarkId);
    return code ? code : categories.Add(category);
}

EApiResult CSafetyCameraDataset::GetCount(int32_t& count, int32_t categoryId) {
    uint64_t cameras = 0;
    for (const TCategoryCount& kind : m_categoryIndex) {
        if (categoryId == -1 || kind.categoryId == static_cast<uint32_t>(categoryId)) cameras += kind.items;
    }
    // The counts come from the start of the file, without reading a camera. They may be known
    // although the database failed to open, hence the test. The 64-bit sum is clamped: 3000000000
    // gives 2147483647.
    count = IsOpen() ? z48Saturate<int32_t>(cameras) : 0;
    return KNoError;
}

EApiResult CSafetyCameraDataset::FillLandmarks(ILandmarkList& landmarks, int32_t categoryId) {
    if (categoryId == -1) return KNotSupported;
    return z48ApiImpl::CatchOutOfMemory([&] {
        // Set only for another category, so that asking again for the same one can use what was
        // fetched.
        if (categoryId != m_access.GetCategoryId()) m_access.SetDataset(this, categoryId);
        if (!m_access.Fetch()) return KIoError;
        for (uint32_t i = 0; i < GetItemCount(static_cast<uint32_t>(categoryId)); ++i) {
            if (const EApiResult code = landmarks.Add(m_access.GetLandmark(i))) return code;
        }
        return KNoError;
    });
}

EApiResult CSafetyCameraDataset::GetLandmarks(ILandmarkList*& landmarks, int32_t categoryId) {
    const EApiResult code = z48ApiImpl::Make<z48ApiImpl::CLandmarkList>(landmarks);
    // When filling fails, the caller still has the list, perhaps with some landmarks in it.
    return code ? code : FillLandmarks(*landmarks, categoryId);
}

EApiResult CSafetyCameraDataset::Search(ILandmarkList*& landmarks, const TSearch&) {
    // Leaves the caller no stale pointer beside the error.
    landmarks = nullptr;
    return KNotSupported;
}
