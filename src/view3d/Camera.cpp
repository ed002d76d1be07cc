#include "view3d/Camera.h"

#include <QtMath>
#include <algorithm>
#include <cmath>

namespace {

constexpr float PanStep = 0.05f;
constexpr int TurnStep = 5;        // degrees
constexpr float FieldOfView = 45;  // degrees, from top to bottom

int WrapAngle(int degrees) {
    return (degrees % 360 + 360) % 360;
}

// Rounded, so that steps add up to the limit exactly.
float LimitPan(float pan) {
    return std::clamp(std::round(pan * 10000) / 10000, -1.f, 1.f);
}

}  // namespace

Camera::Camera(QVector3D size, const SceneFrame& frame, bool flipped)
    : m_target(frame.IsFlat() ? size / 2 : QVector3D(size.x() / 2, 0, float(frame.radius - frame.wall))),
      m_farDistance(3 * (size.isNull() ? 1 : size.length())),
      m_panScale(std::max({size.x(), size.y(), size.z()})),
      m_home(frame.IsFlat() ? Pose{ZoomSteps / 4, flipped ? 90 : 270, 45, 0, 0}
                            : Pose{ZoomSteps / 2, flipped ? 90 : 270, 60, 0, -0.3f}),
      m_pose(m_home),
      m_atDrag(m_home) {}

Camera::Pose Camera::After(ViewStep step) const {
    using enum ViewStep;
    const auto way = [&](ViewStep more, ViewStep less) { return int{step == more} - int{step == less}; };
    return {std::clamp(m_pose.zoom + way(ZoomOut, ZoomIn), 0, ZoomSteps),
            WrapAngle(m_pose.azimuth + TurnStep * way(RotateLeft, RotateRight)),
            WrapAngle(m_pose.elevation + TurnStep * way(RotateUp, RotateDown)),
            LimitPan(m_pose.panRight + PanStep * float(way(PanRight, PanLeft))),
            LimitPan(m_pose.panUp + PanStep * float(way(PanUp, PanDown)))};
}

void Camera::FitHome(std::span<const QVector3D> points, QSize picture) {
    constexpr int Margin = 16;  // pixels: room for a label
    const QRectF room = QRect({}, picture).adjusted(2 * Margin, Margin, -2 * Margin, -Margin);
    const auto isSeen = [&](QVector3D point) { return room.contains(Project(point, picture).value_or(QPointF())); };
    Reset();
    while (CanStep(ViewStep::ZoomOut) && !std::ranges::all_of(points, isSeen)) Step(ViewStep::ZoomOut);
    m_home = m_pose;
}

void Camera::DragShift(QPoint moved, QSize picture) {
    if (picture.isEmpty()) return;
    const float speed = std::max(GetZoom(), 0.1f);
    m_pose.panRight = LimitPan(m_atDrag.panRight + 3 * speed * float(moved.x()) / float(picture.width()));
    m_pose.panUp = LimitPan(m_atDrag.panUp - 2 * speed * float(moved.y()) / float(picture.height()));
}

void Camera::DragTurn(QPoint moved) {
    m_pose.azimuth = WrapAngle(m_atDrag.azimuth + moved.x() / 2);
    m_pose.elevation = WrapAngle(m_atDrag.elevation + moved.y() / 2);
}

QVector3D Camera::GetDirection(int elevation) const {
    const float theta = qDegreesToRadians(float(elevation)), phi = qDegreesToRadians(float(m_pose.azimuth));
    return {std::cos(phi) * std::sin(theta), std::sin(phi) * std::sin(theta), std::cos(theta)};
}

QVector3D Camera::GetLookedAt() const {
    const QVector3D up = GetDirection(m_pose.elevation - 90);
    const QVector3D right = QVector3D::crossProduct(up, GetDirection(m_pose.elevation));
    return m_target - (up * m_pose.panUp + right * m_pose.panRight) * m_panScale;
}

QVector3D Camera::GetEye() const {
    return GetLookedAt() + GetDirection(m_pose.elevation) * std::lerp(m_farDistance / 20, m_farDistance, GetZoom());
}

// The far plane lies behind the whole scan even from the far distance.
QMatrix4x4 Camera::GetMatrix(QSize picture) const {
    QMatrix4x4 matrix;
    const float aspect = float(picture.width()) / float(std::max(picture.height(), 1));
    matrix.perspective(FieldOfView, aspect, m_farDistance / 1000, 2 * m_farDistance);
    matrix.lookAt(GetEye(), GetLookedAt(), GetDirection(m_pose.elevation - 90));
    return matrix;
}

std::optional<QPointF> Camera::Project(QVector3D point, QSize picture) const {
    const QVector4D clip = GetMatrix(picture) * QVector4D(point, 1);
    if (!(clip.z() > -clip.w())) return std::nullopt;
    return QPointF((1 + clip.x() / clip.w()) * float(picture.width()) / 2,
                   (1 - clip.y() / clip.w()) * float(picture.height()) / 2);
}
