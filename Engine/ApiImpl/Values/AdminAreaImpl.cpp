#include "Engine/ApiImpl/Values/AdminAreaImpl.h"

#include <algorithm>
#include <tuple>

using namespace z48Api;

namespace z48ApiImpl {

void CAdminAreaImpl::SetSecondTexts(const IString& joined) {
    std::u16string_view rest = TextOf(joined).View();
    if (rest.empty()) return;
    for (CStringImpl& text : secondTexts) {
        const size_t end = std::min(rest.find(u'\x7'), rest.size());
        text.Text().Assign(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

bool CAdminAreaImpl::IsLess(const IAdminArea& other) const {
    const auto& area = static_cast<const CAdminAreaImpl&>(other);
    return std::tie(keyA, keyB) < std::tie(area.keyA, area.keyB);
}

}  // namespace z48ApiImpl
