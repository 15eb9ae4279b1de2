// Faces of a body of the model, taken into a solid of the geometry library one after the other.
#pragma once

#include "geom/bridge/faces/FaceConversion.h"
#include "geom/bridge/surfaces/CDtk_SurfFromDtkSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"

struct ConvertedFaces {
  // What the transmit writer asks for.
  static constexpr ConversionOptions kUsual =
      kReorientFaces | kKeepPeriodicFaces | kSnapVertices | kNarrowSurfaces | kForTransmitData;

  CDtkTopo_Model model;
  CDtkTopo_Solid solid{model};
  ShapeTable shapes;

  CDtkTopo_Face& Add(const Dtk_FacePtr& source, Dtk_Orientation orientation,
                     ConversionOptions options = kUsual) {
    const std::shared_ptr<CDtk3d_Surf> surface =
        CDtk_SurfFromDtkSurface(source->GetSurface(), options);
    const bool isTurned = surface->GetParamTransform().TurnsOver();
    if (solid.Shells().IsEmpty()) solid.AddShell();
    CDtkTopo_Face& face =
        solid.AddFaceToFirstShell(std::make_unique<CDtkTopo_Face>(model, surface));
    face.Set(FaceFlag::kSameSense, IsForward(orientation) != isTurned);
    FaceConversion conversion{face, source, shapes, options, isTurned};
    for (size_t i = 0; i < source->GetNumLoops(); ++i)
      ConvertLoopToWire(conversion, *source->GetLoop(i));
    return face;
  }
  void AddAll(const Dtk_Body& body, ConversionOptions options = kUsual) {
    for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>())
      Add(face, face->GetShellAndOrientation(0)->orientation, options);
  }
};
