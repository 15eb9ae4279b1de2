// What all surfaces of revolution have in common: a profile curve that turns about an axis.
#pragma once

#include "sources/util/surfaces/Dtk_RevolutionFrame.h"
#include "sources/util/surfaces/Dtk_Surface.h"

// One parameter is the angle, in radians, by which the profile has turned; the other is the
// profile's own. The surface holds the caller's curve until it is bounded: then it cuts a copy.
// There are derivatives up to the total order 2. A transform that changes angles is refused with
// dtkErrorCannotCompute.
//
// The class has no type id of its own, but dtk_Cast finds it.
class Dtk_TurnedSurface : public Dtk_Surface {
 public:
  virtual Along AngleDirection() const = 0;
  Along ProfileDirection() const { return Across(AngleDirection()); }

  // X and Y have length 1. So has the axis, but for cylinders and cones.
  const Dtk_RevolutionFrame& GetFrame() const { return m_frame; }
  const Dtk_pnt& GetAxisOrigin() const { return m_frame.origin; }
  const Dtk_dir& GetAxisDirection() const { return m_frame.axis; }
  const Dtk_dir& GetZDirection() const { return m_frame.axis; }
  const Dtk_dir& GetXDirection() const { return m_frame.x; }
  const Dtk_dir& GetYDirection() const { return m_frame.y; }
  Dtk_dir UnitAxis() const { return m_frame.axis.GetNormalized(); }
  const Dtk_CurvePtr& GetRevolvedCurve() const { return m_profile; }
  double GetEndPointRadius() const;  // how far the profile's end is from the axis
  // The axis, and the direction of a profile line, get length 1; the bounded region stays.
  void NormalizeDirections();

  size_t GetSize() const override;
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  void UnshareGeometry() override;

  int TrimByDomain(const Dtk_Domain& domain) override;
  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;
  int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                          std::span<Dtk_dir> table, Dtk_Extension extension = {}) const override;

 protected:
  Dtk_TurnedSurface(const Dtk_CurvePtr& profile, const Dtk_RevolutionFrame& frame)
      : m_frame(frame), m_profile(profile) {}
  Dtk_TurnedSurface(const Dtk_TurnedSurface& other);

  // What becomes of the axis under the transform.
  virtual Dtk_dir MovedAxis(const Dtk_transfo& transform) const;

 private:
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  Dtk_RevolutionFrame m_frame;
  Dtk_CurvePtr m_profile;
};
