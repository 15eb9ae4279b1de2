#include "host/common/RequestedServices.h"

#include "framework/ExtensionData.h"
#include "framework/ParasolidBridge.h"

namespace ZEK {
namespace {

constexpr int kAsParasolidBodies = 2;

ConversionSettings RequestedConversion(const NXConsumerOptions& options) {
  return {
      .preserveCurveParam = options.PreserveCurveParam(),
      .disableSimplification = true,
      .disableEdgeSplitAndMerge = options.WantDisableEdgeSplitAndMerge(),
      .disableFaceSplitAndMerge = options.WantDisableFaceSplitAndMerge(),
      .wantCurveASMConversion = false,
      .wantPolylineASMConversion = true,
      .generateEdgeCurveWithTighterTolerance = options.GenerateEdgeCurveWithTighterTolerance(),
  };
}

GeometrySimplificationSettings RequestedSimplification(const NXConsumerOptions& options) {
  return {
      .simplifyToPlane = options.SimplifyToPlane(),
      .simplifyToSphere = options.SimplifyToSphere(),
      .simplifyToCylinder = options.SimplifyToCylinder(),
      .simplifyToCone = options.SimplifyToCone(),
      .simplifyToTorus = options.SimplifyToTorus(),
  };
}

UnitScaleSettings RequestedUnit(const NXConsumerOptions& options) {
  return {
      .wantUnitScale = true,
      .unitScaleType = UnitScaleSettings::Type::kConstantTargetUnit,
      .constantTargetUnit = options.NXUnits() == NXConsumerOptions::NXUnitsEnum::kInches
                                ? LengthUnit::kInch
                                : LengthUnit::kMillimetre,
  };
}

}  // namespace

ModelingServiceSettings RequestedServices(const NXConsumerOptions& options) {
  ModelingServiceSettings settings;
  ParasolidBridgeUtility::SetSettingsForBodyExports(settings,
                                                    options.ApproximateASMBodyToSourceTolerance());
  settings.consumeParasolidBrep = kAsParasolidBodies;
  settings.wantMixedObjectDispatchOrder = true;
  settings.mixedObjectDispatchOrder.allLevelDispatchOrderType =
      MixedObjectDispatchOrderSettings::Type::kChildrenFirst;
  settings.conversion = RequestedConversion(options);
  settings.wantGeometrySimplification = true;
  settings.geometrySimplification = RequestedSimplification(options);
  settings.makeSingleComponentUnderRoot = true;
  settings.unitScale = RequestedUnit(options);
  settings.wantFlushTransform = true;
  settings.flushTransform = {.flushInstanceScale = true,
                             .flushGeometryContainerTransform = true,
                             .flushLeafGeometryTransform = true,
                             .flushInstanceMirroredTransform = true};
  if (!options.GroupConversionSettings()->WantConvertGeometricSetToGroup()) {
    settings.flatten = FlattenSettings{.flattenGeometryContainer = true};
  }
  return settings;
}

IdSet RequestedExtensions(const NXConsumerOptions& options) {
  IdSet ids = {LayerCategoryExtensionData::CategoryExtensionData::kExtensionDataTypeId};
  if (options.WantAnnotation()) {
    ids.Add(PMI3DAExtensionData::AnnotationLabelExtensionData::kExtensionDataTypeId);
  }
  if (options.WantTighterToleranceLowerBound()) {
    ids.Add(
        TighterToleranceLowerBoundExtensionData::kExtensionData_TighterToleranceLowerBoundSupport);
  }
  return ids;
}

}  // namespace ZEK
