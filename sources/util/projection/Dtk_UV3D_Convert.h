// Curves between a surface's parameter plane and space. A curve in the plane has u as x and v as y.
//
// The result is exact where the geometry allows it: on planes, and along parameter lines. Otherwise
// the curve is sampled, each sample is taken to the other side, segments that stray are halved, and
// a cubic is fitted through the samples at their own parameters, from corner to corner.
//
// Several files hold the class: its state here; _To3D and _ToUV lead the two ways; _IsoCurves and
// _ExactUV have their exact cases; _Sampling, _Feet, _Refine and _Result are the sampled way.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/projection/ConversionSample.h"
#include "sources/util/projection/DegenerateSides.h"
#include "sources/util/projection/Dtk_PointProjSurf2.h"
#include "sources/util/projection/KnotQueries.h"

// Attributes of a result, each with the value 1. An exact line or circle has its own parameter.
inline constexpr char kNotSameParametrisationKey[] = "#not_same_uv_parametrisation";
// Some segment still strayed after six halvings: the tolerance may not be kept.
inline constexpr char kOverAffineKey[] = "#overaffine";

struct Dtk_ConversionOptions {
  double tolerance = 0.001;                          // how far the result may stray, in space
  Dtk_Extension extension = Dtk_Extension::kOffset;  // kTangentLine keeps feet in the natural box
  bool keepParametrisation = true;                   // else a fitted curve runs from 0 to 1
  bool nearSurface = false;  // the curve in space may lie beside the surface
};

class Dtk_UV3D_Convert {
 public:
  using CU3_P = ConversionSample;

  // The result runs the way the given curve does, over a rising range; null when there is none.
  // Neither curve nor surface changes, but a fitted result shares the given curve's attribute set.
  static Dtk_CurvePtr UVCurveTo3D(const Dtk_SurfacePtr& surface, const Dtk_CurvePtr& uvCurve,
                                  const Dtk_ConversionOptions& options);
  // The result goes on across a seam without a jump, so it may leave the surface's box, and on a
  // closed surface it may lie in any period.
  static Dtk_CurvePtr Curve3DToUV(const Dtk_SurfacePtr& surface, const Dtk_CurvePtr& curve,
                                  const Dtk_ConversionOptions& options);

  static Dtk_Result<Dtk_pnt> SurfacePointAt(const Dtk_Surface& surface, const Dtk_2dVector& place);
  // The value, moved by whole periods to within half a period of the reference. More than 1e9 of
  // them leave it where it is, with dtkErrorCannotCompute.
  static Dtk_Result<double> ShiftToPeriodNear(double value, double reference, double period);
  static Dtk_NurbsCurvePtr MakeLinearNurbs(const Dtk_pnt& start, const Dtk_pnt& end,
                                           const Dtk_Range& range);
  // A line by its length; from 0 to 1 as a NURBS curve when it is shorter than 1e-4, or on request.
  enum class SegmentForm { kLine, kNurbs };
  static Dtk_CurvePtr MakeSegment(const Dtk_pnt& start, const Dtk_pnt& end,
                                  SegmentForm form = SegmentForm::kLine);

  // The list with the distinct knots in the range behind it, rising. A curve of another kind than
  // NURBS adds nothing, not even the ends. Extrusions and standard surfaces of revolution have the
  // knots of their curve along u, offsets those of their base; without knots an empty list still
  // gets the ends.
  static Dtk_tab<double> CollectCurveKnots(const Dtk_Curve& curve, const Dtk_KnotQuery& query,
                                           Dtk_tab<double> values = {});
  static Dtk_tab<double> CollectSurfaceKnots(const Dtk_Surface& surface, Along along,
                                             const Dtk_KnotQuery& query,
                                             Dtk_tab<double> values = {});
  // Nothing but the control points differs.
  static bool IsSameNurbsStructure(const Dtk_NurbsCurve& a, const Dtk_NurbsCurve& b);

 private:
  using Foot = Dtk_GeometricalTools::Dtk_PointProjSurf2;
  using Samples = std::vector<CU3_P>;

  // A curve can meet its approximation at the middle by symmetry alone, so it is also tested here:
  // at 1 - sqrt(1/2), which no number of equal waves has among its crests.
  static constexpr double kOffMiddle = 0.29289;

  Dtk_UV3D_Convert(const Dtk_Surface& surface, const Dtk_Curve& curve,
                   const Dtk_ConversionOptions& options);

  Dtk_Result<Dtk_pnt> ImageOf(const Dtk_pnt& uv) const;
  Foot FootOf(const Dtk_pnt& point, ProjectionFlags flags) const;
  std::optional<double> PeriodAlong(Along along) const;
  void ShiftNear(Dtk_pnt& uv, const Dtk_pnt& reference) const;

  // --- From the plane into space ---
  Dtk_CurvePtr UVto3D();
  Dtk_CurvePtr UVto3DOnPlane() const;

  Dtk_NurbsCurvePtr UVto3DBySampling(const Dtk_Curve& curve);

  // --- Parameter lines in space ---
  struct IsoEnds {
    CU3_P start, end;
  };
  struct CircleFrame {
    Dtk_pnt origin;  // any point of the axis
    Dtk_dir axis, x;
  };
  Dtk_CurvePtr UVto3DIso(Along fixed) const;
  Dtk_CurvePtr UVto3DisoU_line() const;
  Dtk_CurvePtr UVto3DIsoCircle(Along fixed) const;
  Dtk_CurvePtr UVto3DisoV_fillet() const;
  Dtk_CurvePtr MakeNurbsIsoCurve(Along fixed) const;
  std::optional<CircleFrame> GetSurfaceFrame(Along fixed) const;
  std::optional<IsoEnds> GetIsoEnds() const;
  Dtk_CurvePtr MakeIsoCircle(const CircleFrame& frame, const IsoEnds& ends) const;

  // --- From space into the plane ---
  Dtk_CurvePtr Convert3DtoUV();
  bool FindFeetOfSamples();
  Dtk_NurbsCurvePtr FitThroughFeet();
  Dtk_NurbsCurvePtr PieceToUV(const Dtk_CurvePtr& piece, const Dtk_Curve* before);
  bool IsOnePlace(const Dtk_pnt& a, const Dtk_pnt& b) const;
  void RepairDegenerateSamples();
  void RepairDegenerateSample(size_t index);
  void TurnEndsIntoStrip();
  void HugeBound2dTang();

  // --- Curves that are known in the plane ---
  Dtk_CurvePtr Convert3DtoUVSpecial();
  Dtk_CurvePtr Convert3DtoUVOnPlane();
  Dtk_CurvePtr LineToUV() const;
  struct UVSegment {
    Dtk_pnt start, end;
  };
  UVSegment ProjectLineEnds() const;
  void FitToCone(UVSegment& segment) const;
  Dtk_CurvePtr LineOnTurnedLineToUV() const;
  Dtk_CurvePtr CircleOnCylinderToUV() const;
  Dtk_CurvePtr CircleOnAxisToUV() const;
  Dtk_CurvePtr CircleOnTorusToUV() const;
  Dtk_CurvePtr CurveOnRevolutionToUV() const;
  Dtk_CurvePtr CurveOnExtrusionToUV() const;
  Dtk_CurvePtr CurveOnNurbsToUV();
  Dtk_CurvePtr ConvertIsoCurve(Along varying) const;
  Dtk_CurvePtr CheckedSegment(const UVSegment& segment) const;

  // --- Sampling ---
  Dtk_Result<CU3_P> SampleAt(CurveSpace space, const Dtk_Curve& curve, double parameter) const;
  Dtk_Result<CU3_P> LiftedSampleAt(const Dtk_Curve& uvCurve, double parameter) const;
  int AddPointsAtParams(CurveSpace space, const Dtk_Curve& curve,
                        std::span<const double> parameters);
  int SampleCurve(CurveSpace space, const Dtk_Curve& curve);
  int SampleCurve2D(const Dtk_Curve& curve);
  int EchantillonnerForSurface(const Dtk_Curve& curve);
  struct IsoLines;
  int AddPointsAtIsoLines(const Dtk_Curve& curve, const IsoLines& lines);
  static std::vector<IsoLines> IsoLinesOf(const Dtk_Surface& surface,
                                          const DegenerateSideFlags& degenerate);

  // --- The samples' feet ---
  enum class Strictness { kStrict, kNearSurface };
  enum class Position { kInside, kAtEnd };
  struct Search {
    Strictness strictness;
    Dtk_Extension extension;
    std::optional<Dtk_pnt> seed{};
    Dtk_Domain box{};
  };
  Search UsualSearch() const;
  int Compute2DFrom3D(CU3_P& sample, const Search& search);
  void KeepOnRing(CU3_P& sample, const Foot& foot) const;
  int Compute2DFrom3DAt(CU3_P& sample, const Search& search, Position position);
  void PlaceOnCollapsedSide(CU3_P& sample) const;
  int ProjectWithoutSeed(CU3_P& sample, Search search, Position position);
  void MarkAtCollapsedSides(CU3_P& sample, const Search& search) const;
  void SnapToDegenerateCorner(CU3_P& sample, Dtk_Extension extension) const;
  int ComputeAll2DFrom3D();
  Samples ProjectChain(const CU3_P& start, Samples samples);
  void FilterSeamJumps();
  void ClampPointsInDomain();
  void ClampPointInDomain(CU3_P& sample) const;
  void RefineNearSpherePoles();

  // --- Refinement of the samples that are to give a curve in that space ---
  enum class Middle { kPredicted, kInserted, kGivenUp, kFailed };
  struct Segment {
    const CU3_P &a, &b;
  };
  int Affine(CurveSpace space, const Dtk_Curve& curve);
  int AffineSegment(CurveSpace space, const Dtk_Curve& curve, const Segment& segment, int depth,
                    Samples& added);
  Middle AffineMidPoint2D(const Segment& segment, CU3_P& middle);
  Middle AffineMidPoint3D(const Dtk_Curve& uvCurve, const Segment& segment, CU3_P& middle) const;
  CU3_P Facing(const CU3_P& sample, const CU3_P& neighbour) const;
  bool TangentsAllowHalving(const Segment& segment) const;
  bool LeadsOn(const CU3_P& sample, const Dtk_dir& step) const;
  Middle TestPrediction2D(const Segment& segment, const CU3_P& sample) const;

  // --- The fitted curve ---
  Dtk_NurbsCurvePtr ConvertInPieces(CurveSpace space);
  Dtk_NurbsCurvePtr BuildResultCurve(CurveSpace space) const;
  Dtk_pnt WithinRings(Dtk_pnt uv) const;
  Dtk_NurbsCurvePtr TryIsoLine2D(const Dtk_NurbsCurve& fit) const;
  bool IsAsGoodAs(const Dtk_NurbsCurve& fit, const Dtk_NurbsCurve& line) const;
  void FinishResult(CurveSpace space, Dtk_NurbsCurve& result) const;

  const Dtk_Surface& m_Surface;
  Dtk_CurvePtr m_Curve;  // a copy of the given one that runs forwards; null when there is none
  Dtk_InfoPtr m_Info;    // the given curve's own
  Dtk_ConversionOptions m_Options;
  SurfaceSides m_Sides;
  Samples m_Points;
  bool m_OverAffine = false;
  bool m_FarCurve3D = false;  // the curve is known to leave the surface
  bool m_LiesBeside = false;  // it does, and a search of the whole surface found nothing nearer
};
