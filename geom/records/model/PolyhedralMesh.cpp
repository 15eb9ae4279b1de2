/*
 * Fills a mesh from a polyhedral mesh record and works out the normals of its loops. Header and
 * points are copied first, then the faces, which refer to the points by index. Each loop's indices
 * are checked before they are used, both for the mesh and for a normal.
 */
#include "geom/records/model/PolyhedralMesh.h"

#include <algorithm>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

namespace records {

namespace {

// Indices count from 0. A loop without corners passes.
bool NamesItsPoints(const std::vector<int>& corners, const polyhedral_mesh& source) {
  return std::ranges::all_of(
      corners, [&](int index) { return index >= 0 && index < std::ssize(source.coordinates); });
}

Dtk_InfoPtr AttributesOf(const entity_header& header) {
  const Dtk_InfoPtr attributes = Dtk_Info::Create();
  // Integers kept in the header become attributes named by their place: 7 and 9 are stored as "0"
  // with 7 and "1" with 9. Extra values of another kind are passed over.
  if (header.extra && header.extra->value_kind == entity_extra::kIntegers)
    for (size_t i = 0; i < header.extra->values4.size(); ++i)
      attributes->AddAttribute(std::to_string(i).c_str(), header.extra->values4[i]);
  attributes->SetMatId(header.mat_id);
  attributes->SetViewId(header.view_id);
  attributes->SetFormFlag(header.form_flag);
  attributes->SetCurveLineType(static_cast<uint32_t>(header.curve_line_type));
  attributes->SetColorId(header.color_id);
  attributes->SetLayer(header.layer);
  attributes->SetCurveThickness(header.curve_thickness);
  attributes->SetBlankedStatus(header.blanked_status);
  attributes->SetSubordFlag(header.subord_flag);
  attributes->SetUse(header.use);
  attributes->SetHierarchy(header.hierarchy);
  attributes->SetName(header.name.str().c_str());
  attributes->SetId(header.id);
  return attributes;
}

// Needs checked corners: the conversion to unsigned would turn -1 into 4294967295. The loops are
// handed over together, since the holes belong to the same polygon.
void AddFace(Dtk_mesh& mesh, const polyhedral_face& side) {
  Dtk_mesh_face::Loops loops;
  for (const std::vector<int>& corners : side.loops)
    loops.PushBack(Dtk_IndexTab(std::vector<uint32_t>(corners.begin(), corners.end())));
  const Dtk_mesh_facePtr added = mesh.AddMeshFace();
  added->AddPolygonWithHoles(loops);
  added->SetColor(side.colour);
}

}  // namespace

int polyhedral_mesh_to_mesh(Dtk_mesh& mesh, const polyhedral_mesh& source) {
  mesh.SetInfo(AttributesOf(source.header));
  mesh.SetMeshId(static_cast<uint32_t>(source.header.id));
  // A colour id that isn't found leaves the mesh's default colour alone.
  if (const Dtk_Result<Dtk_RGB> found = dtk_GetColorById(source.header.color_id))
    mesh.SetDefaultColor({found->red, found->green, found->blue, found->alpha});
  // Added in the order of the record, and to an empty mesh, so that the corners' indices name the
  // same points as vertices.
  for (const Dtk_pnt& position : source.coordinates) mesh.AddVertex({.position = position});

  // Once set to the error it stays, even if later faces are good; those are still added.
  int status = dtkNoError;
  for (const polyhedral_face& side : source.faces) {
    if (std::ranges::all_of(side.loops,
                            [&](const auto& corners) { return NamesItsPoints(corners, source); }))
      AddFace(mesh, side);
    else
      status = dtkErrorOutOfRange;
  }
  return status;
}

std::optional<Dtk_dir> polyhedral_face_loop_normal(const polyhedral_face& side, int loop_index,
                                                   const polyhedral_mesh& source) {
  if (loop_index < 0 || loop_index >= std::ssize(side.loops)) return std::nullopt;
  const std::vector<int>& corners = side.loops[static_cast<size_t>(loop_index)];
  if (corners.size() < 3 || !NamesItsPoints(corners, source)) return std::nullopt;
  const auto at = [&](size_t k) { return source.coordinates[static_cast<size_t>(corners[k])]; };
  Dtk_dir normal;
  // Adds up a fan of triangles from the first corner. For the square (0,0), (1,0), (1,1), (0,1)
  // both give (0, 0, 1), in sum (0, 0, 2) for an area of 1. Triangles that turn the other way
  // subtract, so concave loops come out right too. Corners on one line give a zero vector, not an
  // empty answer.
  for (size_t k = 1; k + 1 < corners.size(); ++k)
    normal += (at(k) - at(0)).CrossProduct(at(k + 1) - at(0));
  return normal;
}

}  // namespace records
