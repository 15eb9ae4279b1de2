// Whether the numbers of a piece of geometry can go into a part file: none is NaN, infinite, or too
// large for single precision, in which the files hold meshes and the places of annotations.
#pragma once

#include "framework/Geometry.h"

namespace ZEK {

// The reason of the loss where they can't.
inline constexpr const char* kNotStorable = "has a number that is undefined or too large";

bool IsStorable(const Position& position);
bool IsStorable(const Vector& vector);
bool IsStorable(const IEllipseData& ellipse);  // whatever its range
bool IsStorable(const INurbsCurveData& curve);

bool IsStorable(const IPoint& point);
bool IsStorable(const IPolygonMesh& mesh);  // whatever its normals, which can be made anew
bool IsStorable(const IWorkPlane& plane);
bool IsStorable(const IWorkAxis& axis);
bool IsStorable(const IWorkPoint& point);
bool IsStorable(const IAnnotationCallout& callout);

}  // namespace ZEK
