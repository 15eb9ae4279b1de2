// What a consumer asks of the framework before it gets a model.
#pragma once

#include <optional>

namespace ZEK {

enum class LengthUnit { kMillimetre = 14, kInch = 28 };

struct UnitScaleSettings {
  enum class Type { kNone = 0, kConstantTargetUnit = 1 };

  bool wantUnitScale = false;
  Type unitScaleType = Type::kNone;
  LengthUnit constantTargetUnit = LengthUnit::kMillimetre;
};

struct FlattenSettings {
  bool flattenGeometryContainer = false;  // geometric sets dissolve into what holds them
};

struct MixedObjectDispatchOrderSettings {
  enum class Type { kParentsFirst = 0, kChildrenFirst = 1 };

  Type allLevelDispatchOrderType = Type::kParentsFirst;
};

struct ConversionSettings {
  bool preserveCurveParam = false;
  bool disableSimplification = false;
  bool disableEdgeSplitAndMerge = false;
  bool disableFaceSplitAndMerge = false;
  bool wantCurveASMConversion = false;
  bool wantPolylineASMConversion = false;
  bool generateEdgeCurveWithTighterTolerance = false;
};

struct GeometrySimplificationSettings {
  bool simplifyToPlane = false;
  bool simplifyToSphere = false;
  bool simplifyToCylinder = false;
  bool simplifyToCone = false;
  bool simplifyToTorus = false;
};

struct FlushTransformSettings {
  bool flushInstanceScale = false;
  bool flushGeometryContainerTransform = false;
  bool flushLeafGeometryTransform = false;
  bool flushInstanceMirroredTransform = false;
};

// Translation.h obeys the dispatch order, the unit scale and the flattening. The rest is for a
// framework with a modelling kernel: it converts bodies and flushes transforms, and a MemoryModel
// holds neither kind of work.
struct ModelingServiceSettings {
  bool wantMixedObjectDispatchOrder = false;
  MixedObjectDispatchOrderSettings mixedObjectDispatchOrder;
  std::optional<UnitScaleSettings> unitScale;
  std::optional<FlattenSettings> flatten;

  int consumeParasolidBrep = 0;
  bool approximateASMBodyToSourceTolerance = false;
  bool makeSingleComponentUnderRoot = false;
  ConversionSettings conversion;
  bool wantGeometrySimplification = false;
  GeometrySimplificationSettings geometrySimplification;
  bool wantFlushTransform = false;
  FlushTransformSettings flushTransform;
};

}  // namespace ZEK
