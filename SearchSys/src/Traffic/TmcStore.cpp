#include "SearchSys/src/Traffic/TmcStore.h"

ITmcBlocks::TMessage CTmcStore::GetMessage(ESet set, int32_t index) const {
    const TMessages& messages = GetMessages(set);
    if (index < 0 || index >= GetMessageCount(set)) return {};
    const TTrafficMessageEx& message = messages[static_cast<size_t>(index)];
    return {message.speedEffect, message.position, message.text, message.time};
}

void CTmcStore::Clear(ESet set) {
    z48PMutexLock lock(m_lock);
    Get(set) = {};
    std::erase_if(m_blocks, [&](const TRoadBlock& block) { return block.IsOfUser() == (set == ESet::User); });
}
