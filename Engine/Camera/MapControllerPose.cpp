// Where does the camera stand, and where does it look? Every operation moves it through these, which keep it sound: no
// number that is none gets in, only a camera that looks straight down is 2-D, and the longitude scale is always that of
// the next frame, so that what a pixel shows can be asked at any time.
#include <cstdio>

#include "Engine/Camera/MapController.h"
#include "Platform/Text/CLocale.h"
#include "Platform/Text/NumberText.h"

// The camera's angles come out of a rotation in single precision. Without the noise, a pitch that is read and set again
// and again stays what it is.
float CMapController::GetPitch() const {
    constexpr double kStepsOfDegree = 10000;
    return static_cast<float>(std::round(m_camera.GetAngles().x * kStepsOfDegree) / kStepsOfDegree);
}

TCameraAngles CMapController::GetCameraAngles() const {
    return TCameraAngles{ToRadians(GetPitch()), ToRadians(GetHeading())}.Normalized();
}

void CMapController::SetAngles(TCameraAngles angles) {
    if (!angles.IsFinite()) return;
    angles = angles.Normalized();
    if (!angles.IsStraightDown()) SetTopDown(false);
    if (angles == GetCameraAngles()) return;
    m_camera.SetOrientation(angles.GetOrientation());
    m_camera.UpdateLongitudeScale();
}

void CMapController::SetTopDown(bool topDown) {
    if (topDown == IsTopDown()) return;
    topDown ? m_camera.SetTopDown() : m_camera.ClearTopDown();
    m_camera.SetChanges(m_camera.GetChanges() | C3DCamera::Projection);
    if (topDown) MoveCamera({});  // back from beyond the poles
}

void CMapController::SetCameraPosition(const vec3d& position) {
    if (!IsFinite(position)) return;
    m_camera.SetPosition({GetNearestCopy(position.x, 0), position.y, position.z});
    m_camera.UpdateLongitudeScale();
}

void CMapController::SetHeight(double altitude) {
    const vec3d position = m_camera.GetPosition();
    SetCameraPosition({position.x, altitude, position.z});
}

void CMapController::SetPose(const TCameraPose& pose) {
    SetAngles(pose.angles);
    SetCameraPosition(pose.position);
}

void CMapController::SetViewpoint(const vec3d& position, float pitch, float heading) {
    constexpr int32_t kSmallScreen = 10;
    SetPose({position, {ToRadians(pitch), ToRadians(heading)}});
    KeepPitchAsDefault();
    SyncProjectionWithPitch();
    if (m_camera.GetViewport() == vec2i()) SetScreenSize(kSmallScreen, kSmallScreen);
    m_hasViewpoint = true;
}

// ---- As a text

void CMapController::GetCameraState(std::span<char, 64> text) const {
    const vec3i& position = m_camera.GetPositionFixed();
    const TCameraAngles angles = GetCameraAngles();
    std::fill(text.begin(), text.end(), '\0');
    const z48PCLocaleScope locale;
    const int length = std::snprintf(text.data(), text.size(), "%d %d %d %f %f", position.x, position.y, position.z,
                                     angles.pitch, angles.heading);
    Z48_ASSERT(static_cast<size_t>(length) < text.size());
}

void CMapController::SetCameraState(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    std::array<std::string_view, 5> fields;
    for (std::string_view& field : fields) {
        field = text.substr(0, text.find(' '));
        if (field.empty()) break;
        text.remove_prefix(std::min(field.size() + 1, text.size()));
    }
    if (fields[2].empty()) return;

    // The angles first: a tilted camera may stand where another may not.
    if (!fields[4].empty()) {
        SetAngles({z48ParseDouble(fields[3]), z48ParseDouble(fields[4])});
        SyncProjectionWithPitch();
    }
    const auto read = [&](size_t i) { return static_cast<double>(z48ParseInteger(fields[i])) / kFineUnits; };
    SetCameraPosition({read(0), read(1), read(2)});
}
