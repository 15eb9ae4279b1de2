#include "cdtk/faces/SeamMoves.h"

#include <cmath>

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"

using cdtk::kTolerance;

bool CentreBetweenSeams(CDtkTopo_Face& face, Along along) {
  const CDtk2d_Box box = face.GetUVBox();
  if (!face.Surface() || !box.valid) return false;
  const double by =
      cdtk::Coordinate(box.Center(), along) - face.Surface()->Range(along).WrapLength() / 2;
  return std::abs(by) > kTolerance && MoveParameterOrigin(face, along, by);
}

bool MoveNurbsSeam(CDtkTopo_Face& face, Along along, double t) {
  const CDtk3d_Surf* surface = face.Surface();
  if (!surface || !surface->Range(along).IsPeriodic()) return false;
  if (const auto* nurbs = surface->As<CDtk3d_SNurbs>()) {
    auto moved = nurbs->MoveSeamTo(along, t);
    if (!moved) return false;
    face.SetSurface(std::move(moved));
    return true;
  }
  const bool isSwept =
      surface->Kind() == CDtk3d_Kind::kSExtrud || surface->Kind() == CDtk3d_Kind::kSRevol;
  if (!isSwept || along != kV) return false;
  const auto* profile =
      static_cast<const CDtk3d_ProfileSurf*>(surface)->Profile().As<CDtk3d_CNurbs>();
  const auto moved = profile ? profile->MoveSeam(t) : nullptr;
  if (!moved) return false;
  const CDtk3d_ParamRange u = surface->Range(kU);
  static_cast<CDtk3d_ProfileSurf*>(face.EditSurface())->SetProfile(*moved);
  face.EditSurface()->SetRange(kU, u.min, u.max);  // the new profile may have made it a whole turn
  return true;
}

bool StartKnotsAtZero(CDtkTopo_Face& face, Along along) {
  const auto* nurbs = face.Surface() ? face.Surface()->As<CDtk3d_SNurbs>() : nullptr;
  const double start = nurbs ? nurbs->GetDomainStart(along) : 0;
  if (std::abs(start) <= kTolerance ||
      !face.EditSurface()->As<CDtk3d_SNurbs>()->ShiftParams(along, -start))
    return false;
  TranslatePCurves(face, Dtk_2ddir(cdtk::Uv(along, -start, 0)));
  return true;
}
