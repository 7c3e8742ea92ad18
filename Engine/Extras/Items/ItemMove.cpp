/*
 * Carries a move from the request to the new path. Start checks the target and the space and
 * begins the copy, whose end arrives in NotifyComplete. There TakeCopy has the engine relocate the
 * file, and only then does the item get its new path and install again. Until that point the item
 * keeps its old path, so a failed copy leaves it as it was.
 */
#include "Engine/Extras/Items/ItemMove.h"

#include <utility>

#include "Engine/Extras/Items/ContentFile.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"

using namespace z48Api;

EApiResult CItemMove::Start(IExtrasItem::EStorage storage, IProgressListener* listener) {
    if (m_item.GetStorage() == storage) return KAlreadyExists;
    const bool isPrimary = storage == IExtrasItem::EStorage::Primary;
    const z48PWString folder =
        GetTargetFolder(m_item.m_typeCode, isPrimary ? TDataSavePolicy::Primary : TDataSavePolicy::Secondary);
    const z48PWString target = GetFreePath(folder, m_item.m_fileName, m_item.m_storeId);
    // There is one storage only.
    if (target == m_item.m_path.Text()) return KAlreadyExists;
    // A file that would fill the space exactly is refused, too.
    if (m_item.m_availableSize >= z48PSystem::GetSpaceToFill(folder)) return KStorageFull;
    // Has to precede the change of m_target, which a running copy still needs at its end.
    if (IsRunning()) return KCopyRunning;
    z48PFileUtils::CreateFolder(folder);
    m_target = target;
    if (!m_copy.Start(this, m_item.m_path.Text(), target, true)) return KCopyRunning;
    m_listener = listener;
    return KNoError;
}

EApiResult CItemMove::Cancel(const IProgressListener* listener) {
    return IsRunning() && listener == m_listener && m_copy.Cancel() ? KNoError : KBadArgument;
}

int32_t CItemMove::TakeCopy() {
    IOnlineEngine& engine = m_item.m_owner->GetEngine();
    z48PWString name(m_target);  // once the file is there, the item must learn it even without memory
    z48PFileUtils::GetFileName(name);
    if (!engine.RelocateFile(m_item.m_path.Text(), m_target)) return KIoError;
    // The move counts only if the new file is there and the old one has gone.
    const bool isMoved =
        z48PFileUtils::GetFileSize(m_target) >= 0 && z48PFileUtils::GetFileSize(m_item.m_path.Text()) < 0;
    if (!isMoved) return KIoError;
    m_item.m_path.Text() = std::move(m_target);
    m_item.m_fileName = std::move(name);
    m_item.m_owner->OnItemAdded(m_item);
    return m_item.InstallContent() ? KNoError : KNotAvailable;  // it is known by its path
}

// The listener may do everything then, also delete the item.
void CItemMove::NotifyComplete(int32_t code, const IString*) {
    if (code == KNoError && !z48PTryStep([&] { code = TakeCopy(); })) code = KOutOfMemory;
    // The listener is cleared before the call, so IsRunning() is false by then and a new move can
    // start from inside it. Nothing of this object may be used afterwards.
    std::exchange(m_listener, nullptr)->NotifyComplete(code, nullptr);
}
