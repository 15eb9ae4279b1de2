// How a model is to be saved. A host fills one of these and hands it to an NXConsumer.
#pragma once

#include "framework/ParasolidBridge.h"
#include "framework/ServiceSettings.h"
#include "framework/Strings.h"
#include "host/Export.h"

namespace ZEK {

// Geometric sets of the model may become groups of the part. Otherwise they dissolve.
class NXPW_API NXGroupConversionSettings {
 public:
  bool WantConvertGeometricSetToGroup() const { return wantConvertGeometricSetToGroup_; }
  void SetWantConvertGeometricSetToGroup(bool want) { wantConvertGeometricSetToGroup_ = want; }
  bool WantEmptyGroup() const { return wantEmptyGroup_; }  // also for sets without geometry
  void SetWantEmptyGroup(bool want) { wantEmptyGroup_ = want; }

 private:
  bool wantConvertGeometricSetToGroup_ = false;
  bool wantEmptyGroup_ = false;
};

class NXPW_API NXConsumerOptions {
 public:
  // Values from 0 to 9 are in use. 3 asks for part files of format 45, all others get format 60.
  enum class NXVersionEnum { kFormat45 = 3, kFormat60 = 9 };
  enum class NXUnitsEnum { kMillimetres = 0, kInches = 1 };
  // JT meshes come from the framework's JT library. A mesh for which it has no data becomes a facet
  // body.
  enum class IndependentMeshTypesEnum { kFacetBodies = 0, kJtMeshes = 1 };

  NXVersionEnum NXVersion() const { return nxVersion_; }
  void SetNXVersion(NXVersionEnum version) { nxVersion_ = version; }
  NXUnitsEnum NXUnits() const { return nxUnits_; }
  void SetNXUnits(NXUnitsEnum units) { nxUnits_ = units; }
  IndependentMeshTypesEnum MeshType() const { return meshType_; }
  void SetMeshType(IndependentMeshTypesEnum type) { meshType_ = type; }

  // A colour-definition file for all parts. A bare file name lies beside the output file.
  const UTF16String& CDFPath() const { return cdfPath_; }
  void SetCDFPath(const UTF16String& path) { cdfPath_ = path; }

  bool WantAnnotation() const { return wantAnnotation_; }
  void SetWantAnnotation(bool want) { wantAnnotation_ = want; }
  NXGroupConversionSettings* GroupConversionSettings() { return &groupConversionSettings_; }
  const NXGroupConversionSettings* GroupConversionSettings() const {
    return &groupConversionSettings_;
  }

  // --- For the framework, which converts bodies before it hands them over ---
  bool SimplifyToPlane() const { return simplifyToPlane_; }
  void SetSimplifyToPlane(bool simplify) { simplifyToPlane_ = simplify; }
  bool SimplifyToSphere() const { return simplifyToSphere_; }
  void SetSimplifyToSphere(bool simplify) { simplifyToSphere_ = simplify; }
  bool SimplifyToCylinder() const { return simplifyToCylinder_; }
  void SetSimplifyToCylinder(bool simplify) { simplifyToCylinder_ = simplify; }
  bool SimplifyToCone() const { return simplifyToCone_; }
  void SetSimplifyToCone(bool simplify) { simplifyToCone_ = simplify; }
  bool SimplifyToTorus() const { return simplifyToTorus_; }
  void SetSimplifyToTorus(bool simplify) { simplifyToTorus_ = simplify; }
  bool WantDisableEdgeSplitAndMerge() const { return disableEdgeSplitAndMerge_; }
  void SetDisableEdgeSplitAndMerge(bool disable) { disableEdgeSplitAndMerge_ = disable; }
  bool WantDisableFaceSplitAndMerge() const { return disableFaceSplitAndMerge_; }
  void SetDisableFaceSplitAndMerge(bool disable) { disableFaceSplitAndMerge_ = disable; }
  bool PreserveCurveParam() const { return preserveCurveParam_; }
  void SetPreserveCurveParam(bool preserve) { preserveCurveParam_ = preserve; }
  bool GenerateEdgeCurveWithTighterTolerance() const {
    return generateEdgeCurveWithTighterTolerance_;
  }
  void SetGenerateEdgeCurveWithTighterTolerance(bool generate) {
    generateEdgeCurveWithTighterTolerance_ = generate;
  }
  bool WantTighterToleranceLowerBound() const { return wantTighterToleranceLowerBound_; }
  void SetWantTighterToleranceLowerBound(bool want) { wantTighterToleranceLowerBound_ = want; }

  // --- For its Parasolid bridge ---
  bool ApproximateASMBodyToSourceTolerance() const { return approximateASMBodyToSourceTolerance_; }
  void SetApproximateASMBodyToSourceTolerance(bool approximate) {
    approximateASMBodyToSourceTolerance_ = approximate;
  }
  ParasolidBridgeGeometryRepairTypeEnum ParasolidRepairType() const { return repairType_; }
  void SetParasolidRepairType(ParasolidBridgeGeometryRepairTypeEnum type) { repairType_ = type; }
  ParasolidBridgeGeometryRepairLevelEnum ParasolidRepairLevel() const { return repairLevel_; }
  void SetParasolidRepairLevel(ParasolidBridgeGeometryRepairLevelEnum level) {
    repairLevel_ = level;
  }

  // Null: no host sets them.
  const ZEK::FlattenSettings* FlattenSettings() const { return nullptr; }
  const ZEK::UnitScaleSettings* UnitScaleSettings() const { return nullptr; }

  // One switch for the process. It counts when a consumer is constructed.
  static bool UseLegacyToolkit();
  static void SetUseLegacyToolkit(bool use);

 private:
  NXVersionEnum nxVersion_ = NXVersionEnum::kFormat60;
  NXUnitsEnum nxUnits_ = NXUnitsEnum::kMillimetres;
  IndependentMeshTypesEnum meshType_ = IndependentMeshTypesEnum::kJtMeshes;
  UTF16String cdfPath_;
  bool wantAnnotation_ = false;
  NXGroupConversionSettings groupConversionSettings_;
  bool simplifyToPlane_ = true;
  bool simplifyToSphere_ = true;
  bool simplifyToCylinder_ = true;
  bool simplifyToCone_ = true;
  bool simplifyToTorus_ = true;
  bool disableEdgeSplitAndMerge_ = false;
  bool disableFaceSplitAndMerge_ = false;
  bool preserveCurveParam_ = false;
  bool generateEdgeCurveWithTighterTolerance_ = true;
  bool wantTighterToleranceLowerBound_ = false;
  bool approximateASMBodyToSourceTolerance_ = false;
  ParasolidBridgeGeometryRepairTypeEnum repairType_ =
      ParasolidBridgeGeometryRepairTypeEnum::kDefault;
  ParasolidBridgeGeometryRepairLevelEnum repairLevel_ =
      ParasolidBridgeGeometryRepairLevelEnum::kDefault;
};

}  // namespace ZEK
