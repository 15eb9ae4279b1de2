/*
 * Gives geometry in space its defaults: an empty projection, equality by kind alone, and a record
 * head of family, kind and owner count.
 */
#include "cdtk/base/CDtk3d_Abs.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Curve.h"

std::vector<std::unique_ptr<CDtk3d_Curve>> CDtk3d_Abs::ProjectOnPlane(const Dtk_Plane&) const {
  return {};
}

bool CDtk3d_Abs::IsEqual(const CDtk3d_Abs& other, double) const { return Kind() == other.Kind(); }

void CDtk3d_Abs::Write(CDtkTools_BrepFile& file, int owners) const {
  file.WriteRecordHead(BrepFamily::kSpace, static_cast<int32_t>(Kind()), owners);
}
