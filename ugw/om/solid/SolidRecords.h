// The records of solid and sheet bodies, with their faces and edges. Their geometry is transmit
// data in a block of its own; they name its nodes, and have layer, colour and name.
#pragma once

#include <optional>

#include "ugw/om/base/SmallBases.h"
#include "ugw/om/collections/Oset.h"
#include "ugw/om/solid/ParasolidIdentity.h"

namespace Dtk_Ugw::UGS::Solid {

// The kinds of geometry. A record stores that of its own geometry as its `topolSubType`.
enum class BodyKind : int16_t { kSolid = 1, kSheet = 2 };
enum class SurfaceKind : int16_t {
  kPlane = 21,
  kCylinder = 22,
  kCone = 23,
  kSphere = 24,
  kTorus = 25,
  kOther = 27
};
enum class CurveKind : int16_t { kLine = 2, kCircle = 3, kEllipse = 4, kOther = 5 };

struct Topol : Named<"UGS::Solid::Topol", RM_displayable_entity> {
  Topol() = default;
  Topol(ParasolidIdentity entity, int16_t topolSubType)
      : entity(entity), topolSubType(topolSubType) {}

  ParasolidIdentity entity;
  int16_t topolSubType = 0;

  void Serialize(Flux& f) override;
};

struct Body : Named<"UGS::Solid::Body", Topol> {
  // In metres.
  struct Box {
    FixedSizeTab<double, 3> lowest, highest;
  };

  Body() = default;
  Body(UGBLOCID block, BodyKind kind);

  // Faces and edges: those of the body, then those that it has lost.
  SubBloc<OM::Oset> topology, lostTopology;
  SubBloc<OM::Oset> thirdSet;  // none in a new record
  UGBLOCID secondBlock;

  // To be called once, with all faces and then all edges.
  void InitContent(OM::StorableObjects content, const std::optional<Box>& box = {});

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

struct SubBody : Named<"UGS::Solid::SubBody", Topol> {
  SubBody() = default;
  SubBody(ShaPtr<Body> body, ParasolidIdentity entity, int16_t topolSubType)
      : Named(entity, topolSubType), body(std::move(body)) {}

  StrongLink<Body> body;

  void Serialize(Flux& f) override;
};

struct Face : Named<"UGS::Solid::Face", SubBody> {
  static constexpr uint8_t kUnknownTranslucency = 254;

  Face() = default;
  Face(UGBLOCID block, ShaPtr<Body> body, ParasolidNID nodeId, SurfaceKind kind);

  uint8_t translucency = kUnknownTranslucency;  // percent
  uint8_t transpFlags = 0x90;                   // neither of two flags

  void Serialize(Flux& f) override;
};

struct Edge : Named<"UGS::Solid::Edge", SubBody> {
  Edge() = default;
  Edge(UGBLOCID block, ShaPtr<Body> body, ParasolidNID nodeId, CurveKind kind);
};

// The part's modelling tolerances and density, in part units. Below format 60 they are in record
// areas, which a new record has.
struct Parameter : Named<"UGS::Solid::Parameter", ES_base_parameter> {
  Parameter();

  double optimizeCurveDistanceFactor = 0, optimizeCurveAngleFactor = 0;
  double distanceTolerance = 0, angleTolerance = 0;
  double density = 0;
  double facetDistanceTolerance = 0, facetAngularTolerance = 0;
  double facetMaximumWidth = 0, facetMaximumChordLength = 0;
  int32_t densityUnits = 0;
  int8_t checkOptimizeCurve = 0;
  int8_t checkFacetMaximumWidth = 0, checkFacetMaximumChordLength = 0;
  int8_t treatDegree1SplineAsPolyline = 0;

  // They put the value where the format has it. A record area of another size than that of a new
  // record stays as it is.
  void SetParameter0(double newDensity, int32_t newDensityUnits, int format);
  void SetParameter1(double newDistanceTolerance, int format);
  void SetParameter2(double newAngleTolerance, int format);

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS::Solid
