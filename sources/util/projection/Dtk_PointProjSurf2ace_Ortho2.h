// Newton's method for the foot of a point on a surface: the gap is square to both derivatives.
#pragma once

#include <span>

#include "numeric/Dtk_NewtonRaphson3.h"
#include "sources/util/projection/Dtk_PointProjSurf2.h"

namespace Dtk_GeometricalTools {

inline constexpr int kSurfaceNewtonSteps = 20;

// The first order leaves the surface's curvature out of the Jacobian. The second order has it, but
// can't work with an offset.
enum class NewtonOrder { kFirst, kSecond };

// The normal where a search has ended, seen from the one where it began.
enum class NormalState { kRegular, kFlipped, kNull };

// For one search, on the stack: Solve, then CopyResult or PickEnd.
class Dtk_PointProjSurf2ace_Ortho2
    : public Dtk_MathematicalTools::Dtk_NewtonRaphson3<Dtk_ExtendedUVSurf2, 2,
                                                       kSurfaceNewtonSteps + 1> {
 public:
  Dtk_PointProjSurf2ace_Ortho2(const Dtk_PointProjSurf2& problem, const Dtk_2dVector& start,
                               NewtonOrder order, double offset, double distanceTolerance)
      : Dtk_NewtonRaphson3({start.u, start.v}, distanceTolerance),
        m_Problem(problem),
        m_Offset(offset),
        m_Order(order) {}

  // False when not even the start could be evaluated.
  bool HasResult() const { return m_HasResult; }
  // The best iterate goes into the problem, whether or not it has converged. Without a result
  // nothing does, and the normal is null.
  NormalState CopyResult(Dtk_PointProjSurf2& problem) const;
  // Of the first and the last but one iterate, the one that is nearer to the target: its place,
  // point and normal. -1 when there is only one.
  int PickEnd(Dtk_PointProjSurf2& problem) const;

 private:
  int CorrectIterate(Datas& iterate) override;
  int FillDatas(Datas& iterate) override;
  Verdict IsSolution(const Datas& iterate) override;

  int FillFirstOrder(Datas& iterate) const;
  int FillSecondOrder(Datas& iterate) const;

  const Dtk_PointProjSurf2& m_Problem;
  double m_Offset;
  NewtonOrder m_Order;
  bool m_HasResult = false;
};

struct KeyedUV {
  Dtk_2dVector place;
  double key = 0;
};

// By rising key; of equal keys the later one comes first.
void SortUVByKey(std::span<KeyedUV> places);

}  // namespace Dtk_GeometricalTools
