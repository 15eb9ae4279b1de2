// Poles, weights and knots of a NURBS curve in space or in the plane: what CDtk3d_CNurbs and
// CDtk2d_CNurbs hold. A shape is a value and always sound: two poles or more, all finite, no weight
// of 0, rising knots over a range that isn't empty. What could break that answers with nothing.
//
// n poles of order k have n + k knots. The knot range runs from knot k - 1 to knot n; with periodic
// knots it runs to the last knot, and the poles wrap round. Open ends need not be clamped.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "cdtk/base/CurveValues.h"
#include "cdtk/base/Tolerances.h"
#include "numeric/BSpline.h"

struct CDtk_NurbsForm {
  bool periodic = false;      // periodic knots
  bool uniform = false;       // the knots were generated at equal steps
  bool interpolated = false;  // the poles were computed through points; only carried along
};

// Tables as they come, not yet checked.
template <class Pnt>
struct CDtk_NurbsData {
  int order = 0;
  std::vector<Pnt> poles{};
  std::vector<double> weights{};  // none, all 0 or all 1: polynomial
  std::vector<double> knots{};    // none: equal steps over [0, 1]
  CDtk_NurbsForm form{};
};

template <class Pnt>
class CDtk_NurbsShape {
 public:
  using Data = CDtk_NurbsData<Pnt>;

  // Two poles at the origin, over [0, 1].
  CDtk_NurbsShape();

  // Nothing for tables that are too short or unsound, and for periodic knots whose first spans
  // don't repeat the last ones. Surplus weights and knots are dropped. An order above the pole
  // count is lowered to it, with new knots. Periodic knots that are clamped count as not periodic.
  static std::optional<CDtk_NurbsShape> Make(Data data);
  // From a spline whose points have the coordinates of Pnt, or these times a weight and the weight.
  static std::optional<CDtk_NurbsShape> FromSpline(const BSpline& spline, CDtk_NurbsForm form = {});
  // The straight way over [0, 1].
  static std::optional<CDtk_NurbsShape> Straight(const Pnt& from, const Pnt& to);

  int PoleCount() const { return static_cast<int>(m_data.poles.size()); }
  int Order() const { return m_data.order; }
  bool IsRational() const { return !m_data.weights.empty(); }
  const CDtk_NurbsForm& Form() const { return m_data.form; }
  uint32_t FlagWord() const;  // as the dump file has it

  // An index outside the poles means the nearest end.
  const Pnt& Pole(int index) const { return m_data.poles[Nearest(index)]; }
  double Weight(int index) const { return IsRational() ? m_data.weights[Nearest(index)] : 1.0; }
  const Pnt& FirstPole() const { return m_data.poles.front(); }
  const Pnt& LastPole() const { return m_data.poles.back(); }
  std::span<const Pnt> Poles() const { return m_data.poles; }
  std::span<const double> Weights() const { return m_data.weights; }  // none unless rational
  std::span<const double> Knots() const { return m_data.knots; }
  double Knot(int index) const { return m_data.knots[static_cast<size_t>(index)]; }
  const Data& Tables() const { return m_data; }

  double KnotStart() const { return m_spline.knots.front(); }
  double KnotEnd() const { return m_spline.knots.back(); }
  double KnotLength() const { return KnotEnd() - KnotStart(); }
  // A limit on parameter differences as it holds here: it shrinks with a knot range below 1.
  double ParameterLimit(double limit) const;

  // The same curve with the same parameters, clamped at both ends of the knot range, periodic knots
  // unrolled. Its points are weighted when the shape is rational.
  const BSpline& Spline() const { return m_spline; }
  bool IsClamped() const;

  // Of shapes with the same poles, those are one curve. Its range may differ.
  bool HasSameBasis(const CDtk_NurbsShape& other) const;
  bool IsDegenerate() const;  // all poles lie on the first
  bool EndPolesMeet() const;
  // All poles lie on the way from the first to the last: the curve doesn't run past its ends.
  bool IsStraight(double tolerance) const;
  double PolygonLength() const;

  // The point and its derivatives up to the order, 3 at most; the others are 0. Outside the knot
  // range the end polynomials go on.
  CDtk_CurvePoint<Pnt> Evaluate(double t, int order) const;
  double WeightAt(double t) const;

  // An index outside the poles, and a point that isn't finite, change nothing.
  void SetPole(int index, const Pnt& pole);

  // The same curve in other tables. Every point keeps its parameter, unless the name says
  // otherwise.

  [[nodiscard]] CDtk_NurbsShape Clamped() const;
  // Clamped. An order that isn't higher leaves the order as it is.
  [[nodiscard]] CDtk_NurbsShape Raised(int order) const;
  // t becomes KnotStart() + KnotEnd() - t.
  [[nodiscard]] CDtk_NurbsShape Reversed() const;
  // The knot range stretched to [start, end]. Nothing unless start < end.
  std::optional<CDtk_NurbsShape> Reparametrized(double start, double end) const;
  // On finer knots of the same order, which are first stretched to this knot range. Nothing when
  // they lack one of the present knots.
  std::optional<CDtk_NurbsShape> Refined(std::vector<double> knots, bool periodic = false) const;

  // The curve of that order on those knots that meets this one at their Greville parameters: the
  // same curve whenever they can carry it. Nothing when they don't determine one.
  std::optional<CDtk_NurbsShape> Interpolated(int order, std::vector<double> knots,
                                              bool periodic = false) const;

 private:
  explicit CDtk_NurbsShape(Data data);
  size_t Nearest(int index) const;

  Data m_data;
  BSpline m_spline;
};

extern template class CDtk_NurbsShape<Dtk_pnt>;
extern template class CDtk_NurbsShape<Dtk_2dpnt>;

// Takes out the poles that have no say because their knots, order + 1 of them, are all equal.
template <class Pnt>
void DropIdlePoles(CDtk_NurbsData<Pnt>& data);

using CDtk3d_NurbsData = CDtk_NurbsData<Dtk_pnt>;
using CDtk2d_NurbsData = CDtk_NurbsData<Dtk_2dpnt>;
using CDtk3d_NurbsShape = CDtk_NurbsShape<Dtk_pnt>;
using CDtk2d_NurbsShape = CDtk_NurbsShape<Dtk_2dpnt>;

// The foot of an inner pole on the line through the poles before and behind it.
template <class Pnt>
Pnt BetweenNeighbours(std::span<const Pnt> poles, size_t index) {
  const Pnt& before = poles[index - 1];
  return poles[index].ProjectOnLine({before, (poles[index + 1] - before).GetNormalized()});
}
