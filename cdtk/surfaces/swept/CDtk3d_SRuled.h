// Straight lines between two rails: the point at (u, v) is (1 - u) A(v) + u B(v).
//
// The rails are two circles of one span, or NURBS curves over one range. One of them may be an
// apex: that boundary in u is then a point, and v follows the other rail.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/swept/OwnedCurve.h"

namespace cdtk {
struct Growth;
}

class CDtk3d_SRuled final : public CDtk3d_Surf {
 public:
  using Ptr = std::unique_ptr<CDtk3d_SRuled>;
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kSRuled;

  // u runs from -0.1 to 1.1, but not beyond an apex. v is the parameter of the first rail, or of
  // its NURBS form. Null when a rail has none.
  static Ptr Make(const CDtk3d_Curve& first, const CDtk3d_Curve& second);
  static Ptr Make(const CDtk3d_Curve& first, const Dtk_pnt& apex);
  static Ptr Make(const Dtk_pnt& apex, const CDtk3d_Curve& second);

  const CDtk3d_Curve& FirstRail() const { return *m_rails[0]; }
  const CDtk3d_Curve& SecondRail() const { return *m_rails[1]; }
  // The curve's NURBS form takes the rail's place, as it is; the ranges stay. False without one.
  bool SetFirstRail(const CDtk3d_Curve& curve) { return SetRail(0, curve); }
  bool SetSecondRail(const CDtk3d_Curve& curve) { return SetRail(1, curve); }
  // Chains of Bezier pieces get knots that follow the longer one's control polygon. With `align`,
  // and rulings that are nearly parallel, the rails also slide along these into two parallel
  // planes. True when anything changed: v then runs over the whole new rails.
  bool NormalizeRails(bool align);
  // The carrier's frame, with the normal as Z.
  std::optional<CDtk3d_Axis3> GetPlane(double tolerance) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override { return Copy(); }
  Ptr Copy() const { return std::make_unique<CDtk3d_SRuled>(*this); }
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::optional<CDtk3d_Axis3> GetPosition() const override { return std::nullopt; }
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;
  // The identity, if that carries the other's points over.
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;

  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  // A first derivative of 0.001 or less is taken from a little further inside. An apex moves at
  // 1e-5 of the other rail's speed, as far as derivatives go. Third ones are 0.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  bool EvaluateRaw(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order) const;  // the carrier, to order 3
  double GetParamAspectRatio(const Dtk_2dpnt& uv) const override;

  void SetRange(Along along, double from, double to) override;  // v stays on closed rails
  CDtk2d_Box GetParamBox(bool extended) const override;
  CDtk2d_Box GetExactParamBox() const override;  // the ranges, v within the rails
  std::optional<Dtk_Range> KnotDomain(Along along) const override;
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;

  // With rangesOnly the rails are prolonged along their end tangents.
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  // Unless rangesOnly, the rails are cut and prolonged to the box. Points keep their parameters.
  Ptr CloneOnRangeWithRails(const CDtk2d_Box& box, bool rangesOnly) const;
  Ptr CloneOnVRange(double from, double to) const;  // the rails are cut, never prolonged

  // Rulings are lines. Along v: exact on the rails and between polynomial ones, without an offset;
  // else within 0.01.
  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;

 private:
  CDtk3d_SRuled(std::unique_ptr<CDtk3d_Curve> first, std::unique_ptr<CDtk3d_Curve> second);
  static Ptr ToApex(const CDtk3d_Curve& curve, const Dtk_pnt& apex, bool apexFirst);
  static std::unique_ptr<CDtk3d_Curve> ApexRail(const CDtk3d_CNurbs& rail, const Dtk_pnt& apex);

  size_t ReferenceIndex() const { return Range(kU).startIsPoint ? 1 : 0; }
  const CDtk3d_Curve& ReferenceRail() const { return *m_rails[ReferenceIndex()]; }
  bool HasCircles() const;
  bool SetRail(size_t index, const CDtk3d_Curve& curve);
  void ReadRangeFromRails();
  bool EvaluateOffset(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order, double distance) const;

  bool SetRailsOver(const Dtk_Range& range);
  bool SetRailsAlike(const CDtk3d_CNurbs& main, const CDtk3d_Curve* other);
  Dtk_Range LengthenRails(const cdtk::Growth& growth, bool lineOnly);
  bool SpaceRailsByPolygon();
  bool AlignRails();

  std::array<OwnedCurve, 2> m_rails;
};
