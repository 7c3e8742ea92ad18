/*
 * Turns the renderer's states, lights, fog and matrices into calls of OpenGL's fixed functions.
 * What is set stays in the context, so SetDefaultEnvironment gives it a starting point and
 * BeginSurface clears the viewport for new drawing. Enumerations of the engine become OpenGL's
 * constants through a switch or through tables indexed by value, which ties those tables to the
 * order of the enumerators. Matrix methods that select a stack end on the model-view one, where
 * scaling, moving and turning then work. Pushes and pops also record whether the present matrix is
 * one of screen space.
 */
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"

#include <GLES/gl.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

#include "Engine/Graphics/Hardware/OpenGLErrors.h"
#include "Platform/Core/Log.h"

namespace {

constexpr double kDegrees = 180 / std::numbers::pi;

// The place in this list is the value of EDeviceExtension and so the bit in m_extensions. The
// assertion below compares only the counts, not the order.
constexpr std::string_view kExtensionNames[] = {
    "GL_OES_compressed_ETC1_RGB8_texture", "GL_OES_compressed_paletted_texture", "GL_OES_mapbuffer",
    "GL_OES_texture_half_float",           "GL_OES_vertex_array_object",         "GL_IMG_texture_compression_pvrtc",
};
static_assert(std::size(kExtensionNames) == static_cast<size_t>(EDeviceExtension::Count));

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char p, char q) { return lower(p) == lower(q); });
}

GLenum CapabilityOf(ERenderState state) {
    switch (state) {
        case RS_DEPTH_TEST:
            return GL_DEPTH_TEST;
        case RS_STENCIL_TEST:
            return GL_STENCIL_TEST;
        case RS_MULTISAMPLE:
            return GL_MULTISAMPLE;
        case RS_POLYGON_OFFSET:
            return GL_POLYGON_OFFSET_FILL;
        case RS_TEXTURE:
            return GL_TEXTURE_2D;
        case RS_CULL_FACE:
            return GL_CULL_FACE;
        case RS_BLEND:
            return GL_BLEND;
        case RS_LIGHTING:
            return GL_LIGHTING;
        case RS_ALPHA_TEST:
            return GL_ALPHA_TEST;
        case RS_RESCALE_NORMAL:
            return GL_RESCALE_NORMAL;
        case RS_FOG:
            return GL_FOG;
    }
    return GL_INVALID_ENUM;
}

void ToFloats(TRgba color, GLfloat (&channels)[4]) {
    for (GLfloat& channel : channels) {
        // 0x80FF0033 gives 0.2, 0, 1 and about 0.5 for red, green, blue and alpha.
        channel = static_cast<GLfloat>(color & 0xFF) / 255;
        color >>= 8;
    }
}

// Lights shine from a direction. The device sees the world mirrored, see CRenderer::SetMatrices.
void PlaceLight(GLenum light, const vec3& direction) {
    // The 0 at the end makes this a direction instead of a place. OpenGL turns it by the
    // model-view matrix that is loaded at the time of the call, so that matrix has to be set
    // before.
    const GLfloat position[] = {-direction.x, direction.y, direction.z, 0};
    glLightfv(light, GL_POSITION, position);
    glEnable(light);
}

void SetLightLevel(GLenum light, GLenum parameter, float level) {
    const GLfloat color[] = {level, level, level, 1};
    glLightfv(light, parameter, color);
}

}  // namespace

// --- Set-up

void COpenGLRenderer::DetectExtensions() {
    m_extensions = 0;
    const GLubyte* names = glGetString(GL_EXTENSIONS);
    std::string_view rest = names ? reinterpret_cast<const char*>(names) : "";
    while (!rest.empty()) {
        // The last name has no space after it; find then answers npos, and the minimum makes that
        // the rest of the text.
        const size_t length = std::min(rest.find(' '), rest.size());
        for (size_t i = 0; i < std::size(kExtensionNames); ++i) {
            if (EqualsIgnoringCase(rest.substr(0, length), kExtensionNames[i])) {
                SetExtensionSupported(static_cast<EDeviceExtension>(i));
            }
        }
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
}

bool COpenGLRenderer::IsExtensionSupported(EDeviceExtension extension) const {
    return m_extensions >> static_cast<uint32_t>(extension) & 1;
}

void COpenGLRenderer::SetExtensionSupported(EDeviceExtension extension) {
    m_extensions |= 1u << static_cast<uint32_t>(extension);
}

void COpenGLRenderer::SetDefaultEnvironment() {
    ForgetDeviceStates();
    glClearDepthf(1);
    glClearStencil(0);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    // Rows of pixels follow each other without padding. With OpenGL's default of 4 a row of three
    // RGB pixels, 9 bytes, would be taken for 12.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_COLOR_MATERIAL);
    DepthMask(true);
    SetAlphaFunc(0.3f);
    StencilMask(0xFFFFFFFF);
    SetStencilFunc(EStencilFunc::Equal, 0, 0xFFFFFFFF);
    // With the function above and the stencil test on, a pixel is drawn once: the first polygon
    // finds 0 and makes it 1, the next finds 1 and fails until ClearStencil.
    SetStencilOp(EStencilOp::Keep, EStencilOp::Keep, EStencilOp::Increment);
    SetShadeModel(false);
    EnableState(RS_CULL_FACE);
    for (const ERenderState state : {RS_BLEND, RS_DEPTH_TEST, RS_STENCIL_TEST, RS_TEXTURE, RS_ALPHA_TEST, RS_FOG}) {
        DisableState(state);
    }
    GLint pushed = 0;
    // A depth of 1 is the bottom of the stack. At 3 the loop pops twice, each time from both
    // stacks, which therefore have to be pushed in pairs.
    glGetIntegerv(GL_PROJECTION_STACK_DEPTH, &pushed);
    while (--pushed > 0) Set2DProjection(false);
    // Comes after the loop, because PopMatrix writes m_screenSpace.
    m_screenSpace = m_outline = false;
    SetAntialiasing(true);
}

void COpenGLRenderer::HandleHWError(const char* text, int32_t code) {
    const GLenum error = glGetError();
    Z48_LOG(Error, "%s Engine ref %d, Error id %i: %s", text, code, static_cast<int32_t>(error), GetErrorName(error));
    if (!DropErrors()) Z48_LOG(Error, "No active context to execute OpenGL function(s) %d!", code);
}

// --- The frame

void COpenGLRenderer::BeginSurface(const z48Api::TRect& viewport, TRgba background) {
    // glClear obeys the colour mask, so a channel still masked off would keep its old content.
    ColorMask(true, true, true, true);
    glViewport(viewport.x, viewport.y, viewport.width, viewport.height);
    glScissor(viewport.x, viewport.y, viewport.width, viewport.height);
    GLfloat color[4];
    ToFloats(background, color);
    glClearColor(color[0], color[1], color[2], color[3]);
    // glClear ignores the viewport; only the scissor keeps it from clearing beyond.
    glEnable(GL_SCISSOR_TEST);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
    m_deviceColor.isKnown = m_devicePenWidth.isKnown = false;
}

void COpenGLRenderer::SwitchDeviceState(ERenderState state, bool on) {
    on ? glEnable(CapabilityOf(state)) : glDisable(CapabilityOf(state));
}

void COpenGLRenderer::DepthMask(bool on) {
    glDepthMask(on);
}

void COpenGLRenderer::ColorMask(bool red, bool green, bool blue, bool alpha) {
    glColorMask(red, green, blue, alpha);
}

void COpenGLRenderer::StencilMask(uint32_t mask) {
    glStencilMask(mask);
}

void COpenGLRenderer::ClearStencil() {
    glClear(GL_STENCIL_BUFFER_BIT);
}

void COpenGLRenderer::SetStencilFunc(EStencilFunc function, int32_t reference, uint32_t mask) {
    // In the order of EStencilFunc, whose value is the index. The tables in SetStencilOp,
    // SetCullFace and SetMaterial work alike.
    constexpr GLenum kFunctions[] = {GL_ALWAYS, GL_LESS, GL_LEQUAL, GL_GREATER, GL_GEQUAL, GL_EQUAL, GL_NOTEQUAL};
    glStencilFunc(kFunctions[static_cast<size_t>(function)], reference, mask);
}

void COpenGLRenderer::SetStencilOp(EStencilOp fail, EStencilOp depthFail, EStencilOp pass) {
    constexpr GLenum kOperations[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT};
    const auto operation = [&](EStencilOp op) { return kOperations[static_cast<size_t>(op)]; };
    glStencilOp(operation(fail), operation(depthFail), operation(pass));
}

void COpenGLRenderer::SetShadeModel(bool smooth) {
    glShadeModel(smooth ? GL_SMOOTH : GL_FLAT);
}

void COpenGLRenderer::SetAlphaFunc(float reference) {
    // Pixels whose alpha equals the reference are dropped too. This has an effect only while
    // RS_ALPHA_TEST is on.
    glAlphaFunc(GL_GREATER, reference);
}

void COpenGLRenderer::SetPolygonOffset(float factor, float units) {
    // Two zeros leave everything as it is: an offset set before stays until ResetPolygonOffset.
    if (factor == 0 && units == 0) return;
    glPolygonOffset(factor, units);
    EnableState(RS_POLYGON_OFFSET);
}

void COpenGLRenderer::ResetPolygonOffset() {
    DisableState(RS_POLYGON_OFFSET);
}

void COpenGLRenderer::SetCullFace(ECullFace face) {
    constexpr GLenum kFaces[] = {GL_FRONT, GL_BACK, GL_FRONT_AND_BACK};
    glCullFace(kFaces[static_cast<size_t>(face)]);
}

// --- Fog and light

void COpenGLRenderer::EnableFog() {
    glFogf(GL_FOG_MODE, GL_LINEAR);
    EnableState(RS_FOG);
}

void COpenGLRenderer::SetFogParams(float start, float end, TRgba color) {
    GLfloat channels[4];
    ToFloats(color, channels);
    glHint(GL_FOG_HINT, GL_NICEST);
    glFogf(GL_FOG_START, start);
    glFogf(GL_FOG_END, end);
    glFogfv(GL_FOG_COLOR, channels);
}

void COpenGLRenderer::SetMaterial(EMaterialColor which, float r, float g, float b, float a) {
    constexpr GLenum kParameters[] = {GL_AMBIENT, GL_DIFFUSE, GL_SPECULAR};
    const GLfloat color[] = {r, g, b, a};
    glMaterialfv(GL_FRONT_AND_BACK, kParameters[static_cast<size_t>(which)], color);
}

void COpenGLRenderer::SetMaterialShininess(int32_t shininess) {
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, static_cast<GLfloat>(shininess));
}

void COpenGLRenderer::SetAmbientLight(float level) {
    const GLfloat color[] = {level, level, level, 1};
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, color);
}

void COpenGLRenderer::SetSunLight(const vec3& direction, float ambient, float diffuse, float specular) {
    PlaceLight(GL_LIGHT0, direction);
    SetLightLevel(GL_LIGHT0, GL_AMBIENT, ambient);
    SetLightLevel(GL_LIGHT0, GL_DIFFUSE, diffuse);
    SetLightLevel(GL_LIGHT0, GL_SPECULAR, specular);
}

void COpenGLRenderer::SetLightDirection(int32_t light, const vec3& direction) {
    PlaceLight(GL_LIGHT0 + light, direction);
}

// --- Matrices

void COpenGLRenderer::ApplyMatrices() {
    if (!m_matricesChanged) return;
    m_matricesChanged = false;
    glMatrixMode(GL_PROJECTION);
    // Loading replaces the top of each stack and pushes nothing, so this can be repeated without a
    // matching pop.
    glLoadMatrixf(m_view.projection.data());
    glMatrixMode(GL_MODELVIEW);
    glLoadMatrixf(m_view.modelView.data());
}

void COpenGLRenderer::Set2DProjection(bool on) {
    glMatrixMode(GL_PROJECTION);
    // Pushing both stacks stores two bits in m_spaces. From the world, with m_screenSpace false
    // and m_spaces 0, the pushes store 0 and then 1; switching off takes back 1 and then 0, and
    // m_screenSpace is false again.
    on ? PushMatrix() : PopMatrix();
    if (on) glLoadMatrixf(m_view.screenProjection.data());
    glMatrixMode(GL_MODELVIEW);
    on ? PushMatrix() : PopMatrix();
    if (on) glLoadIdentity();
}

void COpenGLRenderer::LoadIdentity() {
    glLoadIdentity();
}

void COpenGLRenderer::PushMatrix() {
    glPushMatrix();
    // There is room for 32 pushes; beyond that the oldest bit is lost.
    m_spaces = m_spaces << 1 | m_screenSpace;
    m_screenSpace = true;
}

void COpenGLRenderer::PopMatrix() {
    glPopMatrix();
    m_screenSpace = m_spaces & 1;
    m_spaces >>= 1;
}

// The frustum is mirrored as the camera's is.
void COpenGLRenderer::SetPerspective(float verticalAngle, float aspect, float near, float far) {
    // The angle is in degrees, and kDegrees makes radians of it. With 90, a near plane at 1 and an
    // aspect of 1.5, height is 1 and width 1.5.
    const float height = static_cast<float>(near * std::tan(verticalAngle / 2 / kDegrees)), width = height * aspect;
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glFrustumf(width, -width, -height, height, near, far);
    glMatrixMode(GL_MODELVIEW);
}

void COpenGLRenderer::LoadModelViewIdentity() {
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
}

void COpenGLRenderer::Scale(const vec3& factors) {
    glScalef(factors.x, factors.y, factors.z);
}

void COpenGLRenderer::Translate(const vec3& eye) {
    // The world moves against the eye. glTranslatef, glScalef and glRotatef multiply from the
    // right, so what is called last acts on a vertex first.
    glTranslatef(-eye.x, -eye.y, -eye.z);
}

void COpenGLRenderer::Rotate(const z48PQuaternion<float>& rotation) {
    double angle = 0;
    vec3 axis;
    rotation.GetAxisAngle(angle, axis);
    // OpenGL looks along the negative z axis; the half turn brings the positive one in front. The
    // second angle comes in radians and is negated because the world turns against the camera.
    glRotatef(180, 0, 1, 0);
    glRotatef(static_cast<GLfloat>(-angle * kDegrees), axis.x, axis.y, axis.z);
}
