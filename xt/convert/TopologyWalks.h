// The ways through a body that the converters take. All pass over what is missing. The pointers are
// good as long as the body holds its entities.
#pragma once

#include <optional>
#include <vector>

#include "sources/util/curves/CurveMiddle.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

// Millimetres. Vertices that are closer may be one, and an edge that is shorter may be none.
inline constexpr double kStitchingDistance = 0.01;

// A coedge on the way round a face.
struct XtCoedgeUse {
  Dtk_Vertex* Tail() const { return VertexAt(isAlong); }
  Dtk_Vertex* Head() const { return VertexAt(!isAlong); }
  bool FollowsUVCurve() const { return isAlong == IsForward(coedge->GetOrientation()); }

  Dtk_Coedge* coedge = nullptr;
  Dtk_Edge* edge = nullptr;  // null for a coedge without one
  bool isAlong = true;       // the edge

 private:
  Dtk_Vertex* VertexAt(bool isStart) const;
};

std::vector<XtCoedgeUse> StoredCoedges(const Dtk_Loop& loop);
// With the face to the left, seen from the side that it turns outwards.
std::vector<XtCoedgeUse> WalkLoop(const Dtk_Loop& loop, bool isFaceForward);

std::vector<Dtk_VolumePtr> VolumesOf(const Dtk_Body& body);  // of the lumps that aren't hidden
std::vector<Dtk_ShellPtr> OpenShellsOf(const Dtk_Body& body);
std::vector<Dtk_ShellPtr> ShellsOf(const Dtk_Volume& volume);
// The first that is marked as such, else the first of all, comes before the others.
std::vector<Dtk_ShellPtr> ShellsFromOuter(const Dtk_Volume& volume);
std::vector<Dtk_OrientedFace> CollectShellFaces(const Dtk_Shell& shell);
std::vector<Dtk_Loop*> LoopsOf(const Dtk_Face& face);
std::vector<const Dtk_Edge*> FreeEdgesOf(const Dtk_Shell& shell);  // used once, and no poles

std::optional<Dtk_pnt> PointOf(const Dtk_Vertex* vertex);
// Endless when one of them has no point.
double DistanceBetween(const Dtk_Vertex* a, const Dtk_Vertex* b);

bool LiesOnMesh(const Dtk_Coedge& coedge);
size_t DtkXt_CountMeshFaceCoedges(const Dtk_Edge& edge);  // 0 when it has fewer than two coedges

// Null when the entity has no such attribute.
const Dtk_Val* MarkOf(const Dtk_Entity& entity, const Dtk_string& key);
std::optional<int32_t> IntegerMarkOf(const Dtk_Entity& entity, const Dtk_string& key);
