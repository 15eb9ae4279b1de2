// Work points, axes and planes, through the toolkit: a point, a datum axis, a datum plane.
#pragma once

#include "framework/Geometry.h"
#include "host/legacy/NxToolkit.h"

namespace ZEK {

template <class Feature>
class NXWorkFeatureExporter {
 public:
  NXWorkFeatureExporter(UGW_PART& part, const Feature& feature) : part_(part), feature_(feature) {}

  UGW_RESULT<UGW_TAG> Export() const;

 private:
  UGW_PART& part_;
  const Feature& feature_;
};

using NXWorkPointExporter = NXWorkFeatureExporter<IWorkPoint>;
using NXWorkAxisExporter = NXWorkFeatureExporter<IWorkAxis>;
using NXWorkPlaneExporter = NXWorkFeatureExporter<IWorkPlane>;

template <>
UGW_RESULT<UGW_TAG> NXWorkPointExporter::Export() const;
template <>
UGW_RESULT<UGW_TAG> NXWorkAxisExporter::Export() const;
template <>
UGW_RESULT<UGW_TAG> NXWorkPlaneExporter::Export() const;  // bounded when the plane has an extent

}  // namespace ZEK
