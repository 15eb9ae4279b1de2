// Start values ("amorces") for the projection of a point onto a surface: a grid of samples, and the
// search for the place in it that lies under the target.
#pragma once

#include <vector>

#include "sources/util/projection/Dtk_PointProjSurf2.h"

namespace Dtk_GeometricalTools {

struct AmorceSrfSample {
  double m_U = -1, m_V = -1;
  Dtk_pnt m_Point{};       // with the offset
  Dtk_dir m_Du{}, m_Dv{};  // zero on extrusions
  Dtk_dir m_Normal{};
  double m_SqDist = -1;  // from the target
  // What keeps a sample from being chosen as the nearest.
  bool m_OnUSide = false, m_OnVSide = false;  // a degenerate side, or parallel derivatives
  bool m_Folded = false;                      // the offset may turn the surface over here
  bool m_Failed = false;                      // the surface has no point here

  Dtk_2dVector UV() const { return {m_U, m_V}; }
};

// Each is finer or reaches farther than the one before.
enum class AmorceGridMode {
  kClamp,        // a net gives up to 10 x 10 samples, and the nearest is taken
  kInterpolate,  // the target is projected onto the grid's triangles and edges
  kExtended,     // one more line of samples beyond each side
  kFine,         // all control points and knots count
  kFinest,       // each interval is cut into four
};

// For one problem, which must outlive it.
class AmorceSrfGrid {
 public:
  using Row = std::vector<AmorceSrfSample>;  // one u, rising v

  AmorceSrfGrid(const Dtk_PointProjSurf2& problem, double offset, AmorceGridMode mode)
      : m_Problem(problem), m_Offset(offset), m_Mode(mode) {}

  // Samples NURBS surfaces, extrusions and standard surfaces of revolution. Other kinds leave the
  // grid empty, with dtkWarningDegeneratePoint; an extrusion answers the code of its curve's
  // samples.
  int AmorceSwitchSrf();

  // dtkWarningDegeneratePoint, and (-1, -1), for an empty grid.
  Dtk_Result<Dtk_2dVector> AmorceSrfFindSeed();

  const std::vector<Row>& Rows() const { return m_Rows; }
  // All places under the target that the last search has found.
  const std::vector<AmorceSrfSample>& Candidates() const { return m_Candidates; }

 private:
  int AmorceNurbsSrf(const Dtk_NurbsSurface& surface);
  int AmorceExtrusionSrf(const Dtk_LinearExtrusionSurface& surface);
  int AmorceRevolSrf(const Dtk_StandardRevolutionSurface& surface);
  int AmorceRevolGrid(const std::vector<double>& profile);
  std::vector<double> NurbsParameters(const Dtk_NurbsSurface& surface, Along along) const;
  AmorceSrfSample NurbsSample(const Dtk_2dVector& place) const;
  AmorceSrfSample AmorceSrfEvaluateSample(const Dtk_2dVector& place) const;
  void MarkDegenerateSides();

  AmorceSrfSample AmorceSrfClosestSample() const;
  void AmorceSrfInterpolate();
  void AmorceExtrusionFindSeed();
  void AmorceSrfTriangleSeed(const AmorceSrfSample& a, const AmorceSrfSample& b,
                             const AmorceSrfSample& c);
  void AmorceSrfEdgeSeed(const AmorceSrfSample& a, const AmorceSrfSample& b);
  void AddCandidate(const Dtk_2dVector& place);

  const Dtk_PointProjSurf2& m_Problem;
  double m_Offset;
  AmorceGridMode m_Mode;
  std::vector<Row> m_Rows;
  std::vector<AmorceSrfSample> m_Candidates;
};

}  // namespace Dtk_GeometricalTools
