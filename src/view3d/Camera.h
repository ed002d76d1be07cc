// From where the 3D view is seen: distance, two angles and a shift, with their limits. The viewer owns it.
#pragma once

#include <QMatrix4x4>
#include <QPoint>
#include <QSize>
#include <optional>
#include <span>

#include "view3d/SceneFrame.h"

enum class ViewStep {
    ZoomIn,
    ZoomOut,
    PanLeft,
    PanRight,
    PanUp,
    PanDown,
    RotateLeft,
    RotateRight,
    RotateUp,
    RotateDown
};

class Camera {
 public:
    // `size`: of the shown volume.
    Camera(QVector3D size, const SceneFrame& frame, bool flipped);

    void Step(ViewStep step) { m_pose = After(step); }
    bool CanStep(ViewStep step) const { return After(step) != m_pose; }
    void Reset() { m_pose = m_home; }
    // Moves the first view back until it shows all of these: a short scan is wider than the usual distance allows.
    void FitHome(std::span<const QVector3D> points, QSize picture);
    // By a pointer that has moved so many pixels since BeginDrag.
    void BeginDrag() { m_atDrag = m_pose; }
    void DragShift(QPoint moved, QSize picture);
    void DragTurn(QPoint moved);

    QVector3D GetEye() const;
    QMatrix4x4 GetMatrix(QSize picture) const;  // from the scene to OpenGL's clip coordinates
    std::optional<QPointF> Project(QVector3D point, QSize picture) const;  // none behind the eye

 private:
    static constexpr int ZoomSteps = 40;

    struct Pose {
        int zoom;                // 0, the nearest, to ZoomSteps
        int azimuth, elevation;  // degrees; elevation 0 looks from above
        float panRight, panUp;   // -1 to 1
        bool operator==(const Pose&) const = default;
    };

    Pose After(ViewStep step) const;
    float GetZoom() const { return float(m_pose.zoom) / ZoomSteps; }
    QVector3D GetDirection(int elevation) const;
    QVector3D GetLookedAt() const;

    QVector3D m_target;
    float m_farDistance, m_panScale;
    Pose m_home, m_pose, m_atDrag;
};
