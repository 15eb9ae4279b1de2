// The foot of a point on a surface that has no formula for it: NURBS and ruled surfaces, turned and
// extruded curves, and their offsets.
//
// Newton's method gives the answer; the difficulty is where to start it. A cascade of strategies
// proposes starts, the cheapest and most special first, until one is accepted. That may be a foot
// on another part of the surface, so a search of the whole surface has the last word.
//
// Several files hold the class: the cascade and the Newton run here, samples in _Grid, the
// strategies in _Vertices, _Quads and _Special, the last word in _Check.
#pragma once

#include <memory>
#include <optional>

#include "sources/util/projection/DegenerateSides.h"
#include "sources/util/projection/Dtk_PointProjSurf2ace_Ortho2.h"
#include "sources/util/projection/ProjectorGrid.h"

namespace Dtk_GeometricalTools {

// What has answered, in the order of the cascade.
enum class ProjectorStep {
  kClued,  // the caller's seed
  kStrip,
  kHelix,
  kRevolOnAxis,
  kRevolWithLine,
  kOffsetDegen,
  kQuickPlane,
  kCluedOnDegen,
  kQuickPeriodic,
  kCloseVertexQuickKnots,
  kHugeDegen,
  kAffineQuads,
  kMultipleCandidateQuickKnots,
  kCloseVertexOutCorner,
  kExtremeFarOffsetClued,
  kCloseVertexAnyway,
  kNearestPoint,  // the check behind the cascade
  kTotalFailed,
};

// For one projection. What doesn't depend on the target is kept with the surface for the next one.
class Dtk_SNURBS_Projector {
 public:
  Dtk_SNURBS_Projector(Dtk_PointProjSurf2& request, double offset)
      : m_request(request), m_surface(*request.m_Surface), m_offset(offset) {}

  // 0, with the answer in the request; else dtkErrorNullPointer, with the nearest place met.
  int Proj();
  ProjectorStep AnsweringStep() const { return m_step; }

  // How often a long and narrow net winds round in one sense; nothing below two turns.
  static std::optional<int> IsHelixLike(const Dtk_NurbsSurface& surface);

 private:
  using Cell = ProjectorGrid::Cell;

  static constexpr int kDivergenceStart = 5;
  static constexpr size_t kRoundSamples = 8;     // in a direction that is closed, collapsed or bent
  static constexpr size_t kProfileSamples = 50;  // of an extruded curve, at most

  // --- The cascade. A strategy answers whether the request now holds its foot ---
  ProjectorStep RunCascade();
  ProjectorStep SearchKnotGrid();
  enum class Outcome { kFailed, kOtherPoint, kAccepted };
  Outcome Newton(NewtonOrder order, int divergenceStart);
  bool NewtonFrom(const Dtk_2dVector& start, int divergenceStart = kDivergenceStart);
  Dtk_PointProjSurf2ace_Ortho2 MakeSolver(NewtonOrder order) const;
  Outcome JudgeConverged(NormalState normal);
  Outcome JudgeUnconverged();
  bool IsNearEnough() const;
  bool IsAroundBox() const;
  void SnapToEdge();
  bool EvaluateAt(const Dtk_2dVector& place);
  void NotePlace();
  bool ExpectsTargetOnSurface() const;
  Dtk_Domain Domain() const;

  // --- Samples ---
  enum class GridKind { kStrip, kHelix, kCorners, kPeriodic, kKnots, kOutCorners, kCount };
  struct Samples {
    double tolerance = 0, offset = 0;  // all else holds for these three
    Dtk_Extension extension{};
    std::optional<SurfaceSides> sides{};
    std::array<std::optional<ProjectorGrid>, static_cast<size_t>(GridKind::kCount)> grids{};
  };
  struct GridSize {
    size_t u = 2, v = 2;
  };
  void FindSides();
  std::optional<ProjectorGrid>& KeptGrid(GridKind kind);
  ProjectorSample EvaluateSample(const Dtk_2dVector& place) const;
  ProjectorSample MakeSample(const Dtk_2dVector& place) const;
  void FixOffsetPole(ProjectorSample& sample) const;
  ProjectorGrid EvaluateGrid(const std::vector<double>& us, const std::vector<double>& vs) const;
  ProjectorGrid MakeGrid(const std::vector<double>& us, const std::vector<double>& vs) const;
  const ProjectorGrid& BuildGrid(GridKind kind, const GridSize& size);
  const ProjectorGrid& QuickKnotsGrid(GridKind kind, size_t most);
  Dtk_Domain CutKnots(const Dtk_LinearExtrusionSurface& extrusion) const;
  Dtk_Domain RevolutionBox(const Dtk_StandardRevolutionSurface& revolution) const;
  double TurningAngle(Along along) const;

  // --- Starts at vertices and on chords ---
  enum class Outside { kRefused, kAllowed };  // an offset's foot beyond the box
  bool CloseVertex(const ProjectorGrid& grid, Outside outside);
  bool CloseSegment(const ProjectorGrid& grid);
  bool CloseVertexOutCorner();
  bool QuickPeriodic();
  bool HugeDegen(const ProjectorGrid& grid);
  bool IsCollapsedLine(const ProjectorGrid& grid, size_t row) const;
  bool ProjectOnBoundCurve();
  bool IsOffsetFlipped() const;

  // --- Starts inside cells ---
  bool QuickPlane();
  std::optional<ProjectorGrid> CornerGrid() const;
  bool AffineQuads(const ProjectorGrid& grid);
  bool AffineQuad(const ProjectorGrid& grid, const Cell& cell, int depth);
  bool MultipleCandidateQuickKnots(const ProjectorGrid& grid, int depth);
  bool SubDecoupeFinish(const Dtk_Domain& cell, const Dtk_2dVector& fractions, int depth);

  // --- Special shapes ---
  std::optional<ProjectorStep> Special();
  bool Strip(const Dtk_NurbsSurface& net);
  bool Helix(const Dtk_NurbsSurface& net);
  bool RevolOnAxis(const Dtk_StandardRevolutionSurface& revolution);
  bool RevolWithLine(const Dtk_StandardRevolutionSurface& revolution);
  bool OffsetRing(DomainSide side);
  double ReachOfRing() const;
  bool StartOnRing(DomainSide side);
  bool SolveAlongRing(DomainSide side);
  bool IsFootOnRing(DomainSide side) const;
  bool OffsetDegenSide(DomainSide side);
  bool CluedOnDegen();
  double DegenerateValue(Along along, Dtk_2dVector place) const;
  bool ExtremeFarOffsetClued();

  // --- The check ---
  void CheckAgainstNearestPoint(ProjectionFlags asked);
  std::optional<Dtk_2dVector> NearestPlace(double bound) const;

  Dtk_PointProjSurf2& m_request;
  const Dtk_Surface& m_surface;
  double m_offset;
  ProjectorStep m_step = ProjectorStep::kTotalFailed;
  std::optional<Dtk_PointProjSurf2> m_best;     // the nearest foot that was refused
  std::optional<Dtk_PointProjSurf2> m_nearest;  // of all places where a strategy has ended
  SurfaceSides m_sides;                         // unset while the seed is tried
  std::shared_ptr<Samples> m_samples;
};

int Project3DPointOnSNurbs(Dtk_PointProjSurf2& problem, double offset);

}  // namespace Dtk_GeometricalTools
