// The colour schemes that can be chosen: the full paths of the scheme files in a folder, in ascending order behind an
// empty text, which stands for the engine's own colours. The default scheme is not among them.
//
// Nobody but Reload changes the list. Engine thread only.
#pragma once

#include <utility>

#include "Engine/Api/List.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringImpl.h"

class CInstalledColorSchemesList final : public z48Api::IList<z48Api::IString>, public z48PHeapObject {
    using IString = z48Api::IString;
    using EApiResult = z48Api::EApiResult;

public:
    explicit CInstalledColorSchemesList(const IString& folder);

    // Looks for the files again. False, with the list as it was, when there are none.
    bool Reload();
    const z48PWString& GetDefault() const { return m_default; }  // empty when the folder has none

    int32_t GetCount() const override { return static_cast<int32_t>(m_paths.size()); }
    IString* Get(int32_t index) override { return const_cast<IString*>(std::as_const(*this).Get(index)); }
    const IString* Get(int32_t index) const override;
    EApiResult Get(IString& path, int32_t index) const override;
    void Release() override { delete this; }

    EApiResult Assign(const IList&) override { return z48Api::KNotSupported; }
    EApiResult Add(const IString&) override { return z48Api::KNotSupported; }
    IString* AddNew() override { return nullptr; }
    EApiResult Insert(const IString&, int32_t) override { return z48Api::KNotSupported; }
    EApiResult Remove(int32_t) override { return z48Api::KNotSupported; }
    void Clear() override {}

private:
    z48PWString m_folder;  // ends in '/'
    z48std::vector<z48ApiImpl::CStringImpl> m_paths;
    z48PWString m_default;
};
