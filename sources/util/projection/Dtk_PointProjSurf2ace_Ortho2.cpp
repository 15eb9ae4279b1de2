/*
 * Gives the Newton solver its equations for the foot of a point: the dot products of the gap with
 * both derivatives, which are zero there, and their Jacobian. For an iterate, FillDatas settles
 * the parameters, evaluates the surface into Geom and fills F and J from that. The outcome stays
 * in the iterates until CopyResult or PickEnd moves it into a problem.
 */
#include "sources/util/projection/Dtk_PointProjSurf2ace_Ortho2.h"

#include <algorithm>

#include "numeric/SortLaterFirst.h"
#include "sources/util/curves/PeriodicParameter.h"
#include "sources/util/projection/ParameterPlane.h"
#include "sources/util/surfaces/DerivativeTable.h"

namespace Dtk_GeometricalTools {

using namespace ProjectionFlag;

int Dtk_PointProjSurf2ace_Ortho2::CorrectIterate(Datas& iterate) {
  const Dtk_2dVector place =
      Dtk_WrapSurfaceParameters(*m_Problem.m_Surface, {iterate.X[0], iterate.X[1]});
  iterate.X = {place.u, place.v};
  return dtkNoError;
}

int Dtk_PointProjSurf2ace_Ortho2::FillDatas(Datas& iterate) {
  Dtk_2dVector place{iterate.X[0], iterate.X[1]};
  // Wrapping has to come before clamping: on a closed range from 0 to 6.28 a step to 6.40 becomes
  // 0.12, while clamping first would stop it at 6.28.
  if (m_Problem.m_ExtensionMode == Dtk_Extension::kTangentLine)
    place = Clamped(m_Problem.m_Surface->GetNaturalDomain().value,
                    Dtk_WrapSurfaceParameters(*m_Problem.m_Surface, place));
  iterate.X = {place.u, place.v};
  iterate.Geom = {*m_Problem.m_Surface, place, m_Problem.m_Flags | kDerivatives,
                  m_Problem.m_ExtensionMode};
  const int status =
      m_Order == NewtonOrder::kFirst ? FillFirstOrder(iterate) : FillSecondOrder(iterate);
  if (status == dtkNoError) m_HasResult = true;
  return status;
}

// On a plane with su = (2, 0, 0), sv = (0, 1, 0) and a gap of (4, 3, 0), F is (8, 3) and J is (4,
// 0, 0, 1): a step of -2 and -3 closes the gap at once.
int Dtk_PointProjSurf2ace_Ortho2::FillFirstOrder(Datas& iterate) const {
  if (const int status = EvaluateExtendedSurface(iterate.Geom, m_Offset)) return status;
  const Dtk_dir &su = iterate.Geom.m_Su, &sv = iterate.Geom.m_Sv;
  const Dtk_dir gap = iterate.Geom.m_Point - m_Problem.m_Target;
  iterate.F = {su.DotProduct(gap), sv.DotProduct(gap)};
  iterate.J = {su.SquareNorm(), su.DotProduct(sv), su.DotProduct(sv), sv.SquareNorm()};
  return dtkNoError;
}

int Dtk_PointProjSurf2ace_Ortho2::FillSecondOrder(Datas& iterate) const {
  if (m_Offset != 0) return dtkWarningDegeneratePoint;
  DerivativeTable table(kSecondDerivatives);
  const Dtk_ExtendedUVSurf2& at = iterate.Geom;
  if (const int status = at.m_Surface->EvaluateDerivatives(at.m_U, at.m_V, kSecondDerivatives,
                                                           table.Entries(), at.m_ExtensionMode))
    return status;
  if (const int status = FillFirstOrder(iterate)) return status;
  const Dtk_dir gap = at.m_Point - m_Problem.m_Target;
  const auto bend = [&](int i, int j) { return table(i, j).DotProduct(gap); };
  // FillFirstOrder assigns J, so these terms have to be added after it. On a circle of radius 2,
  // run through by its angle, with the target 1 inside, they turn 4 into 4 - 2 = 2; without them
  // the step would be half as long.
  iterate.J[0] += bend(2, 0);
  iterate.J[1] += bend(1, 1);
  iterate.J[2] += bend(1, 1);
  iterate.J[3] += bend(0, 2);
  return dtkNoError;
}

Dtk_PointProjSurf2ace_Ortho2::Verdict Dtk_PointProjSurf2ace_Ortho2::IsSolution(
    const Datas& iterate) {
  constexpr double kPartOfTolerance = 0.01;
  const Dtk_ExtendedUVSurf2& at = iterate.Geom;
  const bool isLongWay = IsLongWay(iterate, std::max(at.m_Su.Norm(), at.m_Sv.Norm()));
  if (!HasAny(m_Problem.m_Flags, kAcceptEarly))
    return isLongWay ? Verdict::kUnfinished : Verdict::kNoOpinion;
  const double limit = m_DistanceTolerance * kPartOfTolerance;
  const Dtk_dir gap = at.m_Point - m_Problem.m_Target;
  // The cross product measures how far the gap leans away from the normal, so a target high above
  // its foot passes too. Where there is no normal, only the distance counts.
  const bool isFoot =
      gap.Norm() < limit || (at.HasNormal() && gap.CrossProduct(at.m_Normal).Norm() < limit);
  if (isFoot) return Verdict::kAccepted;
  return isLongWay ? Verdict::kUnfinished : Verdict::kRejected;
}

NormalState Dtk_PointProjSurf2ace_Ortho2::CopyResult(Dtk_PointProjSurf2& problem) const {
  if (!m_HasResult) return NormalState::kNull;
  // The assignment replaces the whole base part, and the iterate's flags have kDerivatives added.
  // Target, tolerance and seed lie outside that part.
  const ProjectionFlags flags = problem.m_Flags;
  static_cast<Dtk_ExtendedUVSurf2&>(problem) = Best().Geom;
  problem.m_Flags = flags;
  if (m_Order == NewtonOrder::kSecond) return NormalState::kRegular;
  if (!problem.HasNormal()) return NormalState::kNull;
  return problem.m_Normal.DotProduct(GetDatas(0).Geom.m_Normal) < 0 ? NormalState::kFlipped
                                                                    : NormalState::kRegular;
}

int Dtk_PointProjSurf2ace_Ortho2::PickEnd(Dtk_PointProjSurf2& problem) const {
  if (m_NbEval < 2) return Dtk_Status::kFailed;
  const Dtk_ExtendedUVSurf2& picked = std::ranges::min(
      GetDatas(m_NbEval - 2).Geom, GetDatas(0).Geom, {},
      [&](const Dtk_ExtendedUVSurf2& at) { return (at.m_Point - problem.m_Target).Norm(); });
  problem.SetUV(picked.UV());
  problem.m_Point = picked.m_Point;
  problem.m_Normal = picked.m_Normal;
  // Only place, point and normal were copied, so the derivatives in the problem may belong
  // elsewhere. Unlike in CopyResult, the caller's own flags are lost.
  problem.m_Flags = kNormal;
  return dtkNoError;
}

void SortUVByKey(std::span<KeyedUV> places) { SortLaterFirst(places, &KeyedUV::key); }

}  // namespace Dtk_GeometricalTools
