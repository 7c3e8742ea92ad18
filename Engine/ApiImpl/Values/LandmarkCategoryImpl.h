// A category of places: its id within its store, its name and its icon.
#pragma once

#include "Engine/Api/Landmark.h"
#include "Engine/Api/Serializable.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CLandmarkCategoryImpl final : public z48Api::ILandmarkCategory,
                                    public z48Api::ISerializable,
                                    public z48PHeapObject {
public:
    CLandmarkCategoryImpl() = default;
    CLandmarkCategoryImpl(int32_t id, z48PWTextRef name, int32_t icon)
        : m_id(id), m_name(name), m_icon(z48Api::IconImpl(icon)) {}

    void Assign(const z48Api::ILandmarkCategory& other) override;
    int32_t GetId() const override { return m_id; }
    void SetId(int32_t id) { m_id = id; }
    const CStringImpl& GetName() const override { return m_name; }
    void SetName(const z48Api::IString& name) override { ThrowIfOutOfMemory(m_name.Assign(name)); }
    void SetName(z48PWTextRef name) { m_name.Text().Assign(name); }
    const z48Api::IIcon* GetIcon() const override { return m_icon.Get(); }
    void SetIcon(const z48Api::IIcon& icon) override { m_icon.Assign(icon); }

    // Without the id: the name as a counted string, a byte for the kind of the icon, and the icon. A category without
    // one gets the icon 0.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    int32_t m_id = -1;
    CStringImpl m_name;
    z48Api::CIconContainer m_icon;
};

using CLandmarkCategoryList = CListImpl<z48Api::ILandmarkCategory, CLandmarkCategoryImpl>;

}  // namespace z48ApiImpl
