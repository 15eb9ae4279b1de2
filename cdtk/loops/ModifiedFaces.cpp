#include "cdtk/loops/ModifiedFaces.h"

#include "cdtk/loops/LoopCrossings.h"

bool CheckModifiedFaces(CDtkTopo_Shell& shell, double tolerance) {
  bool sound = !shell.Faces().IsEmpty();
  for (CDtkTopo_Face& face : shell.Faces()) {
    if (!face.Has(FaceFlag::kModified) || CheckWireSelfIntersections(face, tolerance)) continue;
    face.Set(FaceFlag::kInvalidLoops);
    sound = false;
  }
  return sound;
}
