// The two warnings that the host can put over the map: an icon above a text, for a place ahead, and a speed on a round
// sign. All views share their textures; each has boxes of its own. Engine thread only.
#pragma once

#include "Engine/Api/Icon.h"
#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Retry.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"

class CRenderer;
class z48POffscreen;

struct TAlarmBox {
    recti rect{0, 0, 0, 0};  // of the screen: its corner, and how wide it is at least
    int32_t icon = z48Api::IIcon::kNoId;
    z48PWString text;
    TRgba color = 0;  // of the background
    bool isShown = false;
};

struct TVisualAlarms {
    TAlarmBox custom;
    TAlarmBox speed;
};

class CVisualAlarm final : public z48PHeapObject, private IOpenGLStatus {
public:
    explicit CVisualAlarm(CRenderer& renderer);
    ~CVisualAlarm() override;
    CVisualAlarm(const CVisualAlarm&) = delete;
    CVisualAlarm& operator=(const CVisualAlarm&) = delete;

    // What is not shown is not drawn. The size is that of a symbol on the map.
    void RenderCustomAlarmH(const TAlarmBox& alarm, const vec2i& symbolSize, TRgba textColor);
    void RenderSpeedAlarmH(const TAlarmBox& alarm);

private:
    class TStyle;
    struct TPicture {
        uint32_t texture = kNoDeviceObject;
        z48PRetry reading = {};  // of its icon, which leaves the texture empty meanwhile
    };

    void OnResetContext() override;

    vec2i GetMargin() const;
    // These are made when they are first needed. kNoDeviceObject when that fails; the next frame tries again.
    uint32_t GetAlarmBackgroundTextureID();
    uint32_t GetCustomIconTexture(int32_t icon);
    uint32_t GetSpeedIconTexture();
    void Free(TPicture& picture);
    uint32_t GetTexture(TPicture& picture, int32_t icon, bool isTinted);
    uint32_t MakeTexture(const z48POffscreen* image, bool isTinted) const;
    void DrawTexture(const recti& rect, uint32_t texture, TRgba color) const;

    CRenderer& m_renderer;
    TPicture m_background;
    TPicture m_customIcon;
    int32_t m_customIconId = z48Api::IIcon::kNoId;
    TPicture m_speedIcon;
};
