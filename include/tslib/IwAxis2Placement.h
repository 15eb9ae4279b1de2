// A right-handed frame: an origin and the unit axes X and Y. It also stands for the motion that
// takes the global frame there. Angles are in radians.
#pragma once

#include <array>
#include <optional>

#include "include/tslib/IwVector3d.h"

using IwMatrix4 = std::array<std::array<double, 4>, 4>;  // rows; acts on points as columns

struct IwAxes {
  IwVector3d origin;
  IwVector3d x{1, 0, 0};
  IwVector3d y{0, 1, 0};
};

class IwAxis2Placement {
 public:
  // The axes are brought to length 1. Degenerate when one is zero, or when they enclose less than a
  // right angle; the frame then holds what was given.
  IwStatus Set(const IwVector3d& origin, const IwVector3d& x, const IwVector3d& y);
  // X points towards the hint. A zero direction changes nothing.
  void SetFromZAxis(const IwVector3d& origin, const IwVector3d& z,
                    const std::optional<IwVector3d>& xHint = std::nullopt);
  void SetOrigin(const IwVector3d& origin) { m_axes.origin = origin; }

  const IwVector3d& GetOrigin() const { return m_axes.origin; }
  const IwVector3d& GetXAxis() const { return m_axes.x; }
  const IwVector3d& GetYAxis() const { return m_axes.y; }
  IwVector3d GetZAxis() const;
  const IwAxes& GetAxes() const { return m_axes; }

  IwMatrix4 GetMatrix() const;  // from local to global
  std::array<double, 16> GetColumnMajorMatrix() const;
  IwMatrix4 GetMirrorMatrix() const;  // the reflection in the XY plane
  IwVector3d GetEulerAngles() const;  // about X, then about Y, then about Z
  IwAxis2Placement Invert() const;

  IwVector3d MapPointToLocal(const IwVector3d& point) const;
  IwVector3d MapPointToGlobal(const IwVector3d& point) const;
  IwVector3d MapVectorToGlobal(const IwVector3d& vector) const;
  IwVector2d MapPointToLocalUV(const IwVector3d& point) const;
  IwVector3d MapUVToGlobal(const IwVector2d& point) const;
  IwAxis2Placement MapPlacementToGlobal(const IwAxis2Placement& local) const;
  IwVector3d MirrorPoint(const IwVector3d& point) const;

  void Rotate(double angle, const IwVector3d& unitAxis);  // about the global origin
  void RotateAboutAxis(double angle, const IwLine3d& unitAxis);

  void Dump() const;
  void DebugDraw() const;

 private:
  IwAxes m_axes;
};

// Right-handed unit axes: the direction, the hint made perpendicular to it, and the third.
IwResult<std::array<IwVector3d, 3>> IwMakeOrthonormalFrame(
    const IwVector3d& direction, const std::optional<IwVector3d>& hint = std::nullopt);
