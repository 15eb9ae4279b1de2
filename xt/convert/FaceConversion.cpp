#include "xt/convert/FaceConversion.h"

#include <cmath>
#include <numbers>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/LoopAssembly.h"
#include "xt/convert/SurfaceConversion.h"
#include "xt/convert/TopologyWalks.h"
#include "xt/records/CurveValues.h"
#include "xt/records/KeptValues.h"
#include "xt/records/SurfaceValues.h"

namespace {

const Dtk_string kFaceNumber = "#CF";

// A spline counts as closed where its ends meet, whatever the model says of it.
bool HasNoBorder(const Dtk_Surface& surface, const DtkXtNode& written) {
  const bool isSaidToBe = surface.IsUClosed() && surface.IsVClosed();
  switch (written.type) {
    case kXmtSphere:
    case kXmtTorus:
    case kXmtMeshSurface:
      return true;
    case kXmtBSurface: {
      const XtSurfaceClosure closure = ClosureOf(EntityOf<Dtk_NurbsSurface>(written));
      return isSaidToBe || (closure.u.isClosed && closure.v.isClosed);
    }
    case kXmtSpunSurface:
      return isSaidToBe || (written.partner->type == kXmtBCurve &&
                            DtkXt_IsClosedNurbsCurve(EntityOf<Dtk_NurbsCurve>(*written.partner)));
    default:
      return false;
  }
}

// The part of a ball or a torus within a box has edges, and a record knows no boxes. A torus that
// reaches over its axis ends there.
bool IsWithinBox(const Dtk_Surface& surface, const DtkXtNode& written) {
  constexpr double kAll = 0.999;  // parts of the whole range
  if (!surface.HasDomain() || (written.type != kXmtSphere && written.type != kXmtTorus))
    return false;
  const Dtk_Domain box = surface.GetDomain(), whole = surface.GetNaturalDomain().value;
  const auto isPart = [&](Along along) {
    return RangeOf(box, along).Length() < kAll * RangeOf(whole, along).Length();
  };
  const auto* const torus = dtk_Cast<Dtk_ToroidalSurface>(&surface);
  const bool endsAtAxis =
      torus && std::abs(torus->GetMajorRadius()) < std::abs(torus->GetMinorRadius());
  return isPart(Along::kU) || (!endsAtAxis && isPart(Along::kV));
}

// Nothing can join a face that is its whole surface.
bool NeedsNoLoop(const Dtk_Face& face, const Dtk_Surface& surface, const DtkXtNode& node) {
  const Dtk_ShellPtr shell = face.GetShell(0).value;
  const DtkXtNode& base = BaseSurfaceOf(node);
  return shell && shell->GetNumFaces() == 1 && HasNoBorder(surface, base) &&
         !IsWithinBox(surface, base);
}

// --- Surfaces that pass through their axis ---
// Their record holds one side of it, which the box of the surface chooses. For a face without a box
// that of the surface may be missing, or another face's: it stays only where the edges agree.

// The middle of its first edge with a curve.
std::optional<Dtk_pnt> PointOnRim(const Dtk_Face& face) {
  for (const Dtk_Loop* loop : LoopsOf(face)) {
    for (const XtCoedgeUse& use : StoredCoedges(*loop)) {
      if (const Dtk_CurvePtr curve = use.edge ? CurveBetweenVertices(*use.edge) : nullptr)
        return MiddlePointOf(*curve);
    }
  }
  return std::nullopt;
}

void ChooseSide(const Dtk_Face& face, Dtk_ConicalSurface& cone) {
  const double vOfApex = -cone.GetRadius() / (cone.LengthOfV() * std::sin(cone.GetSemiAngle()));
  const std::optional<Dtk_pnt> point = PointOnRim(face);
  if (!point || !(std::abs(vOfApex) < kUnbounded)) return;
  const Dtk_pnt apex = cone.EvaluatePoint(0, vOfApex).value;
  const Dtk_dir up = std::cos(cone.GetSemiAngle()) * cone.GetAxisDirection();
  const bool isAbove = up.DotProduct(*point - apex) > 0;
  const Dtk_Domain box = cone.GetDomain();
  if (cone.HasDomain() && isAbove == ((box.vMin + box.vMax) / 2 > vOfApex)) return;
  cone.TrimByDomain(
      {box.uMin, box.uMax, isAbove ? vOfApex : -kUnbounded, isAbove ? kUnbounded : vOfApex});
}

void ChooseSide(const Dtk_Face& face, Dtk_ToroidalSurface& torus) {
  const double major = torus.GetMajorRadius(), minor = torus.GetMinorRadius();
  const std::optional<Dtk_pnt> point = major > 0 && major < minor ? PointOnRim(face) : std::nullopt;
  if (!point) return;
  const double out = torus.GetFrame().DistanceFromAxis(*point);
  const double up = torus.UnitAxis().DotProduct(*point - torus.GetAxisOrigin());
  const bool isInner =
      std::abs(std::hypot(out + major, up) - minor) < std::abs(std::hypot(out - major, up) - minor);
  if (isInner == LiesBeyondAxis(torus)) return;
  const Dtk_Domain box = torus.GetDomain();
  const double reach = isInner ? std::acos(major / minor) : std::numbers::pi;
  torus.TrimByDomain({box.uMin, box.uMax, std::numbers::pi - reach, std::numbers::pi + reach});
}

// The next face on the same surface bounds it anew, and the record is written after that.
Dtk_SurfacePtr OwnSurfaceOf(const Dtk_Face& face) {
  const Dtk_SurfacePtr surface = Dtk_CloneSurface(face.GetSurface());
  if (!surface || face.GetDomain()) return surface;
  if (auto* cone = dtk_Cast<Dtk_ConicalSurface>(surface.get())) ChooseSide(face, *cone);
  if (auto* torus = dtk_Cast<Dtk_ToroidalSurface>(surface.get())) ChooseSide(face, *torus);
  return surface;
}

// --- The node ---

// Sets the sense of the node, and the parameters in which the curves of its fins are written.
void EnterFace(DtkParasolidWriteContext& context, DtkXtNode& node, const Dtk_SurfacePtr& surface) {
  const XtSurfaceParameters parameters = ParametersOf(context, surface, *node.partner);
  node.isPositive = node.isForwardInShell != parameters.turnsSense;
  context.face.parameterMap = parameters.map;
  context.face.hasOtherParameters = parameters.isReplaced;
  context.face.writtenSurface = parameters.written;
}

bool ConvertBoundary(DtkParasolidWriteContext& context, DtkXtNode& node, const Dtk_Face& face,
                     const Dtk_SurfacePtr& surface) {
  EnterFace(context, node, surface);
  const std::optional<size_t> loops = context.body.hasKeptData ? ConvertKeptFaceLoops(context, node)
                                                               : ConvertFaceLoops(context, node);
  context.face = {};
  return loops && (*loops > 0 || context.body.isNoSeparate || NeedsNoLoop(face, *surface, node));
}

}  // namespace

DtkXtNode* ConvertFace(DtkParasolidWriteContext& context, const Dtk_OrientedFace& oriented) {
  Dtk_Face& face = *oriented.face;
  if (DtkXtNode* const known = context.model.FindNodeByEntityId(face)) return known;
  const size_t first = context.model.NodeCount();

  const bool isKept = context.body.hasKeptData;
  const Dtk_SurfacePtr surface = isKept ? face.GetSurface() : OwnSurfaceOf(face);
  DtkXtNode* const surfaceNode =
      surface ? ConvertSurface(context, surface, isKept ? XtSharing::kShared : XtSharing::kOwnNode)
              : nullptr;
  if (!surfaceNode) {
    const Dtk_SurfacePtr stored = face.GetSurface(Dtk_Face::Bounds::kAsStored);
    context.Report(XtReport::kSurfaceInvalid, stored ? static_cast<Dtk_Entity&>(*stored) : face);
    DiscardNodesFrom(context, first);
    return nullptr;
  }

  DtkXtNode& node = context.model.CreateNode(kXmtFace, oriented.face, XtIdMap::kOfBody);
  node.isForwardInShell = IsForward(oriented.orientation);
  AttachGeometry(node, *surfaceNode);
  if (!ConvertBoundary(context, node, face, surface)) {
    DiscardNodesFrom(context, first);
    return nullptr;
  }
  face.EditInfo().AddAttribute(kFaceNumber, context.body.faceCount++);
  return &node;
}
