#include "Engine/Managers/Labels/LabelMgr.h"

#include <algorithm>

#include "Engine/Api/Icon.h"
#include "Engine/Graphics/Hardware/TextureAtlas.h"
#include "Engine/Graphics/IconImage.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/Unbuilt.h"

namespace {

constexpr uint32_t kSymbolTextures = 100;
constexpr float kTableLoad = 0.8f;

constexpr int32_t kScreenMargin = 3;
// Names stand to the right of their points, so those far out on the left still show. In pixels at the scale 1.
constexpr int32_t kPointReachLeft = 150;
constexpr int32_t kPointReach = 20;

}  // namespace

CLabelMgr::CLabelMgr(CRenderer& renderer) : m_renderer(renderer) {
    m_renderer.RegisterObserver(this);
    SetDpi(m_renderer.GetSceneMgr().GetDisplayDpi());
}

CLabelMgr::~CLabelMgr() {
    m_renderer.UnregisterObserver(this);
    for (auto& entry : m_symbolTextures) {
        if (!entry.IsFree()) m_renderer.FreeTexture(entry.data);
    }
}

bool CLabelMgr::Init() {
    m_atlasLarge.reset(new CTextureAtlas(m_renderer, TColorFormat::Rgba4444, 1024, 512));
    if (!m_atlasLarge) return false;
    m_atlasSmall.reset(new CTextureAtlas(m_renderer, TColorFormat::Rgba, 32, 256));
    return m_atlasSmall && m_symbolTextures.Init(kSymbolTextures, kTableLoad);
}

void CLabelMgr::OnResetContext() {
    if (m_atlasLarge) m_atlasLarge->ForgetTexture();
    if (m_atlasSmall) m_atlasSmall->ForgetTexture();
    m_symbolTextures.Clear();
}

uint32_t CLabelMgr::GetSymbolTexture(const z48Api::IIcon& icon, const TTextureParam& param) {
    const uint64_t key = uint64_t{static_cast<uint32_t>(icon.GetId())} << 32 |
                         uint64_t{z48Saturate<uint16_t>(param.width)} << 16 | z48Saturate<uint16_t>(param.height);
    if (const auto* known = m_symbolTextures.Find(key)) return known->data;

    const z48POffscreen* const image = GetIconImage32(icon, {param.width, param.height});
    if (!image) return kNoDeviceObject;
    uint32_t texture = m_renderer.CreateTextureFromOffscreen(*image, ETextureOwner::LabelMgr, param);
    if (texture == kNoDeviceObject) return texture;
    auto* const entry = m_symbolTextures.Add(key, [this](auto& oldest) {
        m_renderer.FreeTexture(oldest.data);
        return true;
    });
    if (entry) return entry->data = texture;
    m_renderer.FreeTexture(texture);
    return kNoDeviceObject;
}

void CLabelMgr::SetDpi(const vec2i& dpi) {
    m_dpi = std::max({dpi.x, dpi.y, kLeastDpi});
}

void CLabelMgr::SetSymbolMetrics(const TSymbolMetrics& symbols) {
    m_symbolAnchor = {z48Round<int32_t>(symbols.anchorX), z48Round<int32_t>(symbols.anchorY)};
}

void CLabelMgr::SetScreenRect(const recti& rect) {
    m_view->screen = m_view->innerScreen = rect;
    m_view->innerScreen.Deflate(kScreenMargin, kScreenMargin);
}

void CLabelMgr::UpdateViewRect() {
    const int32_t scale = z48Round<int32_t>(m_renderer.GetScale());
    m_view->pointArea = m_view->screen;
    m_view->pointArea.Inflate(kPointReach * scale, kPointReach * scale);
    m_view->pointArea.minX = m_view->screen.minX - kPointReachLeft * scale;
}

bool CLabelMgr::IsInViewRect(vec2i& point) const {
    point = m_renderer.WorldToScreen(point);
    return m_view->pointArea.Contains(point);
}

void CLabelMgr::CollectLabels() {
    Z48_UNBUILT();
}
void CLabelMgr::PrepareFrame() {
    Z48_UNBUILT();
}
void CLabelMgr::Draw(bool /*streetPass*/, bool /*areaPass*/) {
    Z48_UNBUILT();
}
void CLabelMgr::DrawDeferredPois() {
    Z48_UNBUILT();
}

void CLabelMgr::ClearLabels(bool /*releaseSources*/) {
    Z48_UNBUILT();
}
void CLabelMgr::RemoveStaleLabels() {
    Z48_UNBUILT();
}
void CLabelMgr::RemoveOwnedLabels() {
    Z48_UNBUILT();
}
void CLabelMgr::RemoveRoadBlockLabels() {
    Z48_UNBUILT();
}
void CLabelMgr::RemoveSpecialLabels() {
    Z48_UNBUILT();
}

void CLabelMgr::ClearLabelCache() {
    Z48_UNBUILT();
}
void CLabelMgr::ClearLabelMaps() {
    Z48_UNBUILT();
}
void CLabelMgr::ShiftLabels(int32_t /*dx*/, int32_t /*dy*/) {
    Z48_UNBUILT();
}
void CLabelMgr::RequestNamesOnMove() {
    Z48_UNBUILT();
}
void CLabelMgr::RequestNamesOnRefresh() {
    Z48_UNBUILT();
}
