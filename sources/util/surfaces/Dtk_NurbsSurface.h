// A B-spline surface, polynomial or rational, of any degrees.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "numeric/BSplineSurface.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/surfaces/Dtk_Surface.h"

// What a surface is made of. In each direction the sum of the multiplicities is the number of
// points + degree + 1. No weights, only ones or only zeros: a polynomial surface.
struct Dtk_NurbsSurfaceDefinition {
  struct Direction {
    uint32_t degree = 0;
    Dtk_tab<double> knots{};  // each distinct value once, rising
    Dtk_tab<uint8_t> multiplicities{};
  };
  Direction u{}, v{};
  Dtk_tab<Dtk_tab<Dtk_pnt>> points{};  // one row for each u index
  Dtk_tab<Dtk_tab<double>> weights{};
  Dtk_TypeId typeBeforeConversion = DTK_TYPE_NURBS_SURFACE;
};

// The same with every knot repeated, and with point (i, j) at i * points along v + j.
struct Dtk_NurbsSurfaceArrays {
  uint32_t uDegree = 0, vDegree = 0;
  Dtk_tab<double> uKnots{}, vKnots{};
  Dtk_tab<Dtk_pnt> points{};
  Dtk_tab<double> weights{};
  Dtk_TypeId typeBeforeConversion = DTK_TYPE_NURBS_SURFACE;
};

// The surface runs over its whole knot ranges. One whose ends are not clamped keeps its knots and
// points as given: Dtk_TrimNurbsSurfaceToDomain cuts it to the part where it is complete.
//
// Several files hold the class: construction and data here, evaluation in _Evaluate, knots and
// cutting in _Knots, its record in _Stream.
class Dtk_NurbsSurface : public Dtk_Surface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_NURBS_SURFACE;

  // Null for what is no surface: counts that don't fit, falling knots, a zero among the weights, a
  // degree above 254, inner knots more than degree + 1 times. End knots are cut down to that.
  static Dtk_NurbsSurfacePtr Create(const Dtk_NurbsSurfaceDefinition& definition);
  static Dtk_NurbsSurfacePtr Create(Dtk_NurbsSurfaceArrays arrays);
  // In the form that Spline() answers.
  static Dtk_NurbsSurfacePtr Create(const BSplineSurface& spline,
                                    Dtk_TypeId typeBeforeConversion = kTypeId);
  static Dtk_NurbsSurfacePtr Create(const Dtk_NurbsSurface& other) {
    return new Dtk_NurbsSurface(other);
  }

  // --- Data; an index beyond the end throws "Out Of Range" ---
  uint32_t GetDegree(Along along) const { return Knots(along).degree; }
  size_t GetNumPoints(Along along) const {
    return GetKnotVector(along).size() - GetDegree(along) - 1;
  }
  const Dtk_tab<double>& GetKnotValues(Along along) const {
    return Knots(along).knots;
  }  // distinct
  const Dtk_tab<uint8_t>& GetKnotMultiplicities(Along along) const {
    return Knots(along).multiplicities;
  }
  const std::vector<double>& GetKnotVector(Along along) const;  // in full
  bool IsClamped(Along along) const;

  uint32_t GetUDegree() const { return GetDegree(Along::kU); }
  size_t GetNumUPoints() const { return GetNumPoints(Along::kU); }
  size_t GetNumUKnots() const { return GetKnotValues(Along::kU).Count(); }
  double GetUKnotValue(size_t i) const { return GetKnotValues(Along::kU)[i]; }
  uint8_t GetUKnotMultiplicity(size_t i) const { return GetKnotMultiplicities(Along::kU)[i]; }
  const std::vector<double>& GetUKnotVector() const { return GetKnotVector(Along::kU); }
  uint32_t GetVDegree() const { return GetDegree(Along::kV); }
  size_t GetNumVPoints() const { return GetNumPoints(Along::kV); }
  size_t GetNumVKnots() const { return GetKnotValues(Along::kV).Count(); }
  double GetVKnotValue(size_t i) const { return GetKnotValues(Along::kV)[i]; }
  uint8_t GetVKnotMultiplicity(size_t i) const { return GetKnotMultiplicities(Along::kV)[i]; }
  const std::vector<double>& GetVKnotVector() const { return GetKnotVector(Along::kV); }

  const Dtk_tab<Dtk_pnt>& GetPoints() const {
    return m_points;
  }  // (i, j) at i * GetNumVPoints() + j
  const Dtk_pnt& GetPoint(size_t i, size_t j) const { return m_points[IndexOf(i, j)]; }
  void SetPoint(size_t i, size_t j, const Dtk_pnt& point);
  double GetWeight(size_t i, size_t j) const { return IsRational() ? m_weights[IndexOf(i, j)] : 1; }
  bool IsRational() const { return !m_weights.IsEmpty(); }
  Dtk_NurbsSurfaceArrays GetArrays() const;
  // The surface in the form of the numerical core: (w x, w y, w z, w) when it is rational.
  const BSplineSurface& Spline() const { return m_spline; }

  // The kind of surface that this is the form of; its own for a surface made as such.
  Dtk_TypeId GetTypeBeforeConversion() const { return m_typeBeforeConversion; }
  void SetTypeBeforeConversion(Dtk_TypeId type) { m_typeBeforeConversion = type; }

  // In a closed direction any parameter is brought into the range by whole turns. Until somebody
  // says otherwise, a direction is closed when its first and last points meet within 1e-8.
  bool IsUClosed() const override { return Closes(Along::kU); }
  bool IsVClosed() const override { return Closes(Along::kV); }
  void SetClosed(Along along, bool closed);
  void SetUClosed(bool closed) { SetClosed(Along::kU, closed); }
  void SetVClosed(bool closed) { SetClosed(Along::kV, closed); }

  // --- Evaluation ---
  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override;
  // A parameter less than 1e-5 of the range beyond an end becomes that end; in a closed direction
  // others go round. What is still outside stays.
  double IntoRange(Along along, double t) const;
  // dtkErrorOutOfRange where IntoRange leaves a parameter outside. Derivatives go on there,
  // as the extension says; a rational surface has them up to the total order 3. Where the weights
  // add up to 0: dtkErrorCannotCompute.
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension extension = {}) const override;
  int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                          std::span<Dtk_dir> table, Dtk_Extension extension = {}) const override;
  // Within the knot ranges of a clamped surface only. On a knot they are those from its left.
  Dtk_Result<Dtk_dir> EvaluateUDerivative(double u, double v) const;
  Dtk_Result<Dtk_dir> EvaluateVDerivative(double u, double v) const;
  // What Dtk_Extension::kTangentLine gives. Outside the ranges, orders that the first-order
  // extension lacks are zero.
  Dtk_Result<Dtk_dir> EvaluateExtendedDerivative(double u, double v, int uOrder, int vOrder) const;
  int EvaluateExtendedDerivatives(double u, double v, const DerivativeOrders& orders,
                                  std::span<Dtk_dir> table) const;
  // The attribute set can switch the weights off beyond the range of u or of v.
  bool IsOverweightCancelled(double u, double v, Dtk_Extension extension) const;
  const Dtk_NurbsSurface* ReadNurbs() const override { return this; }

  // --- Knots: the shape stays. What can't be done is dtkErrorCannotCompute and changes nothing ---
  int InsertKnot(Along along, double knot, size_t times, double snapTolerance);
  // How often it was removed: as long as no coordinate of any point moves by more than the
  // tolerance.
  int RemoveKnot(Along along, double knot, int times, double tolerance);
  // A copy without inner knots that occur as often as the degree. Null when there are none, and
  // when one of them is a crease.
  Dtk_NurbsSurfacePtr RemoveC0Knots(double tolerance) const;
  int MapKnotsOntoBox(const Dtk_Domain& box);  // rising ranges; the surface's domain stays

  // --- Cutting ---
  enum class Side { kLower, kUpper };
  // The surface keeps one side of the parameter; the other one comes back.
  Dtk_Result<Dtk_NurbsSurfacePtr> SplitAt(Along along, double t, Side kept, double snapTolerance);
  // Answers the box, clipped to the knot ranges; a width below 1e-6 grows by 0.1 on each side
  // first. A direction in which clipping leaves less than 0.7 of the box is not cut.
  Dtk_Domain TrimToBox(const Dtk_Domain& box, double snapTolerance);

  // --- New data; dtkErrorCannotCompute, and nothing changes, unless a surface comes of them ---
  int SetArrays(Dtk_NurbsSurfaceArrays arrays);  // all at once, so the counts may change
  int SetUKnotVector(std::span<const double> knots) { return SetKnotVector(Along::kU, knots); }
  int SetVKnotVector(std::span<const double> knots) { return SetKnotVector(Along::kV, knots); }
  int SetKnotVector(Along along, std::span<const double> knots);
  int SetControlNet(const Dtk_tab<Dtk_tab<Dtk_pnt>>& rows);
  int SetWeightsFromRows(const Dtk_tab<Dtk_tab<double>>& rows);

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return Create(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

 private:
  using Direction = Dtk_NurbsSurfaceDefinition::Direction;
  struct Closure {
    std::optional<bool> given, found;
  };

  Dtk_NurbsSurface() = default;  // no surface yet

  const Direction& Knots(Along along) const { return m_directions[static_cast<size_t>(along)]; }
  size_t IndexOf(size_t i, size_t j) const;
  bool Closes(Along along) const;
  void ShapeChanged();
  void StoreInSpline(size_t index);
  int SetRows(Along along, BSpline rows);
  int KeepSide(Along along, double t, Side kept, double snapTolerance);
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const override;

  // The same surface twice: as it is read, and as it is computed with.
  std::array<Direction, 2> m_directions;
  Dtk_tab<Dtk_pnt> m_points;
  Dtk_tab<double> m_weights;
  BSplineSurface m_spline;
  Dtk_TypeId m_typeBeforeConversion = kTypeId;
  mutable std::array<Closure, 2> m_closure;
};

// Cuts a surface that isn't clamped to the part where it is complete, and clamps it there. Closed
// directions stay closed. False when the surface was open and clamped already.
bool Dtk_TrimNurbsSurfaceToDomain(Dtk_NurbsSurface& surface);
