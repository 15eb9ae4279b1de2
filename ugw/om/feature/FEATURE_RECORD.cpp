/*
 * Sets up the records of features by kind and reads or writes them. Init gives a record its
 * header, the name of its kind and its parameters; the functions for single kinds call it first
 * and then add their own data. The links to arcs, lines, points and splines go into the
 * parameters, those to datum planes and axes into tail. In formats other than 45 and 49, the kind
 * also decides on the flags at the end.
 */
#include "ugw/om/feature/FEATURE_RECORD.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr uint16_t kListOfFeatures = 205;
// The two differ only in the bit of value 2.
constexpr int32_t kMaskWithBody = 0x1FFF, kMaskWithoutBody = 0x1FFD;

// The later formats end with a run of flags that follow from the kind of the feature.
void SerializeFlagsOfKind(Flux& f, std::string_view kind) {
  const bool isBrep = kind == "BREP", isStub = kind == "DELETE";
  FixedBytes<27> flags{};
  // ARC has just a 2 in byte 12 and ends with the number 0. BREP has that 2 as well, a 1 in bytes
  // 22 and 24, and the number 1. DELETE has a 5 in byte 20 instead, and the number 1.
  flags.bytes[isStub ? 20 : 12] = std::byte(isStub ? 5 : 2);
  flags.bytes[22] = flags.bytes[24] = std::byte{isBrep};
  f(flags, constant<int32_t>(isBrep || isStub));
}

}  // namespace

void FEATURE_RECORD::InitFeatureHeader(int32_t mask) {
  versionMin = versionMax = 1;
  SetRecordFlags(0, 3, 0);
  indexInRMPartTab = kListOfFeatures;
  featureMask = mask;
}

void FEATURE_RECORD::Init(const char* newKind, ShaPtr<FEATURE_PARMS> newParameters) {
  InitFeatureHeader(kMaskWithoutBody);
  kind = newKind;
  parameters = std::move(newParameters);
}

void FEATURE_RECORD::InitArcFeature(Tail arc) {
  Init("ARC", MakeShared<ABC_feature_parms>(std::move(arc)));
}

void FEATURE_RECORD::InitLineFeature(Tail line) {
  Init("LINE", MakeShared<ABC_feature_parms>(std::move(line)));
}

void FEATURE_RECORD::InitPointFeature(Tail point) {
  Init("POINT", MakeShared<ABC_feature_parms>(std::move(point)));
}

void FEATURE_RECORD::InitSplineFeature(Tail spline) {
  Init("SPLINE", MakeShared<BCURVE_feature_parms>(std::move(spline)));
}

void FEATURE_RECORD::InitBrepFeature(UGBLOCID block, ParasolidNID groupNodeId, ShaPtr<BREF> body) {
  Init("BREP", MakeShared<BREP_PARMS>());
  // Has to come after Init, which sets the mask without a body.
  featureMask = kMaskWithBody;
  shortValues = {0, 1, 1, 1};
  brepDatas = {{block, groupNodeId, ParasolidType::kBrepData}};
  bodyReferences = {MakeShared<CM_BREF_DATA>(std::move(body))};
}

void FEATURE_RECORD::InitDatumCsysFeature(Tail csys, Tail origin) {
  // The parameters take their links from the two lists right here, so the lists have to be filled
  // before; references added later don't get into the parameters.
  Init("DATUM_CSYS", MakeShared<DATUM_CSYS_PARMS>(faceList.GetTarget(), edgeList.GetTarget(),
                                                  std::move(csys), std::move(origin)));
}

void FEATURE_RECORD::InitDatumPlaneFeature(Tail plane) {
  Init("DATUM_PLANE", MakeShared<DPLANE_CONSTR_PARMS>());
  tail = std::move(plane);
}

void FEATURE_RECORD::InitAbsoluteDatumPlaneFeature(const Dtk_transfo& placement, Tail plane) {
  Init("ABSOLUTE_DATUM_PLANE", MakeShared<ABS_DPLANE_PARMS>(placement));
  tail = std::move(plane);
}

void FEATURE_RECORD::InitAbsoluteDatumAxisFeature(const Dtk_pnt& start, const Dtk_pnt& end,
                                                  Tail axis) {
  Init("ABSOLUTE_DATUM_AXIS", MakeShared<ABS_DAXIS_PARMS>(start, end));
  tail = std::move(axis);
}

void FEATURE_RECORD::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(constant(0.01));
  if (f.format() == 45)
    SerializeFormat45(f);
  else
    SerializeLaterFormat(f);
}

// Only this format stores the spare links and shortValues. It also has the edges ahead of the
// faces, which the later formats store the other way round.
void FEATURE_RECORD::SerializeFormat45(Flux& f) {
  f(edgeList, constant<int32_t>(-1), spareLink, kind, parameters);
  f(constants<int32_t>(-1, 10), spareLinks, constants<int8_t>(0, 3));
  f(brepDatas, bodyReferences, constant<int8_t>(0), constant<int32_t>(-1), moreSpareLinks);
  f(faceList, featureMask, tail, constants<int32_t>(-1, 2), featureIndex);
  f(constants<int32_t>(0, 3), shortValues, constant<int8_t>(0));
}

void FEATURE_RECORD::SerializeLaterFormat(Flux& f) {
  f(constants<int32_t>(-1, 2), faceList, edgeList, constants<int32_t>(-1, 2), kind, parameters);
  f(constants<int32_t>(-1, 9), constants<int8_t>(0, 4), brepDatas, bodyReferences);
  // Format 49 ends here, without tail, featureIndex and featureMask; after reading it these
  // members keep the values they had.
  if (f.format() == 49) return f(constants<int8_t>(0, 49));

  f(constants<int8_t>(0, 4), constant<int16_t>(-1), constant<int8_t>(0), constant<int16_t>(-1));
  f(constant<int8_t>(0), constant<int16_t>(-1), tail, featureIndex, featureMask);
  f(constant<int32_t>(0), constants<int32_t>(-1, 2));
  // The kind has been read further up, so the flags fit it in both directions.
  SerializeFlagsOfKind(f, kind.text);
}

void FEATURE_RECORD::CollectReferencedObjects(ReferencedObjects& objects) const {
  objects.Add(faceList, edgeList);
  // The parameters are asked for their own references, since what they link to depends on their
  // class.
  if (const auto own = parameters.GetObject()) own->CollectReferencedObjects(objects);
  objects.Add(tail);
  for (const auto& data : bodyReferences) {
    // An entry may be empty or lack its body; both are skipped. A body brings its features along.
    const auto body = data.GetObject() ? data.GetObject()->bodyReference.GetTarget() : nullptr;
    if (body) objects.Add(body, body->features);
  }
}

}  // namespace Dtk_Ugw::UGS
