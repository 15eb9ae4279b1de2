#include "geom/solid/SolidMarks.h"

#include "cdtk/faces/EdgeConvexity.h"

namespace {

constexpr uint32_t kLastingFaceFlags = FaceFlag::kSameSense | FaceFlag::kInClosedShell |
                                       FaceFlag::kPreferred | FaceFlag::kNotToBeSewn |
                                       FaceFlag::kInvalidTrim;
constexpr uint32_t kLastingEdgeFlags = EdgeFlag::kMade | EdgeFlag::kSmooth | EdgeFlag::kConvex |
                                       EdgeFlag::kCurvatureClass1 | EdgeFlag::kCurvatureClass2 |
                                       EdgeFlag::kCurvatureClass3 | EdgeFlag::kProtected;

}  // namespace

void ClearFaceFlags(CDtkTopo_Solid& solid, uint32_t mask, FlagsOf which) {
  for (CDtkTopo_Face& face : solid.Faces()) {
    face.Clear(mask);
    if (which == FlagsOf::kFaceAndCoEdges) ClearFlags(face, mask, which);
  }
}

void ClearEdgeFlags(CDtkTopo_Solid& solid, uint32_t mask) {
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.Clear(mask);
}

void ClearVertexFlags(CDtkTopo_Solid& solid, uint32_t mask) {
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) vertex.Clear(mask);
}

void ResetFlags(CDtkTopo_Solid& solid, uint32_t faceMask, uint32_t edgeMask) {
  if (!solid.GetFirstFace()) return;
  for (CDtkTopo_Face& face : solid.Faces()) {
    face.flags = (face.flags & (faceMask | kLastingFaceFlags)) | FaceFlag::kSenseDoubtful;
    ClearCoEdgeFlags(face, CoEdgeFlag::kJoinMark | CoEdgeFlag::kLoose);
  }
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.flags &= edgeMask | kLastingEdgeFlags;
}

int MarkEdgesOfFaces(CDtkTopo_Solid& solid, uint32_t mask) {
  int count = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (face.HasAll(mask)) count += MarkEdges(face, 0);
  }
  return count;
}

int MarkFacesOnClosedSurfaces(CDtkTopo_Solid& solid) {
  int count = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (!face.Surface() || !face.Surface()->HasSeam()) continue;
    face.Set(FaceFlag::kSelected);
    ++count;
  }
  return count;
}

void ClassifyEdges(CDtkTopo_Solid& solid, double tolerance) {
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    const CDtkTopo_CoEdge* first = edge.GetCoEdge();
    if (!edge.Curve()) {
      edge.Set(EdgeFlag::kSmooth);
    } else if (!first || &first->Partner() == first) {
      edge.Clear(EdgeFlag::kSmooth);
      edge.Set(EdgeFlag::kFree | EdgeFlag::kConvex);
    } else {
      ClassifyConvexity(edge, first, &first->Partner(), tolerance);
    }
  }
}
