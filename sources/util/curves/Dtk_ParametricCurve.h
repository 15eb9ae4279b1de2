// A curve of polynomial segments.
#pragma once

#include <array>
#include <vector>

#include "numeric/BSpline.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Curve.h"

// A segment is c0 + c1 s + c2 s^2 ... for each coordinate, with s counted from its start parameter.
// The first and the last one go on beyond the ends of the curve. Reverse does nothing, and nobody
// finds the parameter of a point.
class Dtk_ParametricCurve : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_PARAMETRIC_CURVE;

  struct Size {
    size_t coefficients = 0;  // of each coordinate in each segment: the degree + 1
    size_t segments = 0;
  };
  static Dtk_ParametricCurvePtr Create(const Size& size);  // null when it is nothing
  static Dtk_ParametricCurvePtr CreateCopy(const Dtk_ParametricCurve& other) {
    return new Dtk_ParametricCurve(other);
  }

  size_t GetNumSegments() const { return m_segments.size(); }
  size_t GetNumCoefficients() const { return m_segments[0].coefficients[0].size(); }
  Dtk_tab<double> GetSegmentBounds() const;          // the first start and all ends
  int SetParameters(const Dtk_tab<double>& bounds);  // dtkErrorOutOfRange for another number

  // What doesn't exist throws "Out Of Range".
  double GetCoefficient(size_t segment, size_t coordinate, size_t index) const;
  int SetCoefficient(size_t segment, size_t coordinate, size_t index, double value);
  void SwapXY();  // of all its points, at the same parameters

  // What the segments are to meet: one entry for each of their bounds.
  struct HermiteData {
    Dtk_tab<double> parameters;
    Dtk_tab<Dtk_pnt> points;
    Dtk_tab<Dtk_dir> firstDerivatives;
    Dtk_tab<Dtk_dir> secondDerivatives;  // must be there, but only degree 5 meets them
  };
  // Replaces all segments. dtkErrorNotYetImplemented unless the degree is 3 or 5,
  // dtkErrorCannotCompute for lists of different lengths or parameters that don't rise,
  // dtkErrorOutOfRange for another number of segments; too few coefficients throw "Out Of Range".
  // The curve then stays as it was.
  int BuildHermite(const HermiteData& data, uint8_t dimension, int degree);

  struct Position {
    size_t segment = 0;
    double parameter = 0;    // counted from the segment's start
    bool isOnCurve = false;  // it is a parameter of the curve instead
  };
  int TrimBySegments(const Position& first, const Position& second);  // in either order

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

  Dtk_Result<Dtk_Range> GetDomain() const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order, Dtk_Extension) const override;
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const override;
  Dtk_pnt GetStartPoint() const override { return StartPoint(); }
  Dtk_pnt GetEndPoint() const override { return EndPoint(); }
  Dtk_NurbsCurvePtr ToNurbs() const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  void Reverse() override {}

 private:
  struct Segment {
    double start = 1, end = 0;  // 1 above 0: not set
    std::array<std::vector<double>, 3> coefficients;
  };

  explicit Dtk_ParametricCurve(const Size& size);

  int TransferSegments(Dtk_SerialFile& file, std::vector<Segment>& segments) const;
  Dtk_dir EvaluateInSegment(const Segment& segment, double s, int order) const;
  bool MeetsSmoothly(const Segment& segment, const Segment& next) const;
  BSpline JoinSmoothSegments() const;
  BSpline JoinAnySegments() const;
  Dtk_NurbsCurvePtr MakeNurbs() const;

  std::vector<Segment> m_segments;  // at least one, with at least one coefficient
  Dtk_transfo m_placement;
};
