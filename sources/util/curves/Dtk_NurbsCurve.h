// A B-spline curve, polynomial or rational, of any degree.
#pragma once

#include <cstdint>
#include <vector>

#include "numeric/BSpline.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/curves/Dtk_Curve.h"

// What a curve is made of. The sum of the multiplicities is the number of points + degree + 1. No
// weights, or only zeros: a polynomial curve.
struct Dtk_NurbsDefinition {
  uint32_t degree = 0;
  Dtk_tab<double> knots;  // each distinct value once, rising
  Dtk_tab<uint8_t> multiplicities;
  Dtk_tab<Dtk_pnt> points;
  Dtk_tab<double> weights;
};

// The curve runs over its whole knot range. One whose ends are not clamped keeps its knots and
// points as given, but has no derivatives: cut it with Dtk_TrimNurbsCurveToDomain first.
//
// Several files hold the class: construction and data here, evaluation in _Evaluate, knots and
// degree in _Knots, cutting and conversion in _Trim, joining in _Join.
class Dtk_NurbsCurve : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_NURBS_CURVE;

  // Null for what is no curve: counts that don't fit, falling knots, a zero among the weights, a
  // degree above 254, inner knots more than degree + 1 times. End knots are cut down to that.
  static Dtk_NurbsCurvePtr CreateWithMultiplicities(const Dtk_NurbsDefinition& definition);
  static Dtk_NurbsCurvePtr Create(uint32_t degree, const Dtk_tab<double>& fullKnotVector,
                                  const Dtk_tab<Dtk_pnt>& points, const Dtk_tab<double>& weights);
  static Dtk_NurbsCurvePtr Create(BSpline spline);  // in the form that Spline() answers
  static Dtk_NurbsCurvePtr CreateCopy(const Dtk_NurbsCurve& other) {
    return new Dtk_NurbsCurve(other);
  }
  // The curves in chain order as one; null for a gap wider than the tolerance, and for fewer than
  // two. Each keeps the length of its parameter range, or gets its own length as such.
  static Dtk_NurbsCurvePtr CreateByJoining(const Dtk_tab<Dtk_CurvePtr>& curves, double tolerance,
                                           bool reparametrize);
  // A copy on other knots, as many as the source has, with their multiplicities lowered to the
  // given ones as far as no point moves by more than 0.001.
  static Dtk_NurbsCurvePtr CreateWithKnotReduction(const Dtk_NurbsCurve& source,
                                                   const Dtk_tab<double>& knots,
                                                   const Dtk_tab<uint8_t>& multiplicities);

  // --- Data; an index beyond the end throws "Out Of Range" ---
  uint32_t GetDegree() const;
  size_t GetNumKnots() const;  // distinct ones
  double GetKnotValue(size_t i) const;
  uint8_t GetKnotMultiplicity(size_t i) const;
  Dtk_tab<double> GetFullKnotVector() const { return Dtk_tab<double>(m_spline.knots); }  // a copy
  size_t GetNumPoints() const;
  const Dtk_pnt& GetPoint(size_t i) const;
  void SetPoint(size_t i, const Dtk_pnt& point);
  double GetWeight(size_t i) const;  // 1 for a polynomial curve
  bool IsRational() const { return !m_definition.weights.IsEmpty(); }
  bool IsBezier() const { return false; }  // no curve is marked as one of these two
  bool IsUniform() const { return false; }
  // A hint that there may be corners, which stays once it is set: an inner knot has occurred more
  // often than the degree, or as often after an insertion. CreateWithMultiplicities also counts
  // the last knot.
  bool HasHighMultiplicityKnot() const { return m_hasHighMultiplicityKnot; }
  // dtkErrorCannotCompute, and nothing changes, unless a curve comes out as Create would make it.
  int SetKnotVector(const Dtk_tab<double>& fullKnotVector);
  int SetPoints(const Dtk_tab<Dtk_pnt>& points);
  int SetWeights(const Dtk_tab<double>& weights);
  // The curve in the form of the numerical core: (w x, w y, w z, w) when it is rational.
  const BSpline& Spline() const { return m_spline; }

  // The kind of curve that this is the form of; its own for a curve made as such.
  Dtk_TypeId GetKind() const { return m_kind; }
  void SetKind(Dtk_TypeId kind) { m_kind = kind; }
  // A closed curve goes on at its start: any parameter is brought into its range by whole turns.
  void SetClosedFlag(bool closed);

  // --- Evaluation ---
  Dtk_Result<Dtk_Range> GetDomain() const override;
  bool IsClosed() const override { return m_isClosed; }
  bool IsClosedWithTolerance(double tolerance) const override;
  // Beyond its ends an open curve has points, which continue its polynomials, but no tangents.
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateTangent(double t) const override;
  Dtk_Result<Dtk_PointAndTangent> EvaluatePointAndTangent(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order, Dtk_Extension) const override;
  double EvaluateWeight(double t, Dtk_Extension extension = {}) const;  // 1 on a tangent line
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const override;  // of the nearest
  Dtk_pnt GetStartPoint() const override;
  Dtk_pnt GetEndPoint() const override;
  bool IsStraight() const override;
  Dtk_Result<Dtk_Box> GetBoundingBox(bool fromDiscretisation) const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  Dtk_NurbsCurvePtr ToNurbs() const override;

  // --- Knots and degree: the shape stays. What can't be done is dtkErrorCannotCompute ---
  int InsertKnot(double knot, size_t times, double snapTolerance);
  // How often it was removed: as long as no point moves farther than the tolerance.
  uint32_t RemoveKnot(double knot, int times, double tolerance);
  int ElevateDegree(uint32_t degree);

  // --- Changes ---
  // Leaves the part between two parameters, turned round when the range falls. The range becomes
  // what is really left: it is clipped to the curve, and its ends snap to knots within a millionth
  // of their surroundings; below a length of 1, only within the tolerance.
  int TrimToRange(Dtk_Range& range, double knotTolerance);
  // Where start > end, the curve is turned round: knots always rise, and each point gets the
  // parameter that it is due.
  void Reparametrize(double start, double end);
  void Reverse() override;
  // The curve as trimmed, its corners smoothed away. Null when there are none, or too sharp ones.
  Dtk_NurbsCurvePtr GetTrimmedCopyLimitingMultiplicity() const;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

 private:
  static constexpr uint32_t kHighestDegree = 254;  // multiplicities up to degree + 1 fit a byte

  Dtk_NurbsCurve() = default;  // no curve yet

  bool SetDefinition(Dtk_NurbsDefinition definition);  // false, and unchanged, for no curve
  int Redefine(Dtk_NurbsDefinition definition);
  void NoteInnerKnotsFrom(uint32_t multiplicity);
  void SetSpline(BSpline spline);
  void SetKnots(std::vector<double> fullKnots);     // as many as before
  void StorePoint(size_t i, const Dtk_pnt& point);  // in both forms; trim and kept forms stay
  bool IsClampedAtStart() const { return DomainStart(m_spline) == m_spline.knots.front(); }
  bool IsClampedAtEnd() const { return DomainEnd(m_spline) == m_spline.knots.back(); }
  bool IsClamped() const { return IsClampedAtStart() && IsClampedAtEnd(); }
  Dtk_pnt PointOf(const double* coordinates) const;
  Dtk_Result<double> FindParameter(double t) const;
  void TurnRound();
  Dtk_Range ClipToCurve(const Dtk_Range& range) const;
  bool CutTo(const Dtk_Range& range);
  void CloseBreaks();
  Dtk_NurbsCurvePtr MakeTrimmedForm() const;

  // The same curve twice: as it is read, and as it is computed with.
  Dtk_NurbsDefinition m_definition;
  BSpline m_spline;
  Dtk_TypeId m_kind = kTypeId;
  bool m_isClosed = false;
  bool m_hasHighMultiplicityKnot = false;
};
