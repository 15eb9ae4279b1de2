#include "xt/records/TopologyRecords.h"

#include <algorithm>
#include <cmath>

#include "xt/records/AttributeRecords.h"

namespace {

using enum XtChain;

// In units of the data.
constexpr double kSizeBox = 1000;
constexpr XtSpeltReal kLinearResolution{1e-8, "1.e-08"};
constexpr XtSpeltReal kSmallestTolerance{6e-9, "6.e-09"};
constexpr double kLargestTolerance = 1e-4;  // that goes without a warning

constexpr uint8_t kNewPart = 1;  // the state of a part, and of its nominal geometry

DtkXtOutput& BeginFields(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  context.output->Write(node.outputId, FirstAttributeOf(node));
  return *context.output;
}

// What bodies and assemblies have alike, behind their construction geometry.
void WritePartFields(DtkXtOutput& out, const DtkXtNode& part) {
  out.Write(nullptr, kSizeBox, kLinearResolution, part.FirstOf(XtList::kReferringInstances));
  out.Write(nullptr, nullptr, kNewPart, nullptr);
}

// --- Transforms ---

enum TransformFlag : int32_t {
  kTranslates = 1,
  kRotates = 2,
  kScales = 4,
  kReflects = 8,
  kIsGeneralAffine = 16,
};

int32_t FlagsOf(const Dtk_transfo& transform) {
  constexpr double kSameLength = 1e-8, kSameCosine = 1e-6, kSameScale = 1e-4;
  const Dtk_dir &x = transform.GetXdir(), &y = transform.GetYdir(), &z = transform.GetZdir();
  const auto differFromOne = [](double a, double b, double c, double limit) {
    return std::max({std::abs(a - 1), std::abs(b - 1), std::abs(c - 1)}) > limit;
  };
  int32_t flags = 0;
  if (transform.GetOrigin().Norm() > kSameLength) flags |= kTranslates;
  if (differFromOne(x.GetNormalized().x, y.GetNormalized().y, z.GetNormalized().z, kSameCosine)) {
    flags |= kRotates;
  }
  if (std::abs(transform.GetScale() - 1) > kSameScale) flags |= kScales;
  if (Dtk_dir::TripleProduct(x, y, z) <= 0) flags |= kReflects;
  if (differFromOne(x.Norm(), y.Norm(), z.Norm(), kSameLength)) flags |= kIsGeneralAffine;
  return flags;
}

void WriteTransform(DtkParasolidWriteContext& context, const DtkXtNode& instance,
                    const Dtk_transfo& transform) {
  DtkXtOutput& out = *context.output;
  const Dtk_dir &x = transform.GetXdir(), &y = transform.GetYdir(), &z = transform.GetZdir();
  out.WriteUncountedNodeType(kXmtTransform, instance.index + 1);
  out.Write(instance.secondId, &instance, nullptr, nullptr);
  out.Write(x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z, context.Placed(transform.GetOrigin()));
  out.Write(transform.GetScale(), FlagsOf(transform), kXtNullVector);
}

// --- Regions and shells ---

// The void around the body is its first record, what the shells enclose the second.
bool IsPaired(const DtkXtNode& region) {
  return !region.isKept && region.regionKind != XtRegionKind::kVoid;
}

XtIndex InsideOf(const DtkXtNode* region) { return RecordOf(region, region && IsPaired(*region)); }

// The side of a shell that faces the void.
XtIndex FrontOf(const DtkXtNode* shell) { return RecordOf(shell, shell && shell->boundsSolid); }

void WriteOneSidedShell(DtkXtOutput& out, const DtkXtNode& shell) {
  const DtkXtNode* const body = shell.GetOwner(kListed);
  const bool isGeneral = body && body->type == kXmtBody && body->bodyType == XtBodyType::kGeneral;
  const DtkXtNode* const nextInVoid = shell.isKept ? shell.GetNext(kAcross) : nullptr;
  out.Write(isGeneral ? nullptr : body);
  out.Write(nextInVoid ? FrontOf(nextInVoid) : RecordOf(shell.GetNext(kListed)));
  out.Write(shell.FirstOf(XtList::kFaces), shell.FirstOf(XtList::kEdges),
            shell.FirstOf(XtList::kVertices));
  out.Write(InsideOf(shell.GetOwner(shell.isKept ? kAcross : kMember)),
            shell.FirstOf(XtList::kFaces));
}

void WriteTwoSidedShell(DtkXtOutput& out, const DtkXtNode& shell) {
  const DtkXtNode* const face = shell.FirstOf(XtList::kFaces);
  out.Write(shell.GetOwner(kListed), shell.GetNext(shell.isKept ? kMember : kListed));
  out.Write(face, shell.FirstOf(XtList::kEdges), nullptr, InsideOf(shell.GetOwner(kMember)),
            nullptr);

  const DtkXtNode* const ownVoid = shell.GetOwner(kAcross);
  out.WriteNodeType(kXmtShell, shell.index + 1);
  out.Write(shell.secondId, nullptr, nullptr,
            FrontOf(shell.isKept ? shell.GetNext(kAcross) : nullptr));
  out.Write(nullptr, nullptr, nullptr);
  out.Write(ownVoid && !ownVoid->IsRemoved() ? ownVoid : shell.GetOwner(kMember), face);
}

// --- Fins ---

bool IsNonManifold(const DtkXtNode* edge) {
  const DtkXtNodeList* const fins = edge ? edge->FindAttribute(XtList::kFins) : nullptr;
  return fins && fins->Count(3) > 2;
}

// The next one around the edge; null for a fin that is alone.
const DtkXtNode* OtherFin(const DtkXtNode& fin) {
  if (const DtkXtNode* next = fin.GetNext(kAcross)) return next;
  const DtkXtNode* const edge = fin.GetOwner(kAcross);
  return IsNonManifold(edge) ? edge->FirstOf(XtList::kFins) : fin.GetPrevious(kAcross);
}

// Then its second record is the fin without loop that runs the other way.
bool IsOwnPartner(const DtkXtNode& fin) {
  return fin.ownRecordCount > 1 && fin.finSense != XtFinSense::kNone && !OtherFin(fin);
}

XtIndex OtherRecord(const DtkXtNode& fin) {
  return IsOwnPartner(fin) ? RecordOf(&fin, 1) : RecordOf(OtherFin(fin));
}

XtIndex FinAlong(const DtkXtNode& edge) {
  const DtkXtNode* const first = edge.FirstOf(XtList::kFins);
  const bool isAgainst =
      first && !RunsAlong(first->finSense) && first->finSense != XtFinSense::kNone;
  return isAgainst && !IsNonManifold(&edge) ? OtherRecord(*first) : RecordOf(first);
}

// One without records of its own stands for the second record of its other.
XtIndex NextAtVertex(const DtkXtNode& fin) {
  const DtkXtNode* const next = fin.GetNext(kListed);
  return next && next->index == 0 ? RecordOf(next->GetNext(kAcross), 1) : RecordOf(next);
}

char SenseOf(XtFinSense sense) {
  return sense == XtFinSense::kNone ? '?' : RunsAlong(sense) ? '+' : '-';
}

// --- Tolerances, in units of the data ---

double ReportedTolerance(DtkParasolidWriteContext& context, const DtkXtNode& node, XtReport code) {
  const double tolerance = std::max(context.Scaled(node.tolerance), 0.0);
  if (!node.isKept && tolerance > kLargestTolerance) context.Report(code, node.sourceId);
  return tolerance;
}

// Kept data are taken as they are, and there 0 says that the entity is exact.
void WriteTolerance(DtkXtOutput& out, const DtkXtNode& node, double tolerance) {
  if (node.isKept && tolerance == 0) return out.Write(kXtNullReal);
  if (!node.isKept && tolerance <= kSmallestTolerance.value) return out.Write(kSmallestTolerance);
  out.Write(tolerance);
}

// The largest among the edges without curve that meet there; nothing when there is none.
std::optional<double> ToleranceOfEdges(const DtkXtNode& vertex) {
  std::optional<double> largest;
  const DtkXtNodeList* const fins = vertex.FindAttribute(XtList::kFins);
  if (!fins) return largest;
  for (const DtkXtNode& fin : *fins) {
    const DtkXtNode* const edge = fin.GetOwner(kAcross);
    if (edge && !edge->partner) largest = std::max(largest.value_or(0), edge->tolerance);
  }
  return largest;
}

}  // namespace

void WritePointerListBlockNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const DtkXtNodeList* const parts = node.FindAttribute(XtList::kSubInstances);
  context.output->Write(static_cast<int32_t>(parts ? parts->Count() : 0), nullptr);
  if (!parts) return;
  for (const DtkXtNode& part : *parts) context.output->Write(&part);
}

void WriteAssemblyNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr uint8_t kCollective = 1;
  DtkXtOutput& out = BeginFields(context, node);
  out.Write(node.partner, nullptr, nullptr, nullptr, nullptr);
  WritePartFields(out, node);
  out.Write(kCollective, node.FirstOf(XtList::kSubInstances));
}

void WriteInstanceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr uint8_t kPositive = 1;
  const uint32_t transform = node.transformIndex;
  const bool isMoved = transform < context.instanceTransforms.size();
  DtkXtOutput& out = BeginFields(context, node);
  out.Write(kPositive, node.GetOwner(kAcross), RecordOf(isMoved ? &node : nullptr, 1));
  out.Write(node.GetOwner(kMember), node.GetNext(kMember), node.GetPrevious(kMember));
  out.Write(node.GetNext(kAcross), node.GetPrevious(kAcross));
  if (isMoved) WriteTransform(context, node, context.instanceTransforms[transform]);
}

// Meshes and polylines stand where construction geometry belongs, until the version is changed.
void WriteBodyNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  context.currentBody = &node;
  const bool hasMeshes = context.version >= kXtMeshVersion;
  DtkXtOutput& out = BeginFields(context, node);
  out.Write(node.partner, hasMeshes ? node.FirstOf(XtList::kMeshSurfaces) : nullptr,
            hasMeshes ? node.FirstOf(XtList::kPolylines) : nullptr, nullptr);
  WritePartFields(out, node);
  out.Write(static_cast<uint8_t>(node.bodyType), kNewPart);
  out.Write(node.bodyType == XtBodyType::kGeneral ? nullptr : node.FirstOf(XtList::kShells));
  for (const XtList list : {XtList::kSurfaces, XtList::kCurves, XtList::kPoints, XtList::kRegions,
                            XtList::kEdges, XtList::kVertices}) {
    out.Write(node.FirstOf(list));
  }
}

void WriteRegionNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const DtkXtNode *const body = node.GetOwner(kMember), *const shell =
                                                            node.FirstOf(XtList::kShells);
  const char kind = node.regionKind == XtRegionKind::kSolid ? 'S' : 'V';
  DtkXtOutput& out = BeginFields(context, node);
  if (!IsPaired(node)) {
    out.Write(body, node.GetNext(kMember), InsideOf(node.GetPrevious(kMember)));
    out.Write(node.regionKind == XtRegionKind::kVoid ? FrontOf(shell) : RecordOf(shell), kind);
    return;
  }
  out.Write(body, RecordOf(&node, 1), nullptr, FrontOf(shell), 'V');
  out.WriteNodeType(kXmtRegion, node.index + 1);
  out.Write(node.secondId, nullptr, body, node.GetNext(kMember), &node, shell, kind);
}

void WriteShellNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = BeginFields(context, node);
  node.boundsSolid ? WriteTwoSidedShell(out, node) : WriteOneSidedShell(out, node);
}

void WriteFaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const DtkXtNode *const next = node.GetNext(kMember), *const previous = node.GetPrevious(kMember);
  DtkXtOutput& out = BeginFields(context, node);
  out.Write(kXtNullReal, next, previous, node.FirstOf(XtList::kLoops), node.GetOwner(kMember));
  out.Write(node.partner, node.isPositive ? '+' : '-');
  out.Write(node.GetNext(kOnGeometry), node.GetPrevious(kOnGeometry));
  out.Write(next, previous, FrontOf(node.GetOwner(kMember)));
}

void WriteLoopNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  BeginFields(context, node)
      .Write(node.FirstOf(XtList::kFins), node.GetOwner(kMember), node.GetNext(kMember));
}

void WriteHalfedgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  const DtkXtNode *const before = node.GetPrevious(kMember), *const edge = node.GetOwner(kAcross);
  out.Write(FirstAttributeOf(node), node.GetOwner(kMember), node.GetNext(kMember), before);
  out.Write(node.GetOwner(kListed), OtherRecord(node), edge, node.partner, NextAtVertex(node));
  out.Write(SenseOf(node.finSense));
  if (!IsOwnPartner(node)) return;

  out.WriteUncountedNodeType(kXmtHalfedge, node.index + 1);
  out.Write(nullptr, nullptr, nullptr, nullptr, before ? before->GetOwner(kListed) : nullptr);
  out.Write(&node, edge, nullptr, nullptr, RunsAlong(node.finSense) ? '-' : '+');
}

void WriteEdgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  const double tolerance = ReportedTolerance(context, node, XtReport::kEdgeToleranceTooBig);
  DtkXtOutput& out = BeginFields(context, node);
  node.partner ? out.Write(kXtNullReal) : WriteTolerance(out, node, tolerance);
  out.Write(FinAlong(node), node.GetPrevious(kListed), node.GetNext(kListed), node.partner);
  out.Write(node.GetNext(kOnGeometry), node.GetPrevious(kOnGeometry), node.GetOwner(kListed));
}

void WriteVertexNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  double own = ReportedTolerance(context, node, XtReport::kVertexToleranceTooBig);
  const bool isOfWire = node.vertexKind == XtVertexKind::kOfWire;
  if (isOfWire && !node.isKept && own < kSmallestTolerance.value) own = 0;
  const std::optional<double> ofEdges = ToleranceOfEdges(node);

  DtkXtOutput& out = BeginFields(context, node);
  out.Write(node.FirstOf(XtList::kFins), node.GetPrevious(kListed), node.GetNext(kListed),
            node.partner);
  if (own == 0 && !ofEdges) {
    out.Write(kXtNullReal);
  } else {
    WriteTolerance(out, node, std::max(own, context.Scaled(ofEdges.value_or(0))));
  }
  out.Write(node.GetOwner(node.vertexKind == XtVertexKind::kAlone ? kAcross : kListed));
}
