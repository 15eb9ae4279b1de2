// A body of the model, as a host's reader would make it of what a CAD system wrote. It repairs
// nothing and hides nothing.
#pragma once

#include <TopoDS_Shape.hxx>

#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/topology/Dtk_Body.h"

struct BodyForm {
  bool inSpaceOnly = false;  // no curves in (u, v), no tolerances, no collapsed edges
  bool isLoose = false;      // each face a shell of its own, with edges and vertices of its own
};

// A solid, or else the loose faces and shells of the shape. Throws where the body made wouldn't be
// the shape: a class without a match, or a curve in (u, v) that leads elsewhere.
Dtk_BodyPtr ShapeToBody(const TopoDS_Shape& shape, const BodyForm& form);

// The colour that tells face i; no two of the first 200 share one.
Dtk_RGB ColourOfFace(size_t i);
