// The value of one property of a layer: a colour, a number, or the width or size that holds at a zoom level.
//
// The type is chosen when the value is made and stays. Inside the engine zoom levels are those of the camera (17 to
// 121); the API counts them from 0.
#pragma once

#include <variant>

#include "Engine/Api/MapLayers.h"
#include "Platform/Core/Z48MemMgr.h"

class z48PStream;

using z48Api::TLayerFont;
using z48Api::TLayerWidth;
using z48Api::TRgba;

// What a layer may have values for. What a colour serves depends on the layer: the border and the inside of a road,
// text and halo of a name. The numbers are part of the keys in scheme files.
enum ELayerProperty : uint8_t {
    eColor0,
    eColor1,
    eColor2,
    eColor3,
    eWidthPerZoom,
    eFloat0,
    eFloat1,
    eInteger0,
    eInteger1,
    eFontPerZoom,
    eIntegerPerZoom,
    ePropertyCount,
};

class CLayerValue final : public z48Api::ILayerValue, public z48PHeapObject {
public:
    // In the order of EType, which scheme files store.
    using TContent = std::variant<TRgba, int32_t, float, TLayerWidth, TLayerFont>;

    CLayerValue() = default;
    explicit CLayerValue(const TContent& content) : m_content(content) {}

    // Null when the value is of another type.
    template <class T>
    const T* As() const {
        return std::get_if<T>(&m_content);
    }
    template <class T>
    bool Set(const T& content) {
        T* const own = std::get_if<T>(&m_content);
        if (own) *own = content;
        return own != nullptr;
    }

    EType GetType() const override { return static_cast<EType>(m_content.index()); }
    z48Api::EApiResult GetColor(TRgba& value) const override { return Answer(value); }
    z48Api::EApiResult GetInteger(int32_t& value) const override { return Answer(value); }
    z48Api::EApiResult GetFloat(float& value) const override { return Answer(value); }
    z48Api::EApiResult GetWidth(TLayerWidth& value) const override;
    z48Api::EApiResult GetFont(TLayerFont& value) const override;
    z48Api::EApiResult SetColor(TRgba value) override { return Take(value); }
    z48Api::EApiResult SetInteger(int32_t value) override { return Take(value); }
    z48Api::EApiResult SetFloat(float value) override { return Take(value); }
    z48Api::EApiResult SetWidth(const TLayerWidth& value) override;
    z48Api::EApiResult SetFont(const TLayerFont& value) override;

    // A byte for the type, then the content. Reading takes whatever type comes.
    bool ReadFromStream(z48PStream& stream);
    bool WriteToStream(z48PStream& stream) const;

private:
    template <class T>
    z48Api::EApiResult Answer(T& value) const {
        const T* const own = As<T>();
        if (own) value = *own;
        return own ? z48Api::KNoError : z48Api::KNotSupported;
    }
    template <class T>
    z48Api::EApiResult Take(const T& value) {
        return Set(value) ? z48Api::KNoError : z48Api::KNotSupported;
    }

    TContent m_content;
};
