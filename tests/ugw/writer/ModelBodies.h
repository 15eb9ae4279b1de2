// Bodies of the model that bring free curves, points and work geometry into a part.
#pragma once

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace Dtk_Ugw {

// In one more shell.
inline void AddWires(const Dtk_BodyPtr& body, const Dtk_tab<Dtk_CurvePtr>& curves,
                     const Dtk_tab<Dtk_PointPtr>& points = {}) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  if (!curves.IsEmpty()) shell->AddWire(curves);
  if (!points.IsEmpty()) shell->AddWirePoints(points);
  body->AddWireShell(shell);
}

inline Dtk_BodyPtr WireBody(const Dtk_tab<Dtk_CurvePtr>& curves,
                            const Dtk_tab<Dtk_PointPtr>& points = {}) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddWires(body, curves, points);
  return body;
}

inline Dtk_BodyPtr PointBody(const Dtk_pnt& point = {1, 2, 3}) {
  return WireBody({}, {Dtk_Point::Create(point)});
}

// This surface on one face, in an open shell.
inline Dtk_BodyPtr FaceBody(const Dtk_SurfacePtr& surface) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(surface);
  shell->AddFace(face, Dtk_Orientation::kForward);
  body->AddOpenShell(shell);
  return body;
}

}  // namespace Dtk_Ugw
