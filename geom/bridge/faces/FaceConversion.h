// What the loops of one face of the model share on their way into the geometry library. The
// model's face never changes.
#pragma once

#include <optional>

#include "geom/bridge/ConversionOptions.h"
#include "geom/bridge/faces/ShapeTable.h"
#include "sources/util/topology/Dtk_Face.h"

// The surface that missing (u, v) curves are found on by projection: the model's own, or the
// converted one's image in the model. The mapping leads from its (u, v) to the converted surface.
struct ProjectionSurface {
  Dtk_SurfacePtr surface;
  CDtk_ParamMapping mapping{};
};

struct FaceConversion {
  CDtkTopo_Face& face;  // with its surface, in a shell of a solid
  Dtk_FacePtr source;
  ShapeTable& shapes;
  ConversionOptions options = 0;
  bool paramReversed = false;  // the loops run the other way round in the converted (u, v)

  const ProjectionSurface& Projection();  // made when first asked

  std::optional<ProjectionSurface> keptProjection{};
};

// Where the surface is one point, an edge needs no curve.
bool IsAtPole(const Dtk_Edge& edge, const CDtk3d_Surf& surface);

// Adds a wire to the face for the loop, and to the solid the edges that no earlier loop has
// brought. The face's flags tell what was lost on the way. False when the loop left nothing.
bool ConvertLoopToWire(FaceConversion& conversion, const Dtk_LoopPtr& loop);
