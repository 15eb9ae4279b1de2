// Bodies and meshes, through the toolkit.
#pragma once

#include "framework/Geometry.h"
#include "host/legacy/ObjectAttributes.h"

namespace ZEK {

// A part takes each tolerance from the first body that has one for it.
class PartTolerances {
 public:
  void TakeFrom(const IBrep& body, const EntityObjects& objects);

 private:
  bool hasDistance_ = false, hasAngle_ = false;
};

void WriteBody(const IBrep& body, EntityObjects& objects);

// As JT data where they are wanted and can be had, else as facets.
void WriteMesh(const IPolygonMesh& mesh, EntityObjects& objects);

}  // namespace ZEK
