// The telephone numbers and web addresses of a place.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IContactInfo {
public:
    // Others are kept as they are given.
    enum EType : int32_t { Telephone = 0, Web = 2 };

    virtual ~IContactInfo() = default;
    [[nodiscard]] virtual EApiResult Assign(const IContactInfo& other) = 0;

    virtual int32_t GetCount() const = 0;
    virtual int32_t GetType(int32_t index) const = 0;
    virtual const IString& GetLabel(int32_t index) const = 0;  // "Tel:"
    virtual const IString& GetValue(int32_t index) const = 0;

    [[nodiscard]] virtual EApiResult Add(int32_t type, const IString& value, const IString& label) = 0;
    [[nodiscard]] virtual EApiResult Set(int32_t index, int32_t type, const IString& value, const IString& label) = 0;
    virtual EApiResult Remove(int32_t index) = 0;
    virtual void Clear() = 0;
};

}  // namespace z48Api
