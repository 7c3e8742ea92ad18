/*
 * Gives typed access to one style value and moves it to and from streams. Zoom levels are stored
 * as the engine counts them; the getters and setters for widths and fonts shift them by
 * ZoomLevels::kFarthest for the API, while streams carry them unshifted.
 */
#include "Engine/Layers/LayerValue.h"

#include "Engine/Camera/ZoomLevels.h"
#include "Platform/IO/StreamBase.h"

using z48Api::EApiResult;

EApiResult CLayerValue::GetWidth(TLayerWidth& value) const {
    const EApiResult code = Answer(value);
    // Shifted only on success, so a failed call doesn't alter the caller's level.
    if (!code) value.zoomLevel -= ZoomLevels::kFarthest;
    return code;
}

EApiResult CLayerValue::GetFont(TLayerFont& value) const {
    const EApiResult code = Answer(value);
    if (!code) value.zoomLevel -= ZoomLevels::kFarthest;
    return code;
}

EApiResult CLayerValue::SetWidth(const TLayerWidth& value) {
    // The reverse of GetWidth: if kFarthest were 2, level 5 would be stored as 7 and read back as
    // 5.
    return Take(TLayerWidth{value.width, value.outline, value.zoomLevel + ZoomLevels::kFarthest});
}

EApiResult CLayerValue::SetFont(const TLayerFont& value) {
    return Take(TLayerFont{value.size, value.zoomLevel + ZoomLevels::kFarthest});
}

// An unknown type leaves the old value; a stream that ends early has already replaced it.
bool CLayerValue::ReadFromStream(z48PStream& stream) {
    uint8_t type;
    if (!stream.Read(type)) return false;
    switch (static_cast<EType>(type)) {
        case EType::Color:
            return stream.Read(m_content.emplace<TRgba>());
        case EType::Integer:
            return stream.Read(m_content.emplace<int32_t>());
        case EType::Float:
            return stream.Read(m_content.emplace<float>());
        case EType::Width: {
            auto& width = m_content.emplace<TLayerWidth>();
            return stream.Read(width.width) && stream.Read(width.outline) && stream.Read(width.zoomLevel);
        }
        case EType::Font: {
            auto& font = m_content.emplace<TLayerFont>();
            return stream.Read(font.size) && stream.Read(font.zoomLevel);
        }
    }
    return false;
}

bool CLayerValue::WriteToStream(z48PStream& stream) const {
    // The index serves as the type byte, so the order of the alternatives has to match EType.
    if (!stream.Write(static_cast<uint8_t>(m_content.index()))) return false;
    if (const auto* width = As<TLayerWidth>()) {
        return stream.Write(width->width) && stream.Write(width->outline) && stream.Write(width->zoomLevel);
    }
    if (const auto* font = As<TLayerFont>()) return stream.Write(font->size) && stream.Write(font->zoomLevel);
    if (const auto* number = As<float>()) return stream.Write(*number);
    if (const auto* integer = As<int32_t>()) return stream.Write(*integer);
    // Only a colour is left here, hence no test for null. A new alternative needs its own branch
    // above.
    return stream.Write(*As<TRgba>());
}
