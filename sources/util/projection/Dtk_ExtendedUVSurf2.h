// A place on a surface with what is known there: point, derivatives, normal. The place may lie
// beyond the surface's box, and the surface may be taken at a distance along its normal.
#pragma once

#include "sources/util/projection/ProjectionFlags.h"
#include "sources/util/surfaces/Dtk_Surface.h"

namespace Dtk_GeometricalTools {

// A plain value that is cheap to copy. It doesn't keep the surface alive: its caller does.
struct Dtk_ExtendedUVSurf2 {
  static constexpr double kShortestNormal = 1e-6;

  Dtk_ExtendedUVSurf2() = default;
  Dtk_ExtendedUVSurf2(const Dtk_Surface& surface, const Dtk_2dVector& place, ProjectionFlags flags,
                      Dtk_Extension extension)
      : m_Surface(&surface),
        m_ExtensionMode(extension),
        m_Flags(flags),
        m_U(place.u),
        m_V(place.v) {}

  Dtk_2dVector UV() const { return {m_U, m_V}; }
  void SetUV(const Dtk_2dVector& place) {
    m_U = place.u;
    m_V = place.v;
  }

  // Fills at least the fields that the flags ask for. A failure leaves all of them as they were:
  // the surface's own code; dtkWarningDegeneratePoint where the normal's derivatives are needed and
  // there is no normal; dtkErrorCannotCompute for a parameter beyond 1e81.
  int ComputeUV();
  // Point and first derivatives whatever the flags, as the given surface answers them.
  int ComputeUVFromDerivatives(const Dtk_Surface& surface);
  bool HasNormal() const { return m_Normal.Norm() > kShortestNormal; }

  const Dtk_Surface* m_Surface = nullptr;
  Dtk_Extension m_ExtensionMode{};
  ProjectionFlags m_Flags = ProjectionFlag::kAll;
  Dtk_pnt m_Point;
  Dtk_dir m_Su, m_Sv;
  Dtk_dir m_Normal;  // Su x Sv at length 1; shorter than 1e-8 where the surface has none
  Dtk_dir m_Nu, m_Nv;
  double m_U = 0, m_V = 0;
};

// ComputeUV for the surface moved by the offset along its normal.
int EvaluateExtendedSurface(Dtk_ExtendedUVSurf2& state, double offset);

}  // namespace Dtk_GeometricalTools
