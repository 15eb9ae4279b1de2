// A placement or transform: three axes, an origin and a uniform scale.
#pragma once

#include <span>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class Dtk_matrix;

// A local point (x, y, z) lies at scale * (x X + y Y + z Z) + origin: axes and origin are columns,
// and A * B applies B first. Nothing keeps the axes orthogonal, of length 1 or right-handed.
class Dtk_transfo : public Dtk_Object {
 public:
  Dtk_transfo() = default;  // the identity
  Dtk_transfo(const Dtk_dir& x, const Dtk_dir& y, const Dtk_dir& z, const Dtk_pnt& origin,
              double scale = 1)
      : m_x(x), m_y(y), m_z(z), m_origin(origin), m_scale(scale) {}
  explicit Dtk_transfo(const Dtk_matrix& matrix);             // 3x3 or 4x4
  explicit Dtk_transfo(std::span<const double, 13> numbers);  // X, Y, Z, origin, scale
  static Dtk_SmartPtr<Dtk_transfo> Create() { return new Dtk_transfo(); }
  static Dtk_SmartPtr<Dtk_transfo> Create(const Dtk_transfo& other) {
    return new Dtk_transfo(other);
  }

  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }

  const Dtk_dir& GetXdir() const { return m_x; }
  const Dtk_dir& GetYdir() const { return m_y; }
  const Dtk_dir& GetZdir() const { return m_z; }
  const Dtk_pnt& GetOrigin() const { return m_origin; }
  double GetScale() const { return m_scale; }
  void SetXdir(const Dtk_dir& x) { m_x = x; }
  void SetYdir(const Dtk_dir& y) { m_y = y; }
  void SetZdir(const Dtk_dir& z) { m_z = z; }
  void SetOrigin(const Dtk_pnt& origin) { m_origin = origin; }
  void SetScale(double scale) { m_scale = scale; }
  void ScaleBy(double factor) { m_scale *= factor; }
  void SetLinearPartFrom(const Dtk_transfo& other);  // all but the origin
  void ResetDiagonal();                              // X.x, Y.y, Z.z and the scale become 1

  [[nodiscard]] Dtk_pnt TransformPoint(const Dtk_pnt& p) const;
  [[nodiscard]] Dtk_dir TransformDir(const Dtk_dir& v) const;  // scaled, but not shifted
  friend Dtk_transfo operator*(const Dtk_transfo& a, const Dtk_transfo& b);
  int Invert();  // 0; -1 when there is no finite inverse, and then the transform stays

  bool operator==(const Dtk_transfo& other) const;
  bool IsIdentity() const { return *this == Dtk_transfo(); }
  bool IsRightHanded() const;
  bool HasUniformAxes(double tolerance) const;  // compares their squared lengths
  void TranslateInLocalAxes(const Dtk_dir& v);  // without the scale
  Dtk_matrix ToMatrix() const;                  // 4x4, the scale multiplied in

  void SetRotationFromQuaternion(double x, double y, double z, double w);  // the scale stays
  void SetAxisRotation(const Dtk_dir& axis, double angle);  // about the origin, with scale 1
  void RotateInXYPlane(double angle);                       // about its own Z axis

 private:
  Dtk_dir m_x{1, 0, 0}, m_y{0, 1, 0}, m_z{0, 0, 1};
  Dtk_pnt m_origin;
  double m_scale = 1;
};

// Axes and origins number by number, for blends of placements. Scales are ignored; the result's
// is 1.
Dtk_transfo operator+(const Dtk_transfo& a, const Dtk_transfo& b);
Dtk_transfo operator-(const Dtk_transfo& a, const Dtk_transfo& b);
Dtk_transfo operator*(const Dtk_transfo& transform, double factor);
Dtk_transfo operator/(const Dtk_transfo& transform, double divisor);

using Dtk_transfoPtr = Dtk_SmartPtr<Dtk_transfo>;
