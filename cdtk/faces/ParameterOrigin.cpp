#include "cdtk/faces/ParameterOrigin.h"

#include <cmath>

#include "cdtk/faces/FaceTransforms.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"

namespace {

// The parameter that goes about the surface's axis.
std::optional<Along> AlongTurn(const CDtk3d_Surf& surface) {
  switch (surface.Kind()) {
    case CDtk3d_Kind::kCylinder:
    case CDtk3d_Kind::kCone:
    case CDtk3d_Kind::kSRevol:
      return kU;
    case CDtk3d_Kind::kSphere:
    case CDtk3d_Kind::kTorus:
      return kV;
    default:
      return std::nullopt;
  }
}

void TurnAboutAxis(CDtk3d_Surf& surface, double value) {
  const auto* cylinder = surface.As<CDtk3d_Cylinder>();
  const auto* revolution = surface.As<CDtk3d_SRevol>();
  const CDtk3d_Axis3 frame = surface.GetPosition().value_or(CDtk3d_Axis3());
  surface.Rotate(revolution ? revolution->Axis().AsLine() : Dtk_Axis{frame.origin, frame.Z},
                 cylinder ? value / cylinder->Radius() : value);
}

bool TurnTube(CDtk3d_Torus& torus, double value) {
  if (!torus.Range(kU).IsPeriodic() || torus.Range(kU).HasPointBoundary()) return false;
  torus.SetPhase(torus.Phase() + value);
  return true;
}

// A circle or ellipse that comes to start there.
bool TurnProfile(CDtk3d_ProfileSurf& surface, double value) {
  const CDtk3d_Kind kind = surface.Profile().Kind();
  if (!surface.Range(kV).IsPeriodic() ||
      (kind != CDtk3d_Kind::kCircle && kind != CDtk3d_Kind::kEllipse))
    return false;
  const double start = value - cdtk::kTwoPi * std::floor(value / cdtk::kTwoPi);
  auto profile = surface.Profile().Clone();
  profile->SetRange(start, start);
  surface.SetProfile(*profile);
  return true;
}

bool ChangeOrigin(CDtk3d_Surf& surface, Along along, double value) {
  if (AlongTurn(surface) == along) {
    TurnAboutAxis(surface, value);
    return true;
  }
  if (auto* torus = surface.As<CDtk3d_Torus>()) return TurnTube(*torus, value);
  const bool hasProfile =
      surface.Kind() == CDtk3d_Kind::kSExtrud || surface.Kind() == CDtk3d_Kind::kSRevol;
  return hasProfile && along == kV && TurnProfile(static_cast<CDtk3d_ProfileSurf&>(surface), value);
}

}  // namespace

bool MoveParameterOrigin(CDtkTopo_Face& face, Along along, double value) {
  if (!face.Surface() || !ChangeOrigin(*face.EditSurface(), along, value)) return false;
  TranslatePCurves(face, Dtk_2ddir(cdtk::Uv(along, -value, 0)));
  return true;
}
