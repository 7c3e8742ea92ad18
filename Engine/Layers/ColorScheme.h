// The style of all layers as a file, and as an editor sees it.
//
//     64 bytes for their owner, zero  check word (4)  a record database with the table "Layers_Prop"
//
// The check word covers the first 32 bytes of the database. The table has a record for each value of each layer, under
// the value's key: the default, then the value as it is.
//
// Engine thread only.
#pragma once

#include <span>

#include "Engine/Api/MapLayers.h"
#include "Platform/Text/StringImpl.h"

class CLayerMgr;
class CLayerTable;
class z48PStream;

class CColorScheme final : public z48Api::IColorScheme {
public:
    explicit CColorScheme(CLayerMgr& manager) : m_manager(manager) {}

    // A scheme that can't be loaded leaves the one that is there.
    z48Api::EApiResult Load(const z48Api::IString& path) override;
    z48Api::EApiResult Save(const z48Api::IString& path, bool overwrite) override;
    void ResetToDefaults() override;
    // The path of the last one that was loaded, or none.
    const z48PWString& GetCurrentName() const { return m_current; }

    int32_t GetGroupsCount() const override;
    const z48Api::IString& GetGroupName(int32_t group) override;
    int32_t GetGroupItemsCount(int32_t group) const override;
    z48Api::ILayer* GetGroupItem(int32_t group, int32_t item) override;
    void ApplyLinks() override;

    // The bytes of a scheme file. Reading changes all layers or none.
    static z48Api::EApiResult Read(std::span<const uint8_t> file, CLayerTable& layers);
    static bool CanRead(z48PWTextRef path);
    static bool Write(z48PStream& stream, const CLayerTable& layers);

private:
    CLayerMgr& m_manager;
    z48PWString m_current;
    z48ApiImpl::CStringImpl m_groupName;
};
