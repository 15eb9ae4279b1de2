// Follows the intersection of two surfaces from a point near it, in steps whose chords stray by
// about 0.005. A branch is marched both ways, and ends where it closes, at a seam, at a border of a
// surface that is checked, where branches meet, or after 2,000 points each way. From a point where
// two branches cross, all four ways are taken, unless a direction picks one.
#pragma once

#include <optional>
#include <vector>

#include "cdtk/intersect/search/MarchRecords.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

class CDtkIntSf_Marcher {
 public:
  using Point = CDtkIntSf_MarchPoint;
  using Segment = std::vector<Point>;
  struct Side {
    const CDtk3d_Surf* surface = nullptr;  // it outlives the marcher
    bool checkBounds = true;               // those of a surface with a seam are always checked
  };

  CDtkIntSf_Marcher(const Side& first, const Side& second, const Dtk_pnt& start,
                    const Dtk_dir& direction = {});

  bool IsValid() const { return !m_branches.empty(); }  // the start was put on both surfaces
  std::vector<Segment> Run();                           // one for each branch that could be left

 private:
  static constexpr double kSamePlace = 0.005;  // in each coordinate

  struct Branch {
    Dtk_dir direction;
    bool done = false;  // an earlier one came back along it
  };
  // From the last point to the one being tried, and the circle on which both lie.
  struct Arc {
    Dtk_dir chord;  // of length 1, unless it has none to speak of
    double chordLength = 0;
    Dtk_dir inward;
    double radius = 0;
    bool straight = false;
  };
  struct Step {
    Dtk_dir direction;
    double length = 0, angle = 0;
  };
  enum class Check { kGood, kAcross, kTurned, kTooBent };
  enum class Outcome { kRejected, kShorten, kAccepted, kEnded };
  enum class Clip { kInside, kPlaced, kFailed };

  // Start and branches
  bool StartTransversally(const CDtk3d_PointPair& feet);
  bool StartAtContact(const CDtk3d_PointPair& feet, const Dtk_dir& direction);
  Segment MarchBranch(const Dtk_dir& direction);
  Segment FinishHalf();
  void SwapSurfaces();
  void EndAtBranchPoint();
  Outcome MarkBranchEnd();

  // The point being tried
  const CDtk3d_Surf& Surface(size_t side) const { return *m_sides[side].surface; }
  double Period(CDtk3d_PairParam param) const;  // 0 without a seam
  std::optional<CDtk3d_PointPair> Feet(const Dtk_pnt& target) const;
  void TakeSolved(const CDtk3d_PointPair& solved);
  bool SolveCutting(const CDtk3d_PointPair& start, bool allowTangent = false);
  bool SolveTouching(const CDtk3d_PointPair& start);
  bool ComputeTangent(bool strong);
  void FindContact();
  bool HasContactDirections() const;
  bool TakeChordAsContact();
  void ChooseTangent(const Dtk_dir& reference);
  void StoreParams();
  void AppendCurrent();

  // Stepping
  bool MarchHalf(bool isFirst);
  bool FirstStep(bool allowFlip, bool fixSeams);
  void StepLoop();
  void ComputeStep();
  bool TryCloseLoop();
  Outcome NextStep();
  Outcome TryCuttingFirst(const CDtk3d_PointPair& feet);
  Outcome TryTouchingFirst(const CDtk3d_PointPair& feet);
  Outcome AcceptTransversalPoint();
  Outcome AcceptTangentialPoint();
  bool QuarterStep();

  // Judging a step
  void MeasureChord();
  bool IsChordAcross() const;
  bool CheckTurn() const;
  bool CheckArc(double sagittaLimit);
  Check CheckStep();
  Check CheckSolvedStep();
  bool IsAhead() const;
  bool HasMoved() const;

  // Borders and seams
  std::optional<Outcome> CheckBoundary();  // nothing inside the bounds
  Outcome AcceptBoundaryPoint();
  Clip ClipToBounds();
  bool PlaceOnBound(CDtk3d_PairParam param, double bound);
  int SeamJump(CDtk3d_PairParam param) const;
  bool CrossesSeam() const;
  bool MoveLastPointAcrossSeams();

  std::array<Side, 2> m_sides;
  bool m_swapped = false;  // the sides, and the parameters of m_points with them
  Point m_start;
  std::vector<Branch> m_branches;
  bool m_bothWays = true;

  Segment m_points;  // of the half that is being marched
  bool m_loopClosed = false;
  Point m_current;
  CDtk3d_PointPair m_at;  // where the solvers have left the two surfaces
  CDtk3d_Contact m_contact;
  Arc m_arc;
  Step m_step;
};
