// The base of all curves: trimming, end points, and the forms that a curve keeps of itself.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/Dtk_Entity.h"

struct Dtk_PointAndTangent {
  Dtk_pnt point;
  Dtk_dir tangent;
};

// What EvaluateDerivative gives outside the range of a NURBS curve.
enum class Dtk_Extension { kPolynomial = 0, kTangentLine = 1 };

// A curve runs from GetParamMin to GetParamMax, and GetParamMin is the larger one when it is
// trimmed against its direction: the same arc, run backwards. Queries don't change what a curve is,
// but they settle a trim given by points and keep forms of the curve for the next query: one thread
// at a time.
class Dtk_Curve : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CURVE;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  size_t GetSize() const override;
  int Transform(const Dtk_transfo& transform) override;  // the trim; classes move their own data
  int Serialize(Dtk_SerialFile& file) override;

  // --- Trimming ---
  int TrimByParameters(double start, double end);  // dtkErrorCannotCompute for an empty range
  void SetTrimmingPoints(const Dtk_pnt& start, const Dtk_pnt& end);
  void SwapTrimEnds();
  bool IsTrimmed() const { return m_trim.mode != TrimMode::kNone; }
  double GetParamMin() const;
  double GetParamMax() const;
  Dtk_pnt StartPoint() const;
  Dtk_pnt EndPoint() const;

  // --- Shape ---
  virtual Dtk_Result<Dtk_Range> GetDomain() const = 0;  // of the class, whatever the trim
  virtual bool IsClosed() const;
  virtual bool IsClosedWithTolerance(double tolerance) const;
  virtual Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const = 0;
  virtual Dtk_Result<Dtk_dir> EvaluateTangent(double t) const;
  virtual Dtk_Result<Dtk_PointAndTangent> EvaluatePointAndTangent(double t) const;
  virtual Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order,
                                                 Dtk_Extension extension = {}) const;
  virtual Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const = 0;
  virtual Dtk_pnt GetStartPoint() const = 0;
  virtual Dtk_pnt GetEndPoint() const = 0;
  double GetLength() const;
  virtual bool IsStraight() const;
  virtual Dtk_Result<Dtk_Box> GetBoundingBox(bool fromDiscretisation = false) const;
  Dtk_Result<Dtk_Box> GetBoxInFrame(const Dtk_transfo& frame) const;
  Dtk_TypeId GetResolvedType() const;  // of the curve behind a wrapper

  // Forms of the curve as trimmed. The caller owns what comes back; null when there is none.
  virtual Dtk_NurbsCurvePtr ToNurbs() const = 0;
  virtual Dtk_PolylinePtr Discretize(int samples, double tolerance) const;

  // --- Changes ---
  virtual void Reverse() = 0;
  virtual void NormalizeParametrization() {}

  // 2 for a curve in the parameter plane of a surface.
  uint8_t GetDimension() const { return m_dimension; }
  void SetDimension(uint8_t dimension) { m_dimension = dimension; }

 protected:
  enum class TrimMode : int8_t { kNone = 0, kByParameters = 1, kByPoints = 2 };
  struct Trim {
    TrimMode mode = TrimMode::kNone;
    Dtk_Range range;
    Dtk_pnt start, end;
  };

  Dtk_Curve();
  Dtk_Curve(const Dtk_Curve& other);
  Dtk_Curve& operator=(const Dtk_Curve& other);
  ~Dtk_Curve() override;

  const Trim& GetTrim() const { return m_trim; }  // as given: points may not be settled yet
  void SetTrim(const Trim& trim);
  void CopyBaseData(const Dtk_Curve& other);

  // Everything that changes shape, trim, direction or parameters calls this.
  void ReleaseForms();
  const Dtk_NurbsCurvePtr& KeptNurbs() const { return m_nurbs; }
  void KeepNurbs(const Dtk_NurbsCurvePtr& form) const;

 private:
  void SettleTrim() const;

  mutable Trim m_trim;
  uint8_t m_dimension = 3;
  mutable Dtk_NurbsCurvePtr m_nurbs;
  mutable Dtk_PolylinePtr m_polyline;
  mutable double m_polylineTolerance = 0;
};

// Whether M lies on the segment from A to B, within the tolerance.
bool dtk_IsMidpointOnChord(const Dtk_pnt& a, const Dtk_pnt& m, const Dtk_pnt& b, double tolerance);
