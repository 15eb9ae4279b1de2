/*
 * Fills and streams the records of bodies, faces and edges and the modelling parameters. Each
 * level streams its base first and then its own fields, so a face is written as displayable
 * entity, identity, body link and then translucency. A new body gets its faces and edges through
 * InitContent, after construction. The parameters live in plain members for format 60 and in
 * record areas below it, and the setters choose between the two by the format they are given.
 */
#include "ugw/om/solid/SolidRecords.h"

#include <algorithm>
#include <array>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS::Solid {
namespace {

// Record areas of the modelling parameters below format 60.
constexpr int32_t kUnitsArea = 0x10040;         // 0, density units
constexpr int32_t kTolerancesArea = 0xC040020;  // density, distance and angle tolerance

// Neither of the two flags, the second, the first, and both. Any other byte tells nothing.
constexpr std::array<uint8_t, 4> kTranspFlags{0x90, 0xA0, 0x50, 0x60};

// Sets a value of such an area. False unless the area has the size that a new record gives it.
template <class Area, class T>
bool SetInArea(const Parameter& record, int32_t code, size_t size, size_t i, T value) {
  // The size is checked before the index is used, so i must be below size. An area that is absent
  // or of another size is left alone.
  const auto area = record.FindValue<Area>(code);
  if (!area || area->value.size() != size) return false;
  area->value[i] = value;
  return true;
}

bool SetTolerance(const Parameter& record, size_t i, double value) {
  return SetInArea<RM_double_record_area>(record, kTolerancesArea, 3, i, value);
}

}  // namespace

void Topol::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  f(entity, topolSubType);
}

// The kind is stored by its number, so a sheet gets the topolSubType 2. Both block fields name the
// same block.
Body::Body(UGBLOCID block, BodyKind kind)
    : Named({block, 0, ParasolidType::kBody}, static_cast<int16_t>(kind)), secondBlock(block) {}

void Body::InitContent(OM::StorableObjects content, const std::optional<Box>& box) {
  topology = MakeShared<OM::Oset>();
  topology.GetObject()->Fill(std::move(content));
  lostTopology = MakeShared<OM::Oset>();
  // A new body has lost nothing, but it still gets a set, an empty one.
  lostTopology.GetObject()->Fill({});
  SetRecordFlags(0, 3, 0);

  if (!box) return;
  // The lowest corner comes first: a box from (0, 0, 0) to (1, 2, 3) is stored as 0, 0, 0, 1, 2,
  // 3.
  JLTab<double> corners(box->lowest.begin(), box->lowest.end());
  corners.insert(corners.end(), box->highest.begin(), box->highest.end());
  AddSubObject(MakeShared<OM::OptDoubleValues>("m_cachedBodyBox", corners));
}

void Body::Serialize(Flux& f) {
  Topol::Serialize(f);
  f(topology, lostTopology, thirdSet, secondBlock);
  if (f.format() == 60) f(constant<int8_t>(1));
}

void Body::CollectReferencedObjects(ReferencedObjects& objects) const {
  for (const auto* set : {&topology, &lostTopology}) {
    // A body that was made without InitContent or read without a set has null here.
    if (const auto content = set->GetObject()) content->CollectReferencedObjects(objects);
  }
}

void SubBody::Serialize(Flux& f) {
  Topol::Serialize(f);
  f(body);
}

Face::Face(UGBLOCID block, ShaPtr<Body> body, ParasolidNID nodeId, SurfaceKind kind)
    : Named(std::move(body), {block, nodeId, ParasolidType::kFace}, static_cast<int16_t>(kind)) {
  SetRecordFlags(2, 3, 0);
}

void Face::Serialize(Flux& f) {
  SubBody::Serialize(f);
  if (f.format() == 60) f(constant<int32_t>(-1));
  // The byte goes through a copy so that an unknown one can be dropped: if 0x00 is read into a new
  // face, transpFlags stays 0x90. On writing, the copy brings back the same value.
  uint8_t flags = transpFlags;
  f(translucency, flags);
  if (std::ranges::find(kTranspFlags, flags) != kTranspFlags.end()) transpFlags = flags;
}

Edge::Edge(UGBLOCID block, ShaPtr<Body> body, ParasolidNID nodeId, CurveKind kind)
    : Named(std::move(body), {block, nodeId, ParasolidType::kEdge}, static_cast<int16_t>(kind)) {
  SetRecordFlags(3, 3, 0);
}

Parameter::Parameter() {
  auto& values = GetOptPointerValue();
  // The sizes 2 and 3 must match those that the setters ask for, or their values would be dropped.
  values.AddIntRecordArea(kUnitsArea, {0, 0});
  values.AddDoubleRecordArea(kTolerancesArea, {0, 0, 0});
}

void Parameter::SetParameter0(double newDensity, int32_t newDensityUnits, int format) {
  if (format == 60) {
    density = newDensity;
    densityUnits = newDensityUnits;
    return;
  }
  // The units are changed only if the density was stored, and -1 keeps the old ones. A density of
  // 1000 with units 2 gives the areas {1000, 0, 0} and {0, 2}.
  if (!SetTolerance(*this, 0, newDensity) || newDensityUnits == -1) return;
  SetInArea<RM_int_record_area>(*this, kUnitsArea, 2, 1, newDensityUnits);
}

void Parameter::SetParameter1(double newDistanceTolerance, int format) {
  if (format == 60)
    distanceTolerance = newDistanceTolerance;
  else
    SetTolerance(*this, 1, newDistanceTolerance);
}

void Parameter::SetParameter2(double newAngleTolerance, int format) {
  if (format == 60)
    angleTolerance = newAngleTolerance;
  else
    SetTolerance(*this, 2, newAngleTolerance);
}

void Parameter::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  // Format 49 has just the two curve factors and a byte, formats from 60 on have all fields, and
  // the others end with the base.
  if (f.format() != 49 && f.format() < 60) return;
  f(optimizeCurveDistanceFactor, optimizeCurveAngleFactor);
  if (f.format() == 49) return f(constant<int8_t>(0));
  f(distanceTolerance, angleTolerance, density, facetDistanceTolerance, facetAngularTolerance);
  f(facetMaximumWidth, facetMaximumChordLength, densityUnits, checkOptimizeCurve);
  f(checkFacetMaximumWidth, checkFacetMaximumChordLength, treatDegree1SplineAsPolyline);
  f(constant<int8_t>(1));
}

}  // namespace Dtk_Ugw::UGS::Solid
