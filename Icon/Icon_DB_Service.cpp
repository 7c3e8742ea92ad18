/*
 * Holds the icon files in one list and hands each request to the file concerned. m_Resources is
 * sorted by resource id, with the engine's id 0 in front, and owns its entries; lookups give out
 * plain pointers that end with UnregisterResource. Drawing, measuring and removing find the file
 * by asking each in turn for the icon, while CheckIcon goes by the group in the id. Most requests
 * first check that the engine's file is open.
 */
#include "Icon/Icon_DB_Service.h"

#include <algorithm>

#include "Icon/Icon_Id.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"

namespace z48Api::Icon::DB {

EApiResult Service::OpenReadOnlyResource(z48PWTextRef path) {
    if (IsReadOnlyResourceOpen()) return KInUse;
    // A closed engine resource is still in the list and has to leave it before another comes in.
    UnregisterResource(gReadOnlyResId);
    auto resource = std::make_unique<Resource>(gReadOnlyResId);
    if (const EApiResult code = resource->Open(path)) return code;
    Z48_ASSERT_AS(resource->GetResId() == gReadOnlyResId, "m_Resources.back()->GetResId() == gReadOnlyResId");
    // No id is lower than 0, so the front is its place.
    m_Resources.insert(m_Resources.begin(), std::move(resource));
    return KNoError;
}

bool Service::IsReadOnlyResourceOpen() const {
    const Resource* resource = FindResource(gReadOnlyResId);
    return resource && resource->IsOpen();
}

void Service::CloseReadOnlyResource() {
    // The entry stays in the list, closed, until the next opening.
    if (Resource* resource = FindResource(gReadOnlyResId)) resource->Close();
}

int32_t Service::RegisterResource(const z48PWString& path) {
    auto resource = std::make_unique<Resource>(Resource::GetUserResId(path));
    if (resource->Open(path) != KNoError) {
        Z48_LOG(Error, "Error open RW Icon database");
        return -1;
    }
    // Asked only now: the id made from the path is for new files, and an existing or replaced one
    // may bear another.
    const uint32_t id = resource->GetResId();
    // With 0, 12 and 40 in the list, 20 goes before 40. One with an equal id goes ahead of the
    // older one, so FindResource meets it first.
    const auto place = std::find_if(m_Resources.begin(), m_Resources.end(),
                                    [id](const auto& other) { return other->GetResId() >= id; });
    m_Resources.insert(place, std::move(resource));
    return static_cast<int32_t>(id);
}

void Service::UnregisterResource(uint32_t resourceId) {
    // Destroys the resource as well. An unknown id changes nothing.
    std::erase_if(m_Resources, [=](const auto& resource) { return resource->GetResId() == resourceId; });
}

Resource* Service::FindResource(uint32_t resourceId) const {
    for (const auto& resource : m_Resources) {
        if (resource->GetResId() == resourceId) return resource.get();
    }
    return nullptr;
}

Resource* Service::FindResourceOf(int32_t id) const {
    for (const auto& resource : m_Resources) {
        if (resource->HasIcon(id)) return resource.get();
    }
    return nullptr;
}

int32_t Service::AddIcon(z48PWTextRef path, uint32_t resourceId, bool keepFileBytes) {
    Resource* resource = FindResource(resourceId);
    return resource ? resource->AddIconFromFile(path, keepFileBytes) : KBadArgument;
}

EApiResult Service::RemoveIcon(int32_t id) {
    if (!IsReadOnlyResourceOpen()) return KIoError;
    Resource* resource = FindResourceOf(id);
    return resource ? resource->RemoveIcon(id) : KNotFound;
}

EApiResult Service::CheckIcon(int32_t id) const {
    if (!IsReadOnlyResourceOpen()) return KNotAllowed;
    Resource* resource = FindResource(GetGroup(id));
    return resource && resource->HasIcon(id) ? KNoError : KNotFound;
}

int32_t Service::GetIconCount() const {
    if (!IsReadOnlyResourceOpen()) return KNotAllowed;
    uint32_t count = 0;
    for (const auto& resource : m_Resources) count += resource->GetIconCount();
    return static_cast<int32_t>(count);
}

int32_t Service::GetIconIdByIndex(int32_t index) const {
    if (!IsReadOnlyResourceOpen() || index < 0) return -1;
    auto ordinal = static_cast<uint32_t>(index);
    for (const auto& resource : m_Resources) {
        if (ordinal < resource->GetIconCount()) return resource->GetIconIdAt(ordinal);
        // Skips a whole file. With 100 and 5 icons, index 102 becomes ordinal 2 in the second
        // file. The ids come in order because the list is sorted.
        ordinal -= resource->GetIconCount();
    }
    return -1;
}

EApiResult Service::LoadIcon(z48POffscreen& target, const BaseIconImpl& icon) {
    if (!IsReadOnlyResourceOpen()) return KIoError;
    Resource* resource = FindResourceOf(icon.GetId());
    return resource ? resource->DrawIcon(target, icon.GetId()) : KNotFound;
}

EApiResult Service::GetIconSize(TScreenSize& size, const BaseIconImpl& icon) {
    if (!IsReadOnlyResourceOpen()) return KIoError;
    Resource* resource = FindResourceOf(icon.GetId());
    return resource ? resource->GetImageSize(size, icon.GetId()) : KNotFound;
}

}  // namespace z48Api::Icon::DB
