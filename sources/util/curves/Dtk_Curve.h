// The base of all curves: trimming, end points, and the forms that a curve keeps of itself.
#pragma once

#include <cstdint>
#include <span>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/curves/Dtk_Extension.h"
#include "sources/util/entities/Dtk_Entity.h"

struct Dtk_PointAndTangent {
  Dtk_pnt point;
  Dtk_dir tangent;
};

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
  // A rising range that covers the whole curve takes the trim away. That of a closed curve may pass
  // the seam, that of an open one is clipped. dtkErrorCannotCompute when nothing is left.
  int TrimByParameters(double start, double end);
  // On a closed curve the way along its direction; one point twice is a whole turn from there. The
  // ends that the curve has already change nothing.
  void SetTrimmingPoints(const Dtk_pnt& start, const Dtk_pnt& end);
  void SwapTrimEnds();  // what Reverse does to the trim
  bool IsTrimmed() const { return m_trim.mode != TrimMode::kNone; }
  double GetParamMin() const;
  double GetParamMax() const;
  Dtk_pnt StartPoint() const;
  Dtk_pnt EndPoint() const;

  // --- Shape ---
  // The range of the whole curve. Lines and hyperbolas have none: they answer their trim.
  virtual Dtk_Result<Dtk_Range> GetDomain() const = 0;
  virtual bool IsClosed() const { return false; }              // the whole curve, whatever the trim
  virtual bool IsClosedWithTolerance(double tolerance) const;  // the ends of the trim meet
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

  // Forms of the curve as trimmed. The caller owns what comes back; null when there is none.
  virtual Dtk_NurbsCurvePtr ToNurbs() const = 0;
  // The polyline starts from so many samples and is refined until it strays no farther than the
  // tolerance. A curve that turns often needs two samples for each turn to begin with.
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

  Dtk_Curve() = default;
  Dtk_Curve(const Dtk_Curve&) = default;
  Dtk_Curve& operator=(const Dtk_Curve&) = default;

  const Trim& GetTrim() const { return m_trim; }  // as given: points may not be settled yet
  void SetTrim(const Trim& trim);
  // The shape has changed: a trim by parameters gets the points that lie there now.
  void UpdateTrimPoints();
  void CopyBaseData(const Dtk_Curve& other);  // dimension and trim

  // The domain of a curve that has no end of its own: the trim, if there is one.
  Dtk_Result<Dtk_Range> TrimOrEndless() const;

  // A parameter beyond the domain of a curve that returns to its start, brought into it by whole
  // turns. Other parameters, and those of open curves, stay.
  double IntoDomain(double t) const;

  // The box of points on the curve, flat for a curve in a parameter plane.
  Dtk_Box BoxOf(std::span<const Dtk_pnt> points) const;

  // --- The forms that a curve keeps of itself, as trimmed ---
  // Copies of the curve share them, so nobody changes them: ToNurbs and Discretize keep what they
  // make and hand out a copy. Everything that changes shape, trim, direction or parameters calls
  // ReleaseForms.
  void ReleaseForms() const;
  const Dtk_NurbsCurvePtr& KeptNurbs() const { return m_nurbs; }
  void KeepNurbs(const Dtk_NurbsCurvePtr& form) const { m_nurbs = form; }
  Dtk_NurbsCurvePtr CopyKeptNurbs() const;  // null when there is none
  void KeepPolyline(const Dtk_PolylinePtr& form, double tolerance) const;
  // Null unless the kept one has that many points and was made with no coarser tolerance.
  Dtk_PolylinePtr CopyKeptPolyline(int samples, double tolerance) const;
  // What is handed out has the curve's attribute set, as a copy, and its dimension.
  void GiveAttributes(Dtk_Curve& form) const;

 private:
  Dtk_Range TrimmedRange() const;
  Dtk_Result<Dtk_Range> RangeBetween(const Dtk_pnt& start, const Dtk_pnt& end) const;
  Dtk_Range WholeDomain() const;
  bool ReturnsToStart() const;
  bool HasPolyline(int samples, double tolerance) const;
  // For code that only reads: the kept form itself, once there is one.
  Dtk_NurbsCurvePtr ReadNurbs() const;
  Dtk_PolylinePtr ReadPolyline(int samples, double tolerance) const;

  mutable Trim m_trim;
  uint8_t m_dimension = 3;
  mutable Dtk_NurbsCurvePtr m_nurbs;
  mutable Dtk_PolylinePtr m_polyline;
  mutable double m_polylineTolerance = 0;
};

// Whether M lies on the line through A and B, within the tolerance. False when those two are one.
bool dtk_IsMidpointOnChord(const Dtk_pnt& a, const Dtk_pnt& m, const Dtk_pnt& b, double tolerance);
