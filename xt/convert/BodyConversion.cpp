#include "xt/convert/BodyConversion.h"

#include <algorithm>
#include <cmath>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "xt/convert/BodyPreparation.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/FacesAsBodies.h"
#include "xt/convert/KeptBodies.h"
#include "xt/convert/PointBodies.h"
#include "xt/convert/TopologyWalks.h"
#include "xt/convert/VertexStitching.h"
#include "xt/convert/VolumeConversion.h"

namespace {

// Millimetres: a line or a plane that is larger than the first is cut to the second.
constexpr double kEndless = 1e6, kSizeOfEndless = 1;
constexpr double kSizeBox = 1000;  // in the units of the data, about their origin

// --- The size box ---

bool Fits(const DtkParasolidWriteContext& context, const Dtk_pnt& point) {
  return context.Placed(point).IsEqual({}, kSizeBox / 2);
}

bool Fits(const DtkParasolidWriteContext& context, const Dtk_Result<Dtk_Box>& box) {
  return box && (box->IsEmpty() || (Fits(context, box->min) && Fits(context, box->max)));
}

bool Fits(const DtkParasolidWriteContext& context, const Dtk_Vertex* vertex) {
  const std::optional<Dtk_pnt> point = PointOf(vertex);
  return !point || Fits(context, *point);
}

// The stored curve may be much larger than the edge, but its box is the cheaper one.
bool Fits(const DtkParasolidWriteContext& context, const Dtk_Edge& edge) {
  const Dtk_VertexPtr start = edge.GetStartVertex().value, end = edge.GetEndVertex().value;
  if (!Fits(context, start.get()) || !Fits(context, end.get())) return false;
  const Dtk_CurvePtr curve = edge.GetCurve(Dtk_Edge::Trim::kAsStored);
  if (!curve || (curve->GetType() == DTK_TYPE_LINE && start && end)) return true;
  if (Fits(context, curve->GetBoundingBox())) return true;
  const Dtk_Result<Dtk_Box> box = CurveBetweenVertices(edge)->GetBoundingBox(true);
  return !box || Fits(context, box);
}

bool HasEdges(const Dtk_Face& face) {
  for (size_t i = 0; i < face.GetNumLoops(); ++i)
    if (const auto loop = face.GetLoop(i); loop && !StoredCoedges(**loop).empty()) return true;
  return false;
}

// A face is judged by its edges, and by its surface when it has none.
bool Fits(const DtkParasolidWriteContext& context, const Dtk_Face& face) {
  const bool isWire = !face.GetSurface(Dtk_Face::Bounds::kAsStored);
  if (isWire && !context.options.writesFacelessBodies) return true;
  bool hasEdges = false;
  for (const Dtk_Loop* loop : LoopsOf(face)) {
    if (loop->IsVertexLoop() && !Fits(context, loop->GetVertex().get())) return false;
    for (const XtCoedgeUse& use : StoredCoedges(*loop)) {
      if (use.edge && !Fits(context, *use.edge)) return false;
      hasEdges = true;
    }
  }
  if (hasEdges || isWire) return true;
  const Dtk_Result<Dtk_Box> box = face.GetBoundingBox();
  return !box || Fits(context, box);
}

// Where all vertices and edges fit, used or not, only faces without edges are left to be judged.
bool FitsSizeBox(const DtkParasolidWriteContext& context, const Dtk_Body& body) {
  const auto fits = [&](const auto& shape) { return Fits(context, *shape); };
  const auto fitsAsVertex = [&](const Dtk_VertexPtr& vertex) {
    return Fits(context, vertex.get());
  };
  const bool areEdgesFine = std::ranges::all_of(body.GetEntities<Dtk_Vertex>(), fitsAsVertex) &&
                            std::ranges::all_of(body.GetEntities<Dtk_Edge>(), fits);
  return std::ranges::all_of(body.GetEntities<Dtk_Face>(), [&](const Dtk_FacePtr& face) {
    return (areEdgesFine && HasEdges(*face)) || Fits(context, *face);
  });
}

// --- Before the nodes are made ---

// A reference is construction geometry: what has no end becomes one.
void BoundAndMarkReference(Dtk_Body& body) {
  const Dtk_InfoPtr& info = body.GetInfo();
  const bool isReference = info && (info->GetInfiniteGeometryFlag() || info->GetRefEntityFlag());
  if (body.BoundInfiniteGeometry(kEndless, kSizeOfEndless) || isReference)
    body.EditInfo().SetRefEntityFlag(1);
}

void Prepare(DtkParasolidWriteContext& context, Dtk_BodyPtr& body) {
  if (context.body.isNoSeparate) {
    body->ConvertRevolutionFaces();
    if (context.body.isMesh) StitchBodyVertices(context, *body);
    return;
  }
  BoundAndMarkReference(*body);
  body->ConvertRevolutionFaces();
  XtOptions& options = context.options;
  const bool sewsFaces = options.preparation.sewsFaces;
  if (MarkOf(*body, "__MergedBody__") && !options.writesFacesAsBodies && !options.mergesOpenShells)
    options.preparation.sewsFaces = true;
  PrepareBody(context, body);
  options.preparation.sewsFaces = sewsFaces;
}

// --- The ways to the nodes ---

// From here on the output changes no geometry.
void ConvertAsKept(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body) {
  context.options.writesFacesAsBodies = context.options.preparation.sewsFaces = false;
  context.options.approximationLevel = 0;
  if (DtkXtNode* const node = ConvertKeptBody(context, body)) context.body.nodes.push_back(node);
}

// False when it has stopped after the first.
bool ConvertVolumesAndShells(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body,
                             bool canAttach) {
  const XtColourScope colour(context, *body);
  for (const Dtk_VolumePtr& volume : VolumesOf(*body)) {
    ConvertVolume(context, volume, body);
    if (!canAttach) return false;
  }
  const std::vector<Dtk_ShellPtr> shells = OpenShellsOf(*body);
  if (context.options.mergesOpenShells && shells.size() > 1 && canAttach && !context.body.isMesh) {
    ConvertOpenShellsAsOne(context, body);
    return true;
  }
  for (const Dtk_ShellPtr& shell : shells) {
    const size_t nodesBefore = context.model.NodeCount();
    ConvertOpenShell(context, shell, body);
    if (!canAttach && context.model.NodeCount() > nodesBefore) return false;
  }
  return true;
}

}  // namespace

void ConvertBodyToNodes(DtkParasolidWriteContext& context, Dtk_BodyPtr& body, bool canAttach) {
  if (!body) return;
  XtBodyState& state = context.body;
  state.mayHaveMeshes = true;
  context.model.makesKeptNodes = state.hasKeptData = body->IsFromKernel();
  state.isMesh = !state.hasKeptData && MarkOf(*body, "#IsMesh");
  state.isNoSeparate = !state.hasKeptData && MarkOf(*body, "#NoSeparate");
  if (state.hasKeptData) {
    ConvertAsKept(context, body);
    return ConvertPointBodies(context, body);
  }

  if (const Dtk_Result<Dtk_Box> box = body->ComputeBoundingBox()) context.box.Merge(*box);
  Prepare(context, body);
  if (!body) return;
  state.mayHaveMeshes = body->HasMeshFaces();
  if (!FitsSizeBox(context, *body)) return context.Report(XtReport::kSurfaceInvalid, *body);

  const XtOptions& options = context.options;
  if (options.writesFacesAsBodies && !options.mergesOpenShells && !state.isNoSeparate)
    ConvertFacesAsBodies(context, body, canAttach);
  else if (!ConvertVolumesAndShells(context, body, canAttach))
    return;
  if (!state.isNoSeparate) ConvertPointBodies(context, body);
}
