// Points, orientations, transforms and datum geometry, in part units.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {

struct CSYSTEM_xform_parms;
struct DIRR_plane_parms;
struct POINT_parms;
struct SCALAR_exp_parms;

// Geometry without a member of its own lies in record areas of these codes.
constexpr int32_t kOrientationArea = 0x40010061;  // a link to a MATRIX
constexpr int32_t kPointsArea = 0xC040020;        // points and other numbers

// The directions of X and Y; Z is their cross product.
struct MATRIX : Named<"UGS::MATRIX", RM_entity> {
  MATRIX() = default;
  explicit MATRIX(const Dtk_transfo& orientation);

  FixedSizeTab<double, 6> axes;

  Dtk_transfo GetTransfo() const;  // at the origin

  void Serialize(Flux& f) override;
};

struct POINT : Named<"UGS::POINT", SO> {
  POINT() = default;
  explicit POINT(const Dtk_pnt& position);

  FixedSizeTab<double, 3> coordinates;
  SubBloc<POINT_parms> definition;

  void Serialize(Flux& f) override;
};

struct SCALAR : Named<"UGS::SCALAR", SO> {
  explicit SCALAR(double value = 0);

  double value;
  SubBloc<SCALAR_exp_parms> definition;
  FixedSizeTab<int8_t, 4> firstBytes{-1, -1, -1, -1};  // in format 45, as the others
  FixedSizeTab<int8_t, 5> otherBytes;

  void Serialize(Flux& f) override;
};

struct XFORM : Named<"UGS::XFORM", SO> {
  XFORM() = default;
  explicit XFORM(const Dtk_transfo& placement);

  FixedSizeTab<double, 10> values;  // origin, X, Y, scale
  SubBloc<OM::SubObject> definition;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

// A coordinate system. Its origin and orientation are among its record areas.
struct CSYSTEM : Named<"UGS::CSYSTEM", SO> {
  CSYSTEM() = default;
  CSYSTEM(ShaPtr<MATRIX> orientation, const Dtk_pnt& origin);

  double size = 0;
  SubBloc<CSYSTEM_xform_parms> definition;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

// A datum axis. Its two ends are among its record areas.
struct DAXIS : Named<"UGS::DAXIS", SO> {
  DAXIS() = default;
  // Axis 1, 2 or 3 of an axis system, else 0. The direction leads from one end to the other.
  DAXIS(const Dtk_Axis& axis, int32_t number);

  FixedSizeTab<double, 3> sizes;
  int16_t definition = 0;  // the class of a sub-object; -1, none, in an axis that is written
  int32_t number = 0;
  int8_t flagA = 0, flagB = 0;  // 1 for those of an axis system

  void Serialize(Flux& f) override;
};

// A direction.
struct DIRR : Named<"UGS::DIRR", SO> {
  FixedSizeTab<double, 6> values;
  SubBloc<DIRR_plane_parms> definition;

  void Serialize(Flux& f) override;
};

// A datum plane. Its orientation, origin, normal and corners are among its record areas.
struct DPLANE : Named<"UGS::DPLANE", SO> {
  enum class Use { kFree, kOfAxisSystem };

  DPLANE() = default;
  // A square around the origin, from -halfSize to halfSize.
  DPLANE(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation, double halfSize, Use use);
  // The part of the plane that a surface covers.
  DPLANE(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation, const Dtk_Domain& domain);

  double size = 1;  // 2 for the planes of an axis system
  SubBloc<OM::SubObject> definition;
  int8_t flagA = 0, flagB = 0;  // 1 for the planes of an axis system

  void Serialize(Flux& f) override;

 private:
  using Corners = std::array<std::array<double, 2>, 4>;  // in the plane
  void SetGeometry(const Dtk_pnt& origin, ShaPtr<MATRIX> orientation, const Corners& corners);
};

}  // namespace Dtk_Ugw::UGS
