// The codes of the lists in the part table (RM_part), named after what each list holds.
//
// Settings records stand in other lists in other formats: ask for one by its class, with
// RM_part::Find.
#pragma once

#include <cstdint>

namespace Dtk_Ugw::UGS::PartList {

inline constexpr int32_t kPoints = 2;
inline constexpr int32_t kLines = 3;
inline constexpr int32_t kArcs = 5;
inline constexpr int32_t kEllipses = 6;
inline constexpr int32_t kSplines = 9;
inline constexpr int32_t kPartAttributes = 11;  // the first carries the part's user attributes
inline constexpr int32_t kLayerCategories = 12;
inline constexpr int32_t kGroups = 15;
inline constexpr int32_t kAnnotations = 25;
inline constexpr int32_t kFontTables = 27;
inline constexpr int32_t kColorTables = 28;
inline constexpr int32_t kAnnotationPieces = 42;  // texts and lines
inline constexpr int32_t kCoordinateSystems = 45;
inline constexpr int32_t kCutterDisplays = 51;
inline constexpr int32_t kSkeletonGrids = 52;
inline constexpr int32_t kParameters = 53;  // the application's first; navigation data too
inline constexpr int32_t kMatrices = 55;
inline constexpr int32_t kCameras = 59;
inline constexpr int32_t kViews = 60;
inline constexpr int32_t kLayouts = 61;
inline constexpr int32_t kReferenceSets = 64;
inline constexpr int32_t kSolids = 70;  // bodies with their faces and edges
inline constexpr int32_t kFacetModels = 138;
inline constexpr int32_t kFacetBodies = 139;  // topologies of meshes, and JT bodies
inline constexpr int32_t kLightSources = 182;
inline constexpr int32_t kDatumAxes = 196;
inline constexpr int32_t kDatumPlanes = 197;
inline constexpr int32_t kScalars = 215;
inline constexpr int32_t kTransforms = 219;

}  // namespace Dtk_Ugw::UGS::PartList
